import { useEffect, useRef, useState } from "react";
import { getCurrentTabStoreActions } from "../../chat";
import { useTranslation } from "../../i18n";
import { CheckIcon, DiffIcon, UndoIcon, useArmedAction, useSubscribed } from "../../kit";
import { areProposedTogether } from "../fileDiffs/chatDiffs";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import { NO_STATS, useReviewChangesStore } from "../review/reviewChangesStore";
import { getReviewSession } from "../review/reviewSessions";
import { logReview } from "../review/snapshotHost";
import { DiffAccept, DiffNeutral, DiffRevert } from "./ReviewActionButtons";
import styles from "./ReviewChangesButton.module.css";

interface ReviewChangesButtonProps {
  chatId: string;
  /** the reply under which it stands */
  messageId: string;
}

/** The way from a chat to the review of its changes, with the actions on all of them. */
export function ReviewChangesButton({ chatId, messageId }: ReviewChangesButtonProps) {
  const { t } = useTranslation();
  const stats = useReviewChangesStore(({ statsByChatId }) => statsByChatId.get(chatId) ?? NO_STATS);
  const { totalAdded, totalRemoved, visible, pendingVisible } = stats;
  const isAccepted = visible > 0 && pendingVisible === 0;
  // Of two buttons for "all", nobody could tell which is about what.
  const hasOtherBar = fileStateStore(({ getDiffStateByMessage }) =>
    areProposedTogether(getDiffStateByMessage(chatId, messageId)?.fileDiffs),
  );
  const isShown = Boolean(chatId) && visible > 0;
  const session = getReviewSession(chatId);
  const canUndo = useSubscribed(session.subscribeToCanUndo, session.canUndo());
  const { isBusy, run } = useBulkAction(chatId);
  const revertAll = useArmedAction(() => void run(() => session.revertAll({ isUnseen: true })));
  const hasLoaded = useRef(false);

  useEffect(() => {
    hasLoaded.current = false;
    void useReviewChangesStore.getState().loadStatsForChat(chatId);
  }, [chatId]);
  useEffect(
    () => logReview("info", `button visible=${isShown} added=${totalAdded} removed=${totalRemoved}`),
    [isShown, totalAdded, totalRemoved],
  );
  if (!isShown)
    return canUndo ? (
      <div className={styles.row}>
        <span className={styles.reverted}>{t("chat:review.reverted")}</span>
        <UndoLast chatId={chatId} isBusy={isBusy} />
      </div>
    ) : null;

  const loadOnce = () => {
    if (hasLoaded.current) return;
    hasLoaded.current = true;
    void useReviewChangesStore.getState().loadForChat(chatId);
  };
  const fileLabel = t("chat:reviewChangesButton.fileLabel", { count: pendingVisible || visible });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pointing at it only reveals its buttons
    <div
      className={styles.row}
      onMouseEnter={loadOnce}
      onFocus={loadOnce}
      onMouseLeave={({ currentTarget }) => {
        revertAll.disarm();
        if (currentTarget.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) revertAll.disarm();
      }}
    >
      <button
        type="button"
        className={styles.pill}
        title={
          isAccepted
            ? t("chat:reviewChangesButton.reviewAcceptedTitle", { fileLabel })
            : t("chat:reviewChangesButton.reviewDiffTitle", {
                added: totalAdded,
                removed: totalRemoved,
                fileLabel,
              })
        }
        aria-description={isAccepted ? t("chat:reviewChangesButton.acceptedLabel", { fileLabel }) : undefined}
        onClick={() => openReview(chatId)}
      >
        {isAccepted ? <CheckIcon size={13} className={styles.accepted} /> : <DiffIcon size={13} />}
        {t("chat:review.label")}{" "}
        {isAccepted ? (
          <span className={styles.accepted}>{t("chat:review.accepted")}</span>
        ) : (
          <span className={styles.counts}>
            <span className={styles.added}>+{totalAdded}</span>{" "}
            <span className={styles.removed}>-{totalRemoved}</span>
          </span>
        )}
      </button>
      {(isAccepted || canUndo) && <UndoLast chatId={chatId} isBusy={isBusy} />}
      {!isAccepted && !hasOtherBar && (
        <div className={styles.actions}>
          <DiffRevert
            muted={!revertAll.isArmed}
            disabled={isBusy}
            title={t(revertAll.isArmed ? "chat:review.confirmRevertAll" : "chat:review.revertAllTitle")}
            aria-label={t(revertAll.isArmed ? "chat:review.confirmRevertAll" : "chat:review.revertAllTitle")}
            onClick={revertAll.click}
          >
            {t(revertAll.isArmed ? "common:buttons.confirm" : "chat:review.revertAll")}
          </DiffRevert>
          <DiffAccept
            disabled={isBusy}
            title={t("chat:review.acceptAllTitle")}
            aria-label={t("chat:review.acceptAllTitle")}
            onClick={() => {
              revertAll.disarm();
              void run(() => session.acceptAll());
            }}
          >
            {t("chat:fileEdit.acceptAll")}
          </DiffAccept>
        </div>
      )}
    </div>
  );
}

function UndoLast({ chatId, isBusy }: { chatId: string; isBusy: boolean }) {
  const { t } = useTranslation();
  const session = getReviewSession(chatId);
  const canUndo = useSubscribed(session.subscribeToCanUndo, session.canUndo());
  return (
    <DiffNeutral
      disabled={!canUndo || isBusy}
      title={t("chat:review.undoLastChange")}
      aria-label={t("chat:review.undoLastChange")}
      onClick={() => void session.undoLastAction()}
    >
      <UndoIcon size={12} />
      {t("chat:fileEdit.undo")}
    </DiffNeutral>
  );
}

/** Acts on exactly what the host lists, whether or not the review was ever opened. */
function useBulkAction(chatId: string) {
  const [isBusy, setBusy] = useState(false);
  return {
    isBusy,
    run: async (act: () => Promise<unknown>) => {
      if (isBusy) return;
      setBusy(true);
      try {
        await useReviewChangesStore.getState().loadForChat(chatId);
        const { byChatId, knownPathsByChatId } = useReviewChangesStore.getState();
        const session = getReviewSession(chatId);
        session.reconcileFrozen(byChatId.get(chatId) ?? [], knownPathsByChatId.get(chatId) ?? []);
        await act();
      } finally {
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
