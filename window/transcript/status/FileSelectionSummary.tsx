/*
 * Shows the thoughts behind a file selection and the chosen files below them. While the selection
 * runs, the newest thought is kept apart from the earlier ones, so that it stays visible when
 * those are folded. A click on a file opens it in a tab of the current tab store.
 */
import { useState } from "react";
import type { ReasoningPart } from "../../../contract";
import { getCurrentTabStoreActions } from "../../chat";
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon } from "../../kit";
import { ThoughtDisplay } from "../thinking/ThoughtDisplay";
import styles from "./TurnStatus.module.css";

interface FileSelectionSummaryProps {
  thoughts: readonly ReasoningPart[];
  files: readonly string[];
  /** the helper model is still choosing */
  isActive: boolean;
}

/** The files that the helper model chose for a turn, and its reasons. */
export function FileSelectionSummary({ thoughts, files, isActive }: FileSelectionSummaryProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(true);
  // Without thoughts nothing is drawn. The return must stay below the hooks, which React needs in
  // the same order on each render.
  if (thoughts.length === 0) return null;
  // Of three thoughts, an active selection puts two under the toggle and shows the third as
  // current. Once it is done, all three are under the toggle.
  const previous = isActive ? thoughts.slice(0, -1) : thoughts;
  const current = isActive ? thoughts.at(-1) : undefined;
  return (
    <div className={styles.body}>
      <div className={styles.label}>{t("chat:processing.thinking")}</div>
      <div className={styles.thoughts}>
        {previous.length > 0 && (
          <button
            type="button"
            className={styles.toggle}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {t("chat:responseProcessingDropdown.previousThoughts", { count: previous.length })}
            <ChevronDownIcon size={13} className={styles.chevron} />
          </button>
        )}
        {isOpen &&
          previous.map(({ header, body }, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: thoughts are only added at the end
            <ThoughtDisplay key={place} header={header} text={body} />
          ))}
        {current && <ThoughtDisplay header={current.header} text={current.body} />}
      </div>
      {files.length > 0 && (
        <>
          <div className={styles.label}>
            {t("chat:responseProcessingDropdown.filesAddedToContext", { count: files.length })}
          </div>
          {files.map((path) => (
            <button
              type="button"
              key={path}
              className={styles.file}
              title={t("chat:processing.clickToOpenFile")}
              onClick={() => openFileTab(path)}
            >
              {path}
            </button>
          ))}
        </>
      )}
    </div>
  );
}

/**
 * Adds a tab for the file and then selects it. Without a tab store, both calls are skipped.
 */
function openFileTab(path: string): void {
  const tabs = getCurrentTabStoreActions();
  // Slashes are unified before the id is built, and `filePath` uses the same form. For example,
  // `src\a.ts` becomes `src/a.ts` with the id `file-src-a-ts`.
  const filePath = path.replaceAll("\\", "/");
  const id = `file-${filePath.replace(/[^a-z\d]/gi, "-")}`;
  const now = Date.now();
  tabs?.addTab({
    id,
    title: pathBaseName(path) || "Untitled",
    type: "file",
    createdAt: now,
    updatedAt: now,
    isActive: true,
    filePath,
  });
  // Selecting comes after adding, since the id belongs to the tab that was just passed in.
  tabs?.handleSelectTab(id);
}
