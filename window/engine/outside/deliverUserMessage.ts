/*
 * Puts a message into a chat's store first and then gets it sent, at once or through a reservation
 * if a turn is running. One id follows the message all the way: it names the stored message,
 * serves as the reservation's token and tells the final check whether the text arrived. Failures
 * of an immediate dispatch reach the caller, while those of a queued one are reported or logged
 * here.
 */
import { chatStore, dropMessage, EMPTY_DRAFT, sendMessage, wasSentInto } from "../../chat";
import { type ChatTurnReservation, createChatTurnReservation } from "../../context";
import { LogCategory, logger } from "../../core";
import { sendIntoChat } from "../orchestration/sendIntoChat";
import { watchForStop } from "../orchestration/stops";
import { reportQueuedSubmissionFailure } from "../orchestration/turnMark";
import { readPrompt } from "../prompts/expandPrompt";
import { failureText } from "../stream/readFailure";

/** Sends a text into a chat from outside the composer. In a busy chat, it waits for the current turn to end. */
export async function deliverUserMessage(
  chatId: string,
  text: string,
  id: string = crypto.randomUUID(),
): Promise<void> {
  const { ensureSessionHydrated, getSessionProject } = chatStore.getState();
  // The project is read only after the session has been loaded.
  await ensureSessionHydrated(chatId);
  const cwd = getSessionProject(chatId) ?? "";
  void sendMessage(cwd, chatId, { ...EMPTY_DRAFT, text }, id);
  try {
    await deliver(chatId, cwd, text, id);
  } finally {
    // The state is read afresh, since the delivery may have changed the messages. This runs after
    // a failure too, and the error then continues to the caller.
    const messages = chatStore.getState()._messagesBySession.get(chatId) ?? [];
    // A text that didn't get into the chat is deleted, since the caller can send it again.
    if (!wasSentInto(messages, id)) void dropMessage(cwd, chatId, id);
  }
}

async function deliver(chatId: string, cwd: string, text: string, id: string): Promise<void> {
  if (!chatStore.getState().getChatStateBySession(chatId)?.isGenerating)
    return dispatchUserMessage(chatId, text, id);
  const reservation = createChatTurnReservation(
    { chatId, token: id, cwd, prompt: text, sentByUser: true },
    window.hostAPI,
  );
  try {
    // Waits for the reservation's turn. If this fails, nothing is dispatched and the function
    // returns normally, so the caller sees no error.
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
    await dispatchUserMessage(chatId, text, id, reservation);
  } catch (error) {
    logger.error(
      LogCategory.CHAT,
      "[deliverUserMessage] queued dispatch failed: {}",
      failureText(error, "unknown"),
    );
    // A failed dispatch may have left the reservation unused, so it is given up here unless it was
    // claimed.
    await reservation.cancelIfUnclaimed();
  }
}

async function dispatchUserMessage(
  chatId: string,
  text: string,
  id: string,
  admission?: ChatTurnReservation,
): Promise<void> {
  // The watch begins before the prompt is expanded, so that a stop during the expansion counts
  // too. An error after a stop is then swallowed as its consequence.
  const wasStopped = watchForStop(chatId);
  try {
    const { userText, ...message } = await readPrompt(chatId, text);
    await sendIntoChat(chatId, userText, { ...message, sentAs: [id], admission });
  } catch (error) {
    if (!wasStopped()) throw error;
  }
}
