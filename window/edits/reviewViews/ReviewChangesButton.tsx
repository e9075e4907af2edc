/*
 * Shows a row below a reply that opens the chat's review and offers accept, revert and undo for
 * many files at once. It draws on two reviews: the one stored under the chat's id and the one
 * stored under `lastReplyOf(chatId)`, which covers just the last reply. Figures come from watched
 * stats, while the file entries are loaded later, on hover or right before an action. The action
 * buttons of a row share one `run`, which loads the review, then acts on it, and ignores clicks in
 * the meantime.
 */
import { useEffect, useRef, useState } from "react";
import { useShallow } from "zustand/react/shallow";
import { lastReplyOf } from "../../../contract";
import { getCurrentTabStoreActions, useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { CheckIcon, DiffIcon, UndoIcon, useArmedAction } from "../../kit";
import { areProposedTogether } from "../fileDiffs/chatDiffs";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import { acceptAll, revertAll, undoLastAction } from "../review/decide";
import { isRevert, lastAction, namesOfReverts, opensAccepted } from "../review/lastAction";
import { loadReview, reviewOf, useReview, watchStats } from "../review/reviewChangesStore";
import { logReview } from "../review/snapshotHost";
import { nameOf } from "./describeEntry";
import { DiffAccept, DiffNeutral, DiffRevert } from "./ReviewActionButtons";
import styles from "./ReviewChangesButton.module.css";

interface ReviewChangesButtonProps {
  chatId: string;
  /** the last reply of the shown branch, below which the button is shown */
  messageId: string;
}

/**
 * Opens the review of all changes of a chat. Beside it are buttons that revert the last reply's changes and accept all
 * changes. "Undo" is only offered for the last action.
 */
export function ReviewChangesButton({ chatId, messageId }: ReviewChangesButtonProps) {
  const { t } = useTranslation();
  const { totalAdded, totalRemoved, visible, pendingVisible } = useStats(chatId);
  // The result isn't needed, but the call keeps the reply's stats watched. `RevertReply` reads
  // them without starting a watch itself.
  useStats(lastReplyOf(chatId));
  // With 3 visible files and 0 pending this is true, with 1 pending it is false. With 0 visible
  // files it is false too, since nothing is left that could count as accepted.
  const isAccepted = visible > 0 && pendingVisible === 0;
  // Edits that the reply proposes have an "Accept all" of their own, and two such buttons would be confusing.
  const hasOtherBar = fileStateStore(({ getDiffStateByMessage }) =>
    areProposedTogether(getDiffStateByMessage(chatId, messageId)?.fileDiffs),
  );
  // `useShallow` compares the listed files one by one, so a new array with the same files causes
  // no render.
  const undoable = useReview(chatId, useShallow(lastAction));
  const undoableOfReply = useReview(lastReplyOf(chatId), useShallow(lastAction));
  // Another branch may hold the chat's last reply, whose changes can't be reverted from here.
  const isLastReply = useChatStore((state) => state.isMessageLatest(chatId, messageId));
  // True only for the chat's latest message and only if the reply's last action includes a revert.
  // An undoable accept of the reply doesn't count.
  const canPutBack = isLastReply && undoableOfReply.some(isRevert);
  // Reverting every file leaves `visible` at 0, so the row must also stay for as long as there is
  // something to undo. Otherwise the Undo button would vanish together with the changes.
  const isShown = Boolean(chatId) && (visible > 0 || undoable.length > 0 || canPutBack);
  // With no visible files the pill itself says "reverted". If other changes are still visible, the
  // word stands next to the Undo button instead, so that it isn't taken to describe all changes.
  const isReverted = visible === 0 && canPutBack;
  const { isBusy, run } = useBulkAction();

  // This has to stay above the early return: hooks must run in every render, and a row that
  // becomes hidden is logged as well.
  useEffect(
    () => logReview("info", `button visible=${isShown} added=${totalAdded} removed=${totalRemoved}`),
    [isShown, totalAdded, totalRemoved],
  );
  if (!isShown) return null;

  // Counts the pending files, or all visible ones if none is pending: 2 pending of 5 gives 2, 0
  // pending of 5 gives 5.
  const fileLabel = t("chat:reviewChangesButton.fileLabel", { count: pendingVisible || visible });
  const counts = { added: totalAdded, removed: totalRemoved, fileLabel };
  // There is no title if nothing is visible, that is, when the row is only shown for an undo.
  const title = isAccepted
    ? t("chat:reviewChangesButton.reviewAcceptedTitle", { fileLabel })
    : pendingVisible > 0
      ? t("chat:reviewChangesButton.reviewDiffTitle", counts)
      : undefined;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hovering only reveals the buttons
    <div
      className={styles.row}
      data-testid="review-changes"
      // Loads the files, because the buttons' titles name them.
      onMouseEnter={() => {
        // Both reviews are needed, because the revert titles name files of the reply's review. One
        // that is already loaded isn't fetched again.
        for (const id of [chatId, lastReplyOf(chatId)]) if (!reviewOf(id).isLoaded) void loadReview(id);
      }}
      onMouseLeave={({ currentTarget }) => {
        // Drops the focus that a click left on one of the row's buttons. Focus outside the row,
        // such as in a text field, is left alone.
        if (currentTarget.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
      }}
    >
      <button
        type="button"
        className={styles.pill}
        title={title}
        aria-description={isAccepted ? t("chat:reviewChangesButton.acceptedLabel", { fileLabel }) : undefined}
        onClick={() => openReview(chatId)}
      >
        {isAccepted ? <CheckIcon size={13} className={styles.accepted} /> : <DiffIcon size={13} />}
        {t("chat:review.label")}{" "}
        {isAccepted && <span className={styles.accepted}>{t("chat:review.accepted")}</span>}
        {isReverted && <span className={styles.reverted}>{t("chat:review.reverted")}</span>}
        {totalAdded + totalRemoved > 0 && (
          <span className={styles.counts}>
            <span className={styles.added}>+{totalAdded}</span>{" "}
            <span className={styles.removed}>-{totalRemoved}</span>
          </span>
        )}
      </button>
      {isAccepted && opensAccepted(undoable) && (
        <Undo chatId={chatId} isBusy={isBusy} run={run} title={t("chat:review.undoAccept")} />
      )}
      {canPutBack && (
        <>
          {visible > 0 && <span className={styles.reverted}>{t("chat:review.reverted")}</span>}
          <Undo
            chatId={lastReplyOf(chatId)}
            isBusy={isBusy}
            run={run}
            title={t("chat:review.undoRevert", { names: namesOfReverts(undoableOfReply) })}
          />
        </>
      )}
      {pendingVisible > 0 && !hasOtherBar && (
        <div className={styles.actions}>
          {isLastReply && <RevertReply chatId={chatId} isBusy={isBusy} run={run} />}
          <DiffAccept
            disabled={isBusy}
            title={t("chat:review.acceptAllTitle")}
            onClick={() => void run(chatId, acceptAll)}
          >
            {t("chat:fileEdit.acceptAll")}
          </DiffAccept>
        </div>
      )}
    </div>
  );
}

function useStats(id: string) {
  // `watchStats` returns the function that ends the watch, so another id or an unmount stops the
  // old one.
  useEffect(() => watchStats(id), [id]);
  return useReview(id, ({ stats }) => stats);
}

interface BulkActionProps {
  /**
   * The meaning differs by button: `RevertReply` gets the chat's id and derives the reply's id
   * itself, whereas `Undo` acts on exactly the id it is given, which may be that of the last
   * reply.
   */
  chatId: string;
  isBusy: boolean;
  /**
   * Shared by the buttons of a row, so that while one action runs, the others are disabled and
   * can't start a second one.
   */
  run(chatId: string, act: (chatId: string) => Promise<unknown>): Promise<void>;
}

/** Reverts the last reply's changes on the second click. The first one only shows the number of files. */
function RevertReply({ chatId, isBusy, run }: BulkActionProps) {
  const { t } = useTranslation();
  const id = lastReplyOf(chatId);
  const { pendingVisible } = useReview(id, ({ stats }) => stats);
  const entries = useReview(id, (review) => review.entries);
  const open = entries.filter(({ completed }) => !completed);
  // Empty until the entries are loaded, so the button has no useful title before then. The number
  // of files comes from the stats and doesn't depend on loading.
  const names = open.map(nameOf).join(", ");
  // `revertAll` gets the reply's id, not the chat's, so changes from earlier replies stay.
  const { isArmed, click, disarm } = useArmedAction(
    () => void run(id, () => revertAll(id, { isUnseen: true })),
  );
  // Comes after the hooks, which have to run in the same order in every render.
  if (!pendingVisible) return null;
  const label = isArmed
    ? t("chat:review.revertFiles", { count: pendingVisible })
    : t("chat:review.revertAll");
  return (
    <DiffRevert
      muted={!isArmed}
      disabled={isBusy}
      title={names && t("chat:review.revertReplyTitle", { names })}
      onClick={click}
      onMouseLeave={disarm}
      onBlur={disarm}
    >
      {label}
    </DiffRevert>
  );
}

function Undo({ chatId, isBusy, run, title }: BulkActionProps & { title: string }) {
  const { t } = useTranslation();
  return (
    <DiffNeutral disabled={isBusy} title={title} onClick={() => void run(chatId, undoLastAction)}>
      <UndoIcon size={12} />
      {t("chat:fileEdit.undo")}
    </DiffNeutral>
  );
}

/** Loads the chat's changed files before an action on all of them, since the review may never have been opened. */
function useBulkAction() {
  const [isBusy, setBusy] = useState(false);
  // The state only changes with the next render, so two quick clicks could both see `isBusy` as
  // false. The ref changes at once and blocks the second.
  const isRunning = useRef(false);
  return {
    isBusy,
    run: async (chatId: string, act: (chatId: string) => Promise<unknown>) => {
      // A call during a running action is dropped, not queued.
      if (isRunning.current) return;
      isRunning.current = true;
      setBusy(true);
      try {
        // The order matters: `act` works on the loaded entries. If loading fails, `act` isn't
        // called, and `finally` still makes the buttons usable again.
        await loadReview(chatId);
        await act(chatId);
      } finally {
        isRunning.current = false;
        setBusy(false);
      }
    },
  };
}

/**
 * Names the review after the chat's open tab, or "Chat" if no tab has that id. Without a tab store
 * for the current tab, nothing happens.
 */
function openReview(chatId: string): void {
  const tabs = getCurrentTabStoreActions()?.getState();
  const title = tabs?.tabs.find(({ id }) => id === chatId)?.title ?? "Chat";
  void tabs?.handleOpenReviewTab(chatId, title);
}
