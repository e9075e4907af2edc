/*
 * Finds out which test folders of a plan still exist on disk and offers to delete them. The
 * folders come from the tasks' test paths, an effect checks them, and only those found are kept in
 * state; with none, nothing is shown.
 */
import { useEffect, useState } from "react";
import { TEST_RUNS } from "../../../contract";
import { invokeIpc } from "../../core";
import { fileSystemService } from "../../files";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import type { DagSession } from "../store/session";
import styles from "./DAGPlanCard.module.css";

/** The folders that hold the tests of a plan's tasks; usually just one. */
const foldersOf = ({ tasks }: DagSession): string[] => [
  ...new Set([...tasks.values()].flatMap(({ testDir = "" }) => FOLDER.exec(testDir)?.[0] ?? [])),
];
/**
 * Accepts both kinds of slash and cuts the path at the next separator after TEST_RUNS, so several
 * tasks can share one folder. A task without a test path doesn't match and adds nothing.
 */
const FOLDER = new RegExp(`^.*[\\\\/]${TEST_RUNS.replaceAll("/", "[\\\\/]")}[^\\\\/]+`);

/** Offers to delete the tests that a finished plan has left in the project. */
export function PlanTests({ session }: { session: DagSession }) {
  const { t } = useTranslation();
  // A string compares by value, so the effect runs again only when the folders change, not on each
  // render.
  const wanted = foldersOf(session).join("\n");
  const [folders, setFolders] = useState<string[]>([]);
  useEffect(() => {
    let isCurrent = true;
    const isThere = (path: string) => fileSystemService.getFileLastModified(path).catch(() => null);
    const look = async () => {
      const all = wanted.split("\n").filter(Boolean);
      const found = await Promise.all(all.map(isThere));
      if (isCurrent) setFolders(all.filter((_, index) => found[index]));
    };
    void look();
    return () => {
      isCurrent = false;
    };
  }, [wanted]);
  if (folders.length === 0) return null;

  // Replacing backslashes keeps the length, so the index also fits the original path.
  const placesOf = (paths: readonly string[]) =>
    paths.map((path) => path.slice(path.replaceAll("\\", "/").lastIndexOf(TEST_RUNS))).join(", ");

  async function remove() {
    // Each failure becomes false, so one folder that can't be deleted doesn't hide the outcome of
    // the others. Folders that remain stay listed for another try.
    const gone = await Promise.all(
      folders.map((path) =>
        invokeIpc("tdd:delete-tests", path).then(
          () => true,
          () => false,
        ),
      ),
    );
    setFolders(folders.filter((_, index) => !gone[index]));
    const { showTransientError, showTransientToast } = useNotificationQueueStore.getState();
    if (gone.includes(false)) showTransientError(t("chat:dagCompletionSummary.testsNotDeleted"));
    else showTransientToast(t("fileBrowser:delete.inTrash", { name: placesOf(folders) }), "success");
  }

  return (
    <div className={styles.row}>
      <p className={styles.tests}>
        {t("chat:dagCompletionSummary.testsKept", { folder: placesOf(folders) })}
      </p>
      <Button data-testid="dag-delete-tests" onClick={remove}>
        {t("chat:dagCompletionSummary.deleteTests")}
      </Button>
    </div>
  );
}
