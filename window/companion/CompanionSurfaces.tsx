import { useEffect } from "react";
import { chatStore } from "../chat";
import { CompanionConfirmationToastHost, DestructiveConfirmHost } from "./actions/Confirmations";
import { CompanionGuideOverlay } from "./guide/CompanionGuideOverlay";
import { followNudges } from "./nudgeStore";

/** What floats over a project's window while the companion is switched on. */
export function CompanionSurfaces() {
  useEffect(followNudges, []);
  useEffect(reportTurns, []);
  return (
    <>
      <CompanionConfirmationToastHost />
      <DestructiveConfirmHost />
      <CompanionGuideOverlay />
    </>
  );
}

/** The host makes its nudges of how turns end, which only the window knows. */
function reportTurns(): () => void {
  const report = (_event: unknown, { chatId, isGenerating }: { chatId: string; isGenerating: boolean }) => {
    const chat = chatStore.getState().getChatStateBySession(chatId);
    if (chat && !isGenerating)
      window.hostAPI.companion.observeEvent({ chatId, hasFailed: chat.hasError }).catch(() => {});
  };
  window.hostAPI.onChatGeneratingChanged(report);
  return () => window.hostAPI.removeChatGeneratingChangedListener(report);
}
