/*
 * Starts turns that the user didn't type, and leaves a busy chat alone. Notifications are taken
 * from the host before the message is sent, so this code must hand them back if the message never
 * reaches the chat.
 */
import { chatStore, wasSentInto } from "../../chat";
import { createChatTurnReservation } from "../../context";
import { LogCategory, logger } from "../../core";
import { useNotificationQueueStore } from "../../notices";
import { sendIntoChat } from "./sendIntoChat";
import { watchForStop } from "./stops";
import { describeNews, returnNotifications, takeNotifications } from "./taskNotifications";

/** Starts a turn with the notifications of an idle chat's background tasks, and returns their number. */
export async function autoResumeFromNotifications(chatId: string): Promise<number> {
  const state = chatStore.getState().getChatStateBySession(chatId);
  const { getPendingCount } = useNotificationQueueStore.getState();
  if (!state || state.isGenerating || state.hasError || getPendingCount(chatId) === 0) return 0;
  // Must come before the first wait, or a stop during it would go unnoticed.
  const wasStopped = watchForStop(chatId);
  // The same token takes the notifications, reserves the turn and marks the message, so the error
  // path can look for it in the chat.
  const token = crypto.randomUUID();
  const notifications = await takeNotifications(chatId, token);
  // The list can be empty despite the pending count, for instance when the host's read failed.
  if (notifications.length === 0) return 0;
  // Oldest first; a missing time counts as 0, so times 5, none, 3 become none, 3, 5.
  notifications.sort((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0));
  logger.info(
    LogCategory.CHAT,
    "🔔 Auto-wake: {} notification(s) for session {}",
    notifications.length,
    chatId,
  );
  const text = describeNews(chatId, notifications).join("\n\n");
  const cwd = chatStore.getState().getSessionProject(chatId) ?? "";
  const admission = createChatTurnReservation({ chatId, token, cwd, prompt: text }, window.hostAPI);
  try {
    // Waits for the chat's turn first: a message that the user has just sent may replace the run to continue.
    await admission.snapshot;
    await sendIntoChat(chatId, text, { isHidden: true, sentAs: [token], admission });
  } catch (error) {
    await admission.cancelIfUnclaimed();
    const isStopped = wasStopped();
    // Once the message is in the chat, returning its notifications would tell the model twice.
    if (!wasSentInto(chatStore.getState()._messagesBySession.get(chatId) ?? [], token)) {
      logger.warn(
        LogCategory.CHAT,
        "⚠️ Auto-wake failed for session {}; re-enqueuing {} notification(s)",
        chatId,
        notifications.length,
      );
      // After a stop they wait quietly, so that they don't wake the chat the user has just
      // stopped.
      await returnNotifications(notifications, { quiet: isStopped });
    }
    // A stop isn't an error: the count is still returned, even if the notifications went back.
    if (!isStopped) throw error;
  }
  return notifications.length;
}

export async function kickDagResolution(
  chatId: string,
  text: string,
  llmTextOverride: string,
): Promise<boolean> {
  const state = chatStore.getState().getChatStateBySession(chatId);
  // Unlike the wake-up above, this also goes ahead in a chat whose last turn failed.
  if (!state || state.isGenerating) return false;
  await sendIntoChat(chatId, text, { llmTextOverride });
  return true;
}
