import { ROUTINE_FAILURE_MESSAGES as MESSAGES, type RoutineDue, type RunProgress } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { abortSessionWorkflow } from "../../composer";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { tidyRunErrorText } from "../../kit";
import { chooseRunModel } from "./chooseRunModel";
import { lastReplyOf } from "./lastReply";
import { openRunChat } from "./openRunChat";
import { runUnattendedTurn, type UnattendedTurn } from "./runUnattendedTurn";

/** Carries one run out in this page, and reports how it ends. `signal`: the host has stopped it. */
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
    // In a window that stands in, the user can stop the chat itself.
    if (!note && lastReplyOf(chatId)?.messageData.stopReason === "user_stop")
      await window.routinesAPI.stopRun(runId);
    if (note && !signal.aborted) await stampRunErrorOnChat(chatId, note);
    // The page is closed next.
    await chatPersistence.flushSessionWrites(chatId);
    await report({ status: note ? "failed" : "done", note });
  } catch (error) {
    await report({ status: "failed", note: tidyRunErrorText(error) });
  }
}

/** The note of a turn that failed, else null. */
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

/** So that the chat, opened later, says why the run ended. */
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
