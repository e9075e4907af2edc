/*
 * Lists the files of a chat's review with their totals and with buttons that accept or revert all
 * of them. Entries and selection are read from the review store, which the panel keeps up to date
 * by watching the review while mounted. Actions go to the store's decision functions, and their
 * results come back as new entries. The selected row is found in the DOM by its `aria-current`
 * attribute, which `ReviewFileRow` sets, so scrolling and focus depend on that attribute.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { ReviewSnapshotEntry } from "../../../contract";
import { useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { CheckIcon, Tooltip, UndoIcon, useArmedAction } from "../../kit";
import { acceptAll, revertAll } from "../review/decide";
import { useReview, watchReview } from "../review/reviewChangesStore";
import { fullTitleOf, isNewFile, nameOf, titleOf } from "./describeEntry";
import { DiffAccept, DiffRevert } from "./ReviewActionButtons";
import styles from "./ReviewChangesSidePanel.module.css";
import { ReviewFileRow } from "./ReviewFileRow";

interface ReviewChangesSidePanelProps {
  chatId: string;
  /** whether the panel fills its container instead of having its own width */
  embedded?: boolean;
}

export function ReviewChangesSidePanel({ chatId, embedded }: ReviewChangesSidePanelProps) {
  const { t } = useTranslation();
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const selectedPath = useReview(chatId, (review) => review.selectedPath);
  const entries = useReview(chatId, (review) => review.entries);
  // Completed files stay in the list but count as accepted. The totals and both bulk buttons only
  // concern the rest.
  const open = useMemo(() => entries.filter(({ completed }) => !completed), [entries]);
  // Adds up open files only: an open file with +3 and a completed one with +5 show as +3.
  const sum = (figure: "added" | "removed") => open.reduce((total, entry) => total + entry[figure], 0);
  // The returned function ends the watch when the panel unmounts or shows another chat.
  useEffect(() => watchReview(chatId), [chatId]);
  const names = entries.map(nameOf);
  // Uses the short name unless it is ambiguous. For the names a.ts, b.ts, a.ts, the first index of
  // a.ts is 0 and the last is 2, so both get the longer title, while b.ts has 1 and 1 and stays
  // short. A moved file gets the longer title in any case.
  const shownName = (entry: ReviewSnapshotEntry): string => {
    const name = nameOf(entry);
    const isTaken = names.indexOf(name) !== names.lastIndexOf(name);
    return isTaken || entry.moved ? titleOf(entry, projectPath) : name;
  };
  const list = useRef<HTMLElement>(null);
  // Rows call this after an action, because the clicked button may be replaced and take the focus
  // with it.
  const focusSelected = useSelectedRow(list, selectedPath);

  return (
    <section
      ref={list}
      className={styles.panel}
      data-embedded={embedded || undefined}
      aria-label={t("chat:review.fileListLabel")}
    >
      <header className={styles.header}>
        <span className={styles.title}>{t("chat:review.label")}</span>
        {entries.length > 0 && !open.length ? (
          <span className={styles.accepted} role="img" aria-label={t("chat:review.allChangesAccepted")}>
            <CheckIcon size={13} /> {t("chat:review.accepted")}
          </span>
        ) : (
          <span className={styles.totals}>
            <span className={styles.added}>+{sum("added")}</span>{" "}
            <span className={styles.removed}>-{sum("removed")}</span>
          </span>
        )}
      </header>
      {entries.length > 0 && <BulkActions chatId={chatId} open={open} />}
      {entries.length === 0 && <p className={styles.empty}>{t("chat:review.noFileChanges")}</p>}
      <div className={styles.rows}>
        {entries.map((entry) => (
          <ReviewFileRow
            key={entry.filePath}
            chatId={chatId}
            entry={entry}
            name={shownName(entry)}
            fullName={fullTitleOf(entry, projectPath)}
            isSelected={entry.filePath === selectedPath}
            onActed={focusSelected}
          />
        ))}
      </div>
    </section>
  );
}

/** `open` are the files that the user hasn't finished reviewing. */
function BulkActions({ chatId, open }: { chatId: string; open: readonly ReviewSnapshotEntry[] }) {
  const { t } = useTranslation();
  const [isBusy, setBusy] = useState(false);
  // Serves both buttons, so either action disables the two of them. `finally` enables them again
  // even if the action fails.
  const run = async (act: (chatId: string) => unknown) => {
    if (isBusy) return;
    setBusy(true);
    try {
      await act(chatId);
    } finally {
      setBusy(false);
    }
  };
  // The first click only arms the button, which then shows the number of files and the warning
  // below. The second click reverts.
  const { isArmed, click, disarm } = useArmedAction(() => void run((id) => revertAll(id)));
  const isEnabled = open.length > 0 && !isBusy;
  // Reverting a new file deletes it, so the armed state warns with this count. With 4 open files
  // of which 1 is new, the button says 4 and the warning 1.
  const deleted = open.filter(isNewFile).length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a disabled button is disarmed
  useEffect(() => {
    // Otherwise a button armed before it was disabled could still be armed when new changes enable
    // it, and a single click would revert them.
    if (!isEnabled) disarm();
  }, [isEnabled]);

  return (
    <div className={styles.bulk}>
      <Tooltip
        content={t("chat:review.revertAllTitle")}
        direction="bottom"
        disabled={!isEnabled || isArmed}
        wrapperStyles={{ flex: 1 }}
      >
        <DiffRevert className={styles.bulkButton} muted={!isArmed} disabled={!isEnabled} onClick={click}>
          {!isArmed && <UndoIcon size={12} />}
          {isArmed ? t("chat:review.revertFiles", { count: open.length }) : t("chat:review.revertAll")}
        </DiffRevert>
      </Tooltip>
      <Tooltip
        content={t("chat:review.acceptAllTitle")}
        direction="bottom"
        disabled={!isEnabled}
        wrapperStyles={{ flex: 1 }}
      >
        <DiffAccept
          className={styles.bulkButton}
          disabled={!isEnabled}
          onClick={() => {
            // Choosing to accept cancels a revert that was armed but not confirmed.
            disarm();
            void run(acceptAll);
          }}
        >
          <CheckIcon size={12} />
          {t("chat:fileEdit.acceptAll")}
        </DiffAccept>
      </Tooltip>
      {isArmed && (
        <p className={styles.reach} role="status">
          {t("chat:review.revertAllTitle")}
          {deleted > 0 && <strong>{t("chat:review.revertDeletes", { count: deleted })}</strong>}
        </p>
      )}
    </div>
  );
}

/** Keeps the selected row visible and, except at first, focused. Returns a function that focuses the row again. */
function useSelectedRow(list: React.RefObject<HTMLElement | null>, selectedPath: string | null): () => void {
  // Opening the panel must not take the focus from where the user is working, so the first run of
  // the effect only scrolls.
  const isFirst = useRef(true);
  const focusSelected = () => {
    // `aria-current` is on the row's file button, so that is the element that gets the focus.
    const row = list.current?.querySelector<HTMLElement>("[aria-current='true']");
    // Scrolling is left to `scrollIntoView` in the effect below, so focusing must not move the
    // list a second time. If no row is selected, focus inside the list is given up, but focus
    // elsewhere is kept.
    if (row) row.focus({ preventScroll: true });
    else if (list.current?.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another selection moves the list
  useLayoutEffect(() => {
    // A layout effect runs once the rows have their new `aria-current` but before the browser
    // paints, so the list doesn't visibly jump. "nearest" leaves a row alone that is already in
    // view.
    list.current?.querySelector("[aria-current='true']")?.scrollIntoView({ block: "nearest" });
    if (!isFirst.current) focusSelected();
    isFirst.current = false;
  }, [selectedPath]);
  // Waits for the next frame, so that a selection changed by the click can be rendered before the
  // row is looked up.
  return () => requestAnimationFrame(focusSelected);
}
