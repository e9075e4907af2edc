import { ROUTINE_FAILURE_MESSAGES as MESSAGES, type RoutineDue, type RunProgress } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { abortSessionWorkflow } from "../../composer";
import { adoptHelperModelOf, getErrorMessage, LogCategory, logger } from "../../core";
import { tidyRunErrorText } from "../../kit";
import { chooseRunModel } from "./chooseRunModel";
import { lastReplyOf } from "./lastReply";
import { openRunChat } from "./openRunChat";
import { runUnattendedTurn, type UnattendedTurn } from "./runUnattendedTurn";

/** Runs one routine in this page and reports the result. `signal` is aborted when the host stops the run. */
export async function runDueRoutine(due: RoutineDue, signal: AbortSignal): Promise<void> {
  const { runId, chatId, prompt, permissionMode, targetProject, project, studioProject } = due;
  const report = (progress: RunProgress) => window.routinesAPI.reportRun({ runId, ...progress });
  try {
    const failure = await openRunChat(
      {
        chatId,
        background: true,
        autoSend: false,
        mode: "agentic",
        permissionMode,
        title: due.routine.name,
        mainModelPreset: await chooseRunModel(due.modelPreset),
        excludeFromRestore: true,
      },
      targetProject,
      signal,
    );
    if (failure) return await report({ status: "failed", note: MESSAGES[failure], deferred: true });
    // This page shows no project, so it doesn't know by itself which helper model this one uses.
    if (window.routinesAPI.isExecutorWindow) await adoptHelperModelOf(targetProject, () => true);
    await report({ chatSessionId: chatId });
    logger.info(LogCategory.ROUTINES, "Executor started run {} in session {}", runId, chatId);

    const heartbeat = () => void report({ heartbeat: true }).catch(() => {});
    const note = await failureOfTurn({
      chatId,
      prompt,
      mode: permissionMode,
      targetProject,
      project,
      studioProject,
      signal,
      heartbeat,
    });
    // In a normal window, the user can stop the run's chat directly. The run then counts as stopped too.
    if (!note && lastReplyOf(chatId)?.messageData.stopReason === "user_stop")
      await window.routinesAPI.stopRun(runId);
    if (note && !signal.aborted) await stampRunErrorOnChat(chatId, note);
    // Saves everything first, because the host closes the page after the report.
    await chatPersistence.flushSessionWrites(chatId);
    await report({ status: note ? "failed" : "done", note });
  } catch (error) {
    await report({ status: "failed", note: tidyRunErrorText(error) });
  }
}

/** Returns why the turn failed, or null if it didn't. */
async function failureOfTurn(turn: UnattendedTurn): Promise<string | null> {
  const { chatId } = turn;
  try {
    if ((await runUnattendedTurn(turn)) === "ended") return failureInChat(chatId);
  } catch (error) {
    return tidyRunErrorText(error);
  }
  await abortSessionWorkflow(chatId).catch((error) =>
    logger.warn(LogCategory.ROUTINES, "Aborting stalled run {} failed: {}", chatId, getErrorMessage(error)),
  );
  return MESSAGES.noProgress;
}

function failureInChat(chatId: string): string | null {
  const state = chatStore.getState().getChatStateBySession(chatId);
  if (!state) return MESSAGES.conversationMissing;
  const { stopReason, errorMessage } = lastReplyOf(chatId)?.messageData ?? {};
  if (!state.hasError && stopReason !== "error") return null;
  const text = state.lastErrorMessage || errorMessage;
  return text ? tidyRunErrorText(text) : MESSAGES.endedWithError;
}

/** Stores the reason in the chat, so that it's shown there later. */
async function stampRunErrorOnChat(chatId: string, note: string): Promise<void> {
  const reply = lastReplyOf(chatId);
  if (!reply) return;
  try {
    const stopContext = { error: reply.messageData.errorMessage || note };
    await chatStore
      .getState()
      .finalizeAssistantMessage(chatId, reply.id, { stopReason: "error", stopContext });
  } catch (error) {
    logger.warn(
      LogCategory.ROUTINES,
      "Failed to stamp run error onto chat {}: {}",
      chatId,
      getErrorMessage(error),
    );
  }
}
