import type { PermissionMode } from "../../../contract";
import { chatStore } from "../../chat";
import { stopCompacting } from "../../context";
import type { Emitter } from "../workflow/emitter";
import type { WorkflowEvents } from "../workflow/events";
import { orchestratorEngine } from "../workflow/orchestratorEngine";
import { continueWorkflow, permissionsFor } from "./continueWorkflow";
import { handleUserMessage } from "./handleUserMessage";
import { noteStop, preparingTurns, watchForStop } from "./stops";
import type { ContinueOptions, UserTurnRequest } from "./types";
import { autoResumeFromNotifications, kickDagResolution } from "./wakeChat";

/** The functions that start, continue and stop a chat's turns. */
export interface OrchestrationService extends Pick<Emitter<WorkflowEvents>, "on" | "off"> {
  /**
   * Runs a turn from the user's message to the finished reply, and returns the run's id. Rejects if the turn couldn't
   * begin. A later failure is shown in the chat and reported by an event.
   */
  handleUserMessage(request: UserTurnRequest): Promise<string>;
  /** Continues a paused run with the user's next message, and waits until the run pauses or ends. */
  continueWorkflow(runId: string, text: string, options?: ContinueOptions): Promise<void>;

  /** Stops a turn that is still being prepared. Returns false if the chat has none. */
  requestStopOfPreparingTurn(chatId: string): boolean;
  /** Marks the run as cancelled and ends its turn at once. `cancelWorkflow` must follow. */
  cancelWorkflowSync(runId: string): boolean;
  /** Stores the run as paused, so that the next message can continue it, and removes it from memory. */
  cancelWorkflow(runId: string): Promise<void>;
  /**
   * Returns a function that says whether the chat was stopped since this call. Check it before you retry a failed
   * message, or a message that the user stopped would be sent again.
   */
  watchForStop(chatId: string): () => boolean;

  /** Also changes the mode of the running turn, if there is one. */
  updatePermissionModeForSession(chatId: string, mode: PermissionMode): void;
  /** Starts a turn with the notifications of an idle chat's background tasks, and returns their number. */
  autoResumeFromNotifications(chatId: string): Promise<number>;
  /** Sends a task graph's question into its chat. Returns false if the chat is busy. */
  kickDagResolution(chatId: string, text: string, modelText: string): Promise<boolean>;

  /** The run may have ended already, so check with the engine's `getWorkflow` before using its id. */
  getActiveWorkflowId(chatId: string): string | null;
  hasActiveWorkflow(chatId: string): boolean;
  getWorkflowSessionId(runId: string): string | null;
}

const runPointerOf = (chatId: string): string | null =>
  chatStore.getState().getChatStateBySession(chatId)?.activeWorkflowRunId ?? null;

function getActiveWorkflowId(chatId: string): string | null {
  const { getActiveWorkflowIds, getWorkflow } = orchestratorEngine;
  return (
    runPointerOf(chatId) ??
    getActiveWorkflowIds().find((runId) => getWorkflow(runId)?.chatId === chatId) ??
    null
  );
}

export const orchestrationService: OrchestrationService = {
  handleUserMessage,
  continueWorkflow,

  requestStopOfPreparingTurn: (chatId) => {
    noteStop(chatId);
    stopCompacting(chatId);
    const token = chatStore.getState().getChatStateBySession(chatId)?.turnToken;
    const turn = token ? preparingTurns.get(token) : undefined;
    if (turn?.sessionId !== chatId) return false;
    turn.isStopRequested = true;
    return true;
  },
  cancelWorkflowSync: orchestratorEngine.cancelWorkflowSync,
  cancelWorkflow: orchestratorEngine.cancelWorkflow,
  watchForStop,

  updatePermissionModeForSession: (chatId, mode) => {
    const run = orchestratorEngine.getWorkflow(getActiveWorkflowId(chatId));
    if (run) Object.assign(run.context.additionalContext, permissionsFor(mode));
  },
  autoResumeFromNotifications,
  kickDagResolution,

  getActiveWorkflowId,
  hasActiveWorkflow: (chatId) => runPointerOf(chatId) !== null,
  getWorkflowSessionId: (runId) => orchestratorEngine.getWorkflow(runId)?.chatId ?? null,

  on: orchestratorEngine.on,
  off: orchestratorEngine.off,
};
