import { allowsFileWrites } from "../../../contract";
import { chatStore, promptInputStore } from "../../chat";
import { type ChatTurnReservation, createChatTurnReservation } from "../../context";
import { LogCategory, logger } from "../../core";
import { continueWorkflow } from "../orchestration/continueWorkflow";
import { handleUserMessage } from "../orchestration/handleUserMessage";
import { watchForStop } from "../orchestration/stops";
import { reportQueuedSubmissionFailure } from "../orchestration/turnMark";
import { readPrompt } from "../prompts/expandPrompt";
import { failureText } from "../stream/readFailure";
import { orchestratorEngine } from "../workflow/orchestratorEngine";

/** Sends a text into a chat from outside the composer. A busy chat takes it after its present turn. */
export async function deliverUserMessage(chatId: string, text: string): Promise<void> {
  const { ensureSessionHydrated, getChatStateBySession, getSessionProject } = chatStore.getState();
  await ensureSessionHydrated(chatId);
  if (!getChatStateBySession(chatId)?.isGenerating) return dispatchUserMessage(chatId, text);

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
    await dispatchUserMessage(chatId, text, reservation);
  } catch (error) {
    logger.error(
      LogCategory.CHAT,
      "[deliverUserMessage] queued dispatch failed: {}",
      failureText(error, "unknown"),
    );
    await reservation.cancelIfUnclaimed();
  }
}

/** Into the chat's run when that is alive, else as a turn of its own. */
async function dispatchUserMessage(
  chatId: string,
  text: string,
  admission?: ChatTurnReservation,
): Promise<void> {
  const { permissionMode, activeWorkflowRunId } = chatStore.getState().getChatStateBySession(chatId) ?? {};
  const { workflowMode } = promptInputStore.getState().turnModesOf(chatId);
  const message = await readPrompt(chatId, text);
  const run = workflowMode === "manual" ? undefined : orchestratorEngine.getWorkflow(activeWorkflowRunId);
  if (run) {
    const wasStopped = watchForStop(chatId);
    try {
      return await continueWorkflow(run.runId, message.userText, { ...message, permissionMode, admission });
    } catch (error) {
      if (wasStopped()) return;
      logger.warn(
        LogCategory.CHAT,
        "[deliverUserMessage] continueWorkflow failed; starting new turn: {}",
        failureText(error, "unknown"),
      );
    }
  }
  await handleUserMessage({
    sessionId: chatId,
    ...message,
    workflowMode,
    permissionMode,
    fileEditingAllowed: permissionMode !== undefined && allowsFileWrites(permissionMode),
    admission: admission?.isClaimed ? undefined : admission,
  });
}
