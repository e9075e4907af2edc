import { useEffect } from "react";
import { chatStore } from "../chat";
import { i18n, useTranslation } from "../i18n";
import { CompanionConfirmationToastHost, DestructiveConfirmHost } from "./actions/Confirmations";
import styles from "./actions/Confirmations.module.css";
import { CompanionGuideOverlay } from "./guide/CompanionGuideOverlay";
import { followNudges, useCompanionNudgeStore } from "./nudgeStore";

/** What floats over a project's window while the companion is switched on. */
export function CompanionSurfaces() {
  const { t } = useTranslation();
  const hasNudge = useCompanionNudgeStore(({ nudge }) => nudge !== null);
  useEffect(followNudges, []);
  useEffect(reportTurns, []);
  return (
    <>
      <CompanionConfirmationToastHost />
      <DestructiveConfirmHost />
      <CompanionGuideOverlay />
      <span aria-live="polite" aria-atomic="true" className={styles.unseen}>
        {hasNudge && t("common:companion.nudge.available")}
      </span>
    </>
  );
}

/** The host makes its nudges of how turns end, which only the window knows. */
function reportTurns(): () => void {
  const report = (_event: unknown, { chatId, isGenerating }: { chatId: string; isGenerating: boolean }) => {
    const chat = chatStore.getState().getChatStateBySession(chatId);
    const replyId = chatStore.getState().getActiveBranchLeafMessageId(chatId);
    if (!chat || !replyId || isGenerating) return;
    const suggestionText = i18n.t("common:companion.nudge.failedTurns");
    window.hostAPI.companion
      .observeEvent({ chatId, replyId, hasFailed: chat.hasError, suggestionText })
      .catch(() => {});
  };
  window.hostAPI.onChatGeneratingChanged(report);
  return () => window.hostAPI.removeChatGeneratingChangedListener(report);
}
