import { type RefObject, useEffect, useLayoutEffect, useMemo, useState } from "react";
import { ProposedChange } from "../../edits";
import { nameOfKey, useTranslation } from "../../i18n";
import { isMac } from "../../keyboard";
import { Button, ReadingArea, WarningIcon } from "../../kit";
import styles from "./FileNoticeBar.module.css";
import { shownText } from "./openFiles/fileTexts";
import { disputedText } from "./openFiles/mergeTexts";
import type { FileNotice, OpenFile } from "./openFiles/OpenFile";
import { focusShownEditor } from "./shownEditors";

const LIGHT_MS = 700;

interface FileNoticeBarProps {
  bar: RefObject<HTMLDivElement | null>;
  file: OpenFile;
  notice: FileNotice;
}

/** A warning about the open file, with buttons for what the user can do. */
export function FileNoticeBar({ bar, file, notice }: FileNoticeBarProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  // Another attempt to save can end with the same notice, which then lights up again.
  useEffect(() => {
    const lit = { boxShadow: "inset 0 0 0 3px var(--vantre-unifiedUi-warningText)" };
    if (notice) bar.current?.animate([lit, {}], LIGHT_MS);
  }, [bar, notice]);
  // Once there's nothing left to warn of, for example after another attempt, typing goes on in the text.
  useLayoutEffect(
    () => () => {
      if (bar.current?.contains(document.activeElement)) focusShownEditor(file.path);
    },
    [bar, file],
  );
  const change = "change" in notice ? notice.change : undefined;
  const disputed = useMemo(
    () => (isOpen && change && file.model ? disputedText(shownText(file.model), change, file.path) : null),
    [isOpen, change, file],
  );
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
      : t(`fileBrowser:editor.${notice.kind}`, { undo: isMac() ? "⌘Z" : `${nameOfKey("Ctrl")}+Z` });
  return (
    <div
      ref={bar}
      tabIndex={-1}
      role="alert"
      data-single-click
      className={styles.bar}
      onKeyDown={({ key, target }) => {
        // An attempt to save leads here. Whoever writes on needn't notice, and only Tab goes to the buttons.
        if (target === bar.current && !/^(Tab|Shift)$/.test(key)) focusShownEditor(file.path);
      }}
    >
      <WarningIcon size={14} />
      {change ? (
        <details
          className={styles.text}
          open={isOpen}
          onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
        >
          <summary>{text}</summary>
        </details>
      ) : (
        <span className={styles.text}>{text}</span>
      )}
      <div className={styles.actions}>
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
      {disputed && (
        <ReadingArea className={styles.disputed}>
          <ProposedChange path={file.path} {...disputed} />
        </ReadingArea>
      )}
    </div>
  );
}
