import { describeTaskNews, type TaskNotification } from "../../../contract";
import { getUsableInputWindow } from "../../catalogue";
import { LogCategory, logger } from "../../core";
import { useNotificationQueueStore } from "../../notices";
import { getChatModel } from "../agents/chatModel";

/** The most characters for all notifications of one turn, since many agents can end at once with long reports. */
const MOST_TOLD = 24_000;
/** How many characters of notifications are allowed for each token of the model's context window. */
const TOLD_FOR_EACH_TOKEN = 0.3;

/** Describes task notifications for the model. A result that is cut here is complete in the task's file. */
export function describeNews(chatId: string, notifications: readonly TaskNotification[]): string[] {
  const model = getChatModel(chatId);
  const room = (model && getUsableInputWindow(model) * TOLD_FOR_EACH_TOKEN) || MOST_TOLD;
  const most = Math.floor(Math.min(room, MOST_TOLD) / notifications.length);
  return notifications.map((notification) => describeTaskNews(notification, most));
}

/**
 * Passes the notifications of the chat's tasks to `tell`, as texts for the model. `tell` must add them to the message
 * that begins the turn, so that later turns contain them too. If `tell` fails, the host gets the notifications back.
 */
export async function withTaskNews<Told>(
  chatId: string,
  turnToken: string,
  tell: (news: string[]) => Promise<Told>,
): Promise<Told> {
  const notifications = await takeNotifications(chatId, turnToken);
  try {
    return await tell(describeNews(chatId, notifications));
  } catch (error) {
    await returnNotifications(notifications, { quiet: true });
    throw error;
  }
}

/** Takes the chat's notifications from the host for this turn. If the host fails, the turn continues without them. */
export async function takeNotifications(chatId: string, turnToken: string): Promise<TaskNotification[]> {
  try {
    return await useNotificationQueueStore.getState().drainForPrompt(chatId, turnToken);
  } catch (error) {
    logger.warn(LogCategory.CHAT, "The notifications of {} can't be read: {}", chatId, String(error));
    return [];
  }
}

/**
 * Gives the host back the notifications that the model hasn't seen. With `quiet`, they wait for the chat's next
 * turn. Otherwise, they can wake the chat again.
 */
export async function returnNotifications(
  notifications: readonly TaskNotification[],
  { quiet = false } = {},
): Promise<void> {
  for (const notification of notifications) {
    try {
      await window.notificationAPI.enqueue(notification, quiet);
    } catch (error) {
      logger.warn(
        LogCategory.CHAT,
        "Failed to re-enqueue notification {}: {}",
        notification.id,
        String(error),
      );
    }
  }
}
