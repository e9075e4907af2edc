import { type ChatSessionState, chatStore } from "../../chat";
import { isDesktopSubmissionCancelled } from "../../context";
import { i18n } from "../../i18n";
import { failureText } from "../stream/readFailure";

/** Marks the chat as busy with this turn, unless it is already. */
export function markGeneratingWithToken(
  chatId: string,
  turnToken: string,
  patch: Partial<ChatSessionState> = {},
): void {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  if (getChatStateBySession(chatId)?.turnToken === turnToken) return;
  updateChatState({ ...patch, isGenerating: true, turnToken }, chatId);
}

/** Marks the chat as failed, since a queued message wasn't sent. Does nothing if the user took the message back. */
export function reportQueuedSubmissionFailure(chatId: string, error: unknown): void {
  if (isDesktopSubmissionCancelled(error)) return;
  const lastErrorMessage = failureText(error, i18n.t("chat:errors.notSent"));
  chatStore.getState().updateChatState({ hasError: true, lastErrorMessage }, chatId);
}
