import { chatStore, registerTurnReleaseHold } from "../../chat";
import { LogCategory, logger } from "../../core";
import type { AgentContext } from "../agents/types";
import { failureText } from "../stream/readFailure";
import { AgenticWorkflow, CODING_PHASE, type WorkflowResult } from "./agenticWorkflow";
import { createEmitter } from "./emitter";
import type { WorkflowEvents } from "./events";
import { forgetWorkflowState, recordWorkflowState } from "./workflowState";

export interface NewRun {
  /** a new id, or the id of an earlier run to continue */
  runId: string;
  context: AgentContext;
  turnToken: string | undefined;
  isResumed: boolean;
}

export interface RunOutcome {
  runId: string;
  result: WorkflowResult;
}

/** Runs that are working or paused. A run can last longer than one turn. */
const runs = new Map<string, AgenticWorkflow>();
const { on, off, emit } = createEmitter<WorkflowEvents>();

const log = (text: string, ...values: unknown[]): void =>
  logger.info(LogCategory.CHAT, `[OrchestratorEngine] ${text}`, ...values);

const eventOf = ({ runId, chatId, turnToken }: AgenticWorkflow) => ({ runId, sessionId: chatId, turnToken });

/** Removes the chat's other paused runs, since it needs only one. Their state is stored with their messages. */
function forgetPausedRunsBeside(run: AgenticWorkflow): void {
  for (const other of [...runs.values()])
    if (other !== run && other.chatId === run.chatId && other.status === "paused") {
      runs.delete(other.runId);
      log("🧹 Evicted superseded paused run {} (replaced by {})", other.runId, run.runId);
    }
}

function pointChatTo({ chatId, runId }: AgenticWorkflow): void {
  const pointer = { activeWorkflowRunId: runId, activeWorkflowPhase: CODING_PHASE };
  chatStore.getState().updateChatState(pointer, chatId);
}

/** The chat can begin another turn as soon as this returns. The host is informed once everything is stored. */
function endTurn({ chatId, turnToken }: AgenticWorkflow, error?: string): void {
  chatStore.getState().endTurn(chatId, turnToken ?? null, {
    activeWorkflowRunId: null,
    activeWorkflowPhase: null,
    ...(error !== undefined && { hasError: true, lastErrorMessage: error }),
  });
}

/** Waits until the run pauses or ends, then ends its turn and informs the listeners. */
async function follow(run: AgenticWorkflow, work: Promise<WorkflowResult>): Promise<RunOutcome> {
  const { runId } = run;
  if (run.turnToken) registerTurnReleaseHold(run.turnToken, work);
  const result = await work.catch((error): WorkflowResult => {
    const text = failureText(error, "Unknown error");
    logger.error(LogCategory.CHAT, "[OrchestratorEngine] ❌ Workflow {} threw: {}", runId, text);
    return { status: "failed", error: text };
  });
  // `cancelWorkflow` informs the listeners itself.
  if (run.status === "cancelled") return { runId, result };
  emit("phase_changed", { runId, sessionId: run.chatId, phase: CODING_PHASE });
  if (result.status === "paused") {
    run.status = "paused";
    await recordWorkflowState(run, run.context.assistantMessageId);
    chatStore.getState().endTurn(run.chatId, run.turnToken ?? null);
    emit("workflow_paused", { ...eventOf(run), userPrompt: result.userPrompt });
    return { runId, result };
  }
  runs.delete(runId);
  if (result.status === "completed") {
    await forgetWorkflowState(run);
    endTurn(run);
    emit("workflow_completed", { ...eventOf(run), result: result.data });
  } else {
    await endReplyWithError(run, result.error);
    endTurn(run, result.error);
    emit("workflow_failed", { ...eventOf(run), error: result.error });
  }
  return { runId, result };
}

/** Ends the empty reply of a turn that failed before its first request. */
async function endReplyWithError({ chatId, context }: AgenticWorkflow, error: string): Promise<void> {
  const { getMessage, finalizeAssistantMessage } = chatStore.getState();
  const reply = getMessage(chatId, context.assistantMessageId ?? "");
  if (!reply || !("isStreaming" in reply.messageData) || reply.messageData.stopReason) return;
  await finalizeAssistantMessage(chatId, reply.id, { stopReason: "error", stopContext: { error } });
}

export const orchestratorEngine = {
  on,
  off,

  /** Resolves when the run pauses or ends. */
  async runWorkflow({ runId, context, turnToken, isResumed }: NewRun): Promise<RunOutcome> {
    const run = new AgenticWorkflow(runId, context, turnToken, isResumed);
    log("🚀 Starting workflow (runId: {}, session: {})", runId, run.chatId);
    runs.set(runId, run);
    forgetPausedRunsBeside(run);
    pointChatTo(run);
    run.status = "running";
    if (!isResumed) await recordWorkflowState(run, context.parentUserMessageId);
    emit("workflow_started", { runId, sessionId: run.chatId });
    return follow(run, run.start());
  },

  /** Continues the run with another turn, whose messages must already be in the chat. */
  async continueWorkflow(run: AgenticWorkflow, answer: string): Promise<RunOutcome> {
    pointChatTo(run);
    await recordWorkflowState(run, run.context.parentUserMessageId);
    return follow(run, run.continue(answer));
  },

  /** First half of a cancellation: ends the turn and prevents further replies. */
  cancelWorkflowSync(runId: string): boolean {
    const run = runs.get(runId);
    if (!run) return false;
    run.cancel();
    endTurn(run);
    return true;
  },

  /** Second half: stores the run as paused, so that the chat's next message can continue it. */
  async cancelWorkflow(runId: string): Promise<void> {
    const run = runs.get(runId);
    if (!run) return;
    run.cancel();
    await recordWorkflowState(run, run.context.assistantMessageId, "paused");
    runs.delete(runId);
    endTurn(run);
    emit("workflow_cancelled", eventOf(run));
  },

  getWorkflow: (runId: string | null | undefined): AgenticWorkflow | undefined => runs.get(runId ?? ""),
  hasActiveWorkflow: (runId: string): boolean => runs.has(runId),
  getActiveWorkflowIds: (): string[] => [...runs.keys()],
};
