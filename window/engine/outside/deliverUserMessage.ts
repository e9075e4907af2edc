import { chatStore } from "../../chat";
import { type ChatTurnReservation, createChatTurnReservation } from "../../context";
import { LogCategory, logger } from "../../core";
import { sendIntoChat } from "../orchestration/sendIntoChat";
import { watchForStop } from "../orchestration/stops";
import { reportQueuedSubmissionFailure } from "../orchestration/turnMark";
import { readPrompt } from "../prompts/expandPrompt";
import { failureText } from "../stream/readFailure";

/**
 * Sends a text into a chat from outside the composer. A busy chat takes it after its present turn. `sentAs` finds
 * the message in the chat.
 */
export async function deliverUserMessage(
  chatId: string,
  text: string,
  sentAs = [crypto.randomUUID() as string],
): Promise<void> {
  const { ensureSessionHydrated, getChatStateBySession, getSessionProject } = chatStore.getState();
  await ensureSessionHydrated(chatId);
  if (!getChatStateBySession(chatId)?.isGenerating) return dispatchUserMessage(chatId, text, sentAs);

  const cwd = getSessionProject(chatId) ?? "";
  const reservation = createChatTurnReservation(
    { chatId, cwd, prompt: text, sentByUser: true },
    window.hostAPI,
  );
  try {
    await reservation.snapshot;
  } catch (error) {
    reportQueuedSubmissionFailure(chatId, error);
    const reason = failureText(error, "unknown");
    logger.info(
      LogCategory.CHAT,
      "[deliverUserMessage] queued submission for {} did not dispatch: {}",
      chatId,
      reason,
    );
    return;
  }
  try {
    await dispatchUserMessage(chatId, text, sentAs, reservation);
  } catch (error) {
    logger.error(
      LogCategory.CHAT,
      "[deliverUserMessage] queued dispatch failed: {}",
      failureText(error, "unknown"),
    );
    await reservation.cancelIfUnclaimed();
  }
}

async function dispatchUserMessage(
  chatId: string,
  text: string,
  sentAs: string[],
  admission?: ChatTurnReservation,
): Promise<void> {
  const wasStopped = watchForStop(chatId);
  try {
    const { userText, ...message } = await readPrompt(chatId, text);
    await sendIntoChat(chatId, userText, { ...message, sentAs, admission });
  } catch (error) {
    if (!wasStopped()) throw error;
  }
}
