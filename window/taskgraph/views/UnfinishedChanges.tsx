/*
 * Prints a note for each task whose first chat still has undecided files, as long as neither this
 * window nor another runs the plan.
 */
import { type DagTask, TEST_RUNS } from "../../../contract";
import { useUndecidedFiles } from "../../edits";
import { toSlashRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import type { DagSession } from "../store/session";
import styles from "./DAGPlanCard.module.css";

/** While the plan rests, names the files that still hold changes of its unfinished tasks. */
export function UnfinishedChanges({ session }: { session: DagSession }) {
  if (session.isExecuting || session.runsElsewhere) return null;
  return [...session.tasks.values()].map(
    (task) =>
      task.firstChildId && (
        <ChangesOf key={task.id} task={task} chatId={task.firstChildId} projectPath={session.projectPath} />
      ),
  );
}

/**
 * A component for each task, because a hook such as `useUndecidedFiles` mustn't be called in a
 * loop over the tasks.
 */
function ChangesOf({
  task: { id, title },
  chatId,
  projectPath,
}: {
  task: DagTask;
  chatId: string;
  projectPath: string;
}) {
  const { t } = useTranslation();
  // Paths are made relative first, since the prefix is compared with their start.
  const files = useUndecidedFiles(chatId)
    .map(({ filePath }) => toSlashRelativePath(projectPath, filePath))
    .filter((path) => !path.startsWith(TEST_RUNS));
  if (!files.length) return null;
  return (
    <p className={styles.note} data-testid={`dag-unfinished-${id}`}>
      {t("chat:missionControl.unfinishedChanges", { title, files: files.join(", ") })}
    </p>
  );
}
