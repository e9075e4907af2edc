import { useEffect, useRef, useState } from "react";
import { lastReplyOf } from "../../../contract";
import { getCurrentTabStoreActions } from "../../chat";
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { CheckIcon, DiffIcon, UndoIcon, useArmedAction, useSubscribed } from "../../kit";
import { areProposedTogether } from "../fileDiffs/chatDiffs";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import type { ReviewSession } from "../review/ReviewSession";
import { NO_STATS, useReviewChangesStore, useReviewSnapshotEntries } from "../review/reviewChangesStore";
import { getReviewSession } from "../review/reviewSessions";
import { logReview } from "../review/snapshotHost";
import { namesOfLastAction } from "../review/undoStack";
import { DiffAccept, DiffNeutral, DiffRevert } from "./ReviewActionButtons";
import styles from "./ReviewChangesButton.module.css";

interface ReviewChangesButtonProps {
  chatId: string;
  /** the last reply, under which it stands */
  messageId: string;
}

/**
 * The way from a chat to the review of all its changes. Beside it stands what takes back the changes of the last
 * reply alone, and what accepts all of them. An "Undo" is only offered for what was last done here.
 */
export function ReviewChangesButton({ chatId, messageId }: ReviewChangesButtonProps) {
  const { t } = useTranslation();
  const { totalAdded, totalRemoved, visible, pendingVisible } = useStats(chatId);
  useStats(lastReplyOf(chatId));
  const isAccepted = visible > 0 && pendingVisible === 0;
  // Beside the bar for proposed edits, a second button for "all" would be ambiguous.
  const hasOtherBar = fileStateStore(({ getDiffStateByMessage }) =>
    areProposedTogether(getDiffStateByMessage(chatId, messageId)?.fileDiffs),
  );
  const session = getReviewSession(chatId);
  const replySession = getReviewSession(lastReplyOf(chatId));
  const canUndo = useSubscribed(session.subscribeToCanUndo, session.canUndo());
  const canPutBack = useSubscribed(replySession.subscribeToCanUndo, replySession.canUndo());
  const isShown = Boolean(chatId) && (visible > 0 || canUndo || canPutBack);
  const isReverted = visible === 0 && canPutBack;
  const { isBusy, run } = useBulkAction();

  useEffect(
    () => logReview("info", `button visible=${isShown} added=${totalAdded} removed=${totalRemoved}`),
    [isShown, totalAdded, totalRemoved],
  );
  if (!isShown) return null;

  const fileLabel = t("chat:reviewChangesButton.fileLabel", { count: pendingVisible || visible });
  const counts = { added: totalAdded, removed: totalRemoved, fileLabel };
  const title = isAccepted
    ? t("chat:reviewChangesButton.reviewAcceptedTitle", { fileLabel })
    : pendingVisible > 0
      ? t("chat:reviewChangesButton.reviewDiffTitle", counts)
      : undefined;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pointing at it only reveals its buttons
    <div
      className={styles.row}
      data-testid="review-changes"
      onMouseEnter={() => loadBoth(chatId)}
      onMouseLeave={({ currentTarget }) => {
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
        {pendingVisible > 0 && (
          <span className={styles.counts}>
            <span className={styles.added}>+{totalAdded}</span>{" "}
            <span className={styles.removed}>-{totalRemoved}</span>
          </span>
        )}
      </button>
      {isAccepted && session.undoesAcceptance() && (
        <Undo session={session} isBusy={isBusy} title={t("chat:review.undoAccept")} />
      )}
      {canPutBack && (
        <>
          {visible > 0 && <span className={styles.reverted}>{t("chat:review.reverted")}</span>}
          <Undo
            session={replySession}
            isBusy={isBusy}
            title={t("chat:review.undoRevert", { names: namesOfLastAction(replySession.undoStack) })}
          />
        </>
      )}
      {pendingVisible > 0 && !hasOtherBar && (
        <div className={styles.actions}>
          <RevertReply chatId={chatId} isBusy={isBusy} run={run} />
          <DiffAccept
            disabled={isBusy}
            title={t("chat:review.acceptAllTitle")}
            onClick={() => void run(session, () => session.acceptAll())}
          >
            {t("chat:fileEdit.acceptAll")}
          </DiffAccept>
        </div>
      )}
    </div>
  );
}

function useStats(id: string) {
  useEffect(() => void useReviewChangesStore.getState().loadStatsForChat(id), [id]);
  return useReviewChangesStore(({ statsByChatId }) => statsByChatId.get(id) ?? NO_STATS);
}

/** Loads the changes again when the user points at the buttons, since a commit in a terminal isn't reported. */
function loadBoth(chatId: string): void {
  const { loadForChat } = useReviewChangesStore.getState();
  for (const id of [chatId, lastReplyOf(chatId)]) void loadForChat(id);
}

interface RevertReplyProps {
  chatId: string;
  isBusy: boolean;
  run(session: ReviewSession, act: () => Promise<unknown>): Promise<void>;
}

/** Takes back what the last reply changed. The second click says how much that is. */
function RevertReply({ chatId, isBusy, run }: RevertReplyProps) {
  const { t } = useTranslation();
  const id = lastReplyOf(chatId);
  const session = getReviewSession(id);
  const { pendingVisible } = useStats(id);
  const entries = useReviewSnapshotEntries(id);
  const open = entries.filter(({ completed }) => !completed);
  const names = open.map(({ filePath }) => pathBaseName(filePath)).join(", ");
  const { isArmed, click, disarm } = useArmedAction(
    () => void run(session, () => session.revertAll({ isUnseen: true })),
  );
  if (!pendingVisible) return null;
  const label = isArmed
    ? t("chat:review.revertFiles", { count: pendingVisible })
    : t("chat:review.revertAll");
  return (
    <DiffRevert
      muted={!isArmed}
      disabled={isBusy}
      title={t("chat:review.revertReplyTitle", { names })}
      onClick={click}
      onMouseLeave={disarm}
      onBlur={disarm}
    >
      {label}
    </DiffRevert>
  );
}

function Undo({ session, isBusy, title }: { session: ReviewSession; isBusy: boolean; title: string }) {
  const { t } = useTranslation();
  return (
    <DiffNeutral disabled={isBusy} title={title} onClick={() => void session.undoLastAction()}>
      <UndoIcon size={12} />
      {t("chat:fileEdit.undo")}
    </DiffNeutral>
  );
}

/** Acts on exactly what the host lists, whether or not the review was ever opened. */
function useBulkAction() {
  const [isBusy, setBusy] = useState(false);
  const isRunning = useRef(false);
  return {
    isBusy,
    run: async (session: ReviewSession, act: () => Promise<unknown>) => {
      if (isRunning.current) return;
      isRunning.current = true;
      setBusy(true);
      try {
        const { chatId } = session;
        await useReviewChangesStore.getState().loadForChat(chatId);
        const { byChatId, knownPathsByChatId } = useReviewChangesStore.getState();
        session.reconcileFrozen(byChatId.get(chatId) ?? [], knownPathsByChatId.get(chatId) ?? []);
        await act();
      } finally {
        isRunning.current = false;
        setBusy(false);
      }
    },
  };
}

function openReview(chatId: string): void {
  const tabs = getCurrentTabStoreActions()?.getState();
  const title = tabs?.tabs.find(({ id }) => id === chatId)?.title ?? "Chat";
  void tabs?.handleOpenReviewTab(chatId, title);
}
