/*
 * Mounts the companion's questions, its guide and, while it's open, its conversation. Two
 * subscriptions last as long as the component: one follows nudges, the other reports finished
 * turns to the host.
 */
import { useEffect } from "react";
import { chatStore } from "../chat";
import { i18n, useTranslation } from "../i18n";
import { lazyView } from "../kit";
import { CompanionConfirmationToastHost, DestructiveConfirmHost } from "./actions/Confirmations";
import styles from "./actions/Confirmations.module.css";
import { CompanionGuideOverlay } from "./guide/CompanionGuideOverlay";
import { followNudges, useCompanionNudgeStore } from "./nudgeStore";
import { useCompanionTalkStore } from "./panel/talkStore";

const Talk = lazyView<{ projectPath: string }>(
  async () => (await import("./panel/CompanionTalk")).CompanionTalk,
);

/**
 * The companion's floating elements in a project's window, and its conversation, which continues when the layout
 * changes.
 */
export function CompanionSurfaces({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const isTalking = useCompanionTalkStore(({ isOpen }) => isOpen);
  // Feeds only the hidden live region below. That element stays mounted and just its content
  // changes, which lets a screen reader announce the nudge.
  const hasNudge = useCompanionNudgeStore(({ nudge }) => nudge !== null);
  useEffect(followNudges, []);
  // reportTurns is the effect itself: it subscribes on mount, and the function it returns
  // unsubscribes on unmount.
  useEffect(reportTurns, []);
  return (
    <>
      {isTalking && <Talk projectPath={projectPath} />}
      <CompanionConfirmationToastHost />
      <DestructiveConfirmHost />
      <CompanionGuideOverlay />
      <span aria-live="polite" aria-atomic="true" className={styles.unseen}>
        {hasNudge && t("common:companion.nudge.available")}
      </span>
    </>
  );
}

/** Tells the host how turns end, which only the window knows. After failed turns, the host offers help. */
function reportTurns(): () => void {
  const report = (_event: unknown, { chatId, isGenerating }: { chatId: string; isGenerating: boolean }) => {
    const chat = chatStore.getState().getChatStateBySession(chatId);
    const replyId = chatStore.getState().getActiveBranchLeafMessageId(chatId);
    // A turn that is still running, an unknown chat or a chat without a last message isn't
    // reported.
    if (!chat || !replyId || isGenerating) return;
    // Translated here and sent along, so the host receives the suggestion in the window's
    // language.
    const suggestionText = i18n.t("common:companion.nudge.failedTurns");
    window.hostAPI.companion
      .observeEvent({ chatId, replyId, hasFailed: chat.hasError, suggestionText })
      .catch(() => {});
  };
  window.hostAPI.onChatGeneratingChanged(report);
  // Needs the same function object that was registered, which is why `report` is a constant.
  return () => window.hostAPI.removeChatGeneratingChangedListener(report);
}
