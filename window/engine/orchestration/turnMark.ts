import { type ChatSessionState, chatStore } from "../../chat";
import { isDesktopSubmissionCancelled } from "../../context";
import { i18n } from "../../i18n";
import { failureText } from "../stream/readFailure";

/** Shows the chat as working for this turn, unless it does already. */
export function markGeneratingWithToken(
  chatId: string,
  turnToken: string,
  patch: Partial<ChatSessionState> = {},
): void {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  if (getChatStateBySession(chatId)?.turnToken === turnToken) return;
  updateChatState({ ...patch, isGenerating: true, turnToken }, chatId);
}

/** A message that the user took back leaves no trace; any other failure shows in its chat. */
export function reportQueuedSubmissionFailure(chatId: string, error: unknown): void {
  if (isDesktopSubmissionCancelled(error)) return;
  const lastErrorMessage = failureText(error, i18n.t("chat:errors.notSent"));
  chatStore.getState().updateChatState({ hasError: true, lastErrorMessage }, chatId);
}
