import type { TaskNotification } from "../../../contract";
import { escapeMarkup } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { useNotificationQueueStore } from "../../notices";

const textOf = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value));

/** The news of a background task as the model reads it. */
export function taskNotificationToXml(notification: TaskNotification): string {
  const { taskId, type, outcome = "completed", summary = "", result, metadata = {} } = notification;
  const needsInput = type === "agent_needs_input";
  const element = (name: string, value: unknown) =>
    value === undefined || value === null || value === ""
      ? []
      : [`  <${name}>${escapeMarkup(textOf(value))}</${name}>`];
  const { exitCode, durationMs, tokenCount, toolUseCount } = metadata;
  return [
    "<system-reminder>",
    needsInput ? "A background task needs your input:" : "A background task completed:",
    "<task-notification>",
    `  <task-id>${escapeMarkup(taskId)}</task-id>`,
    `  <type>${escapeMarkup(type)}</type>`,
    `  <status>${needsInput ? "needs-input" : outcome}</status>`,
    `  <summary>${escapeMarkup(summary)}</summary>`,
    ...element("result", result),
    ...element("exit-code", exitCode),
    ...element("duration", durationMs === undefined ? undefined : `${(durationMs / 1000).toFixed(1)}s`),
    ...element("token-count", tokenCount),
    ...element("tool-use-count", toolUseCount),
    "</task-notification>",
    "</system-reminder>",
  ].join("\n");
}

/** For the turn with this token. It goes on without them when the host can't tell. */
export async function takeNotifications(chatId: string, turnToken: string): Promise<TaskNotification[]> {
  try {
    return await useNotificationQueueStore.getState().drainForPrompt(chatId, turnToken);
  } catch (error) {
    logger.warn(LogCategory.CHAT, "The notifications of {} can't be read: {}", chatId, String(error));
    return [];
  }
}

/**
 * Puts back what the model hasn't heard of. Quietly, it waits for the chat's next turn; otherwise it wakes
 * the chat as it did before.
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
