import { useEffect, useRef, useState } from "react";
import { ProposedChange } from "../../edits";
import { useTranslation } from "../../i18n";
import { Button, ReadingArea, WarningIcon } from "../../kit";
import styles from "./FileNoticeBar.module.css";
import type { FileNotice, OpenFile } from "./openFiles/OpenFile";
import { focusShownEditor } from "./shownEditors";

const LIGHT_MS = 700;

/** A warning about the open file, with buttons for what the user can do. */
export function FileNoticeBar({ file, notice }: { file: OpenFile; notice: FileNotice }) {
  const { t } = useTranslation();
  const bar = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  // Another attempt to save can end with the same notice, which then lights up again.
  useEffect(() => {
    const lit = { boxShadow: "inset 0 0 0 3px var(--vantre-unifiedUi-warningText)" };
    if (notice) bar.current?.animate([lit, {}], LIGHT_MS);
  }, [notice]);
  const whoseText: [label: string, run: () => void][] = [
    [t("fileBrowser:editor.takeDiskText"), file.takeDisk],
    [t("fileBrowser:editor.saveOwnText"), file.saveOwnLines],
  ];
  const actions: Record<FileNotice["kind"], [label: string, run: () => void][]> = {
    deleted: [],
    notText: [],
    attachedCopy: [],
    changedOnDisk: whoseText,
    notMergeable: whoseText,
    notKept: [[t("common:buttons.save"), () => void file.save()]],
    saveFailed: [[t("common:buttons.retry"), () => void file.save()]],
  };
  const text =
    notice.kind === "saveFailed"
      ? t("fileBrowser:editor.saveFailed", { reason: notice.reason })
      : t(`fileBrowser:editor.${notice.kind}`);
  return (
    <div ref={bar} role="alert" data-single-click className={styles.bar}>
      <WarningIcon size={14} />
      {"change" in notice && notice.change ? (
        <details className={styles.text} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
          <summary>{text}</summary>
          {isOpen && (
            <ReadingArea>
              <ProposedChange path={file.path} line={1} {...notice.change} />
            </ReadingArea>
          )}
        </details>
      ) : (
        <span className={styles.text}>{text}</span>
      )}
      {actions[notice.kind].map(([label, run]) => (
        <Button
          key={label}
          onClick={() => {
            run();
            // The user goes on in the text, for example with an undo.
            focusShownEditor(file.path);
          }}
        >
          {label}
        </Button>
      ))}
    </div>
  );
}
