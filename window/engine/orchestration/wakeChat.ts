import { chatStore, promptInputStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { useNotificationQueueStore } from "../../notices";
import { orchestratorEngine } from "../workflow/orchestratorEngine";
import { continueWorkflow } from "./continueWorkflow";
import { handleUserMessage } from "./handleUserMessage";
import { returnNotifications, takeNotifications, taskNotificationToXml } from "./taskNotifications";

/** Sends a message that nobody typed: into the chat's run when that is alive, else as a turn of its own. */
async function sendIntoChat(
  chatId: string,
  text: string,
  options: { llmTextOverride?: string; isHidden?: boolean },
): Promise<void> {
  const { activeWorkflowRunId } = chatStore.getState().getChatStateBySession(chatId) ?? {};
  const { workflowMode } = promptInputStore.getState().turnModesOf(chatId);
  const run = workflowMode === "manual" ? undefined : orchestratorEngine.getWorkflow(activeWorkflowRunId);
  if (run) await continueWorkflow(run.runId, text, options);
  else await handleUserMessage({ sessionId: chatId, userText: text, workflowMode, ...options });
}

export async function autoResumeFromNotifications(chatId: string): Promise<number> {
  const state = chatStore.getState().getChatStateBySession(chatId);
  const { getPendingCount } = useNotificationQueueStore.getState();
  if (!state || state.isGenerating || state.hasError || getPendingCount(chatId) === 0) return 0;
  const notifications = await takeNotifications(chatId);
  if (notifications.length === 0) return 0;
  notifications.sort((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0));
  logger.info(
    LogCategory.CHAT,
    "🔔 Auto-wake: {} notification(s) for session {}",
    notifications.length,
    chatId,
  );
  try {
    const text = notifications.map(taskNotificationToXml).join("\n\n");
    await sendIntoChat(chatId, text, { isHidden: true });
  } catch (error) {
    logger.warn(
      LogCategory.CHAT,
      "⚠️ Auto-wake failed for session {}; re-enqueuing {} notification(s)",
      chatId,
      notifications.length,
    );
    await returnNotifications(notifications);
    throw error;
  }
  return notifications.length;
}

export async function kickDagResolution(
  chatId: string,
  text: string,
  llmTextOverride: string,
): Promise<boolean> {
  const state = chatStore.getState().getChatStateBySession(chatId);
  if (!state || state.isGenerating) return false;
  await sendIntoChat(chatId, text, { llmTextOverride });
  return true;
}
