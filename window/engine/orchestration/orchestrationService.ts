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

/** The one way into a chat's turns. */
export interface OrchestrationService extends Pick<Emitter<WorkflowEvents>, "on" | "off"> {
  /**
   * Runs a turn from the user's wish to its end, and answers the run's id. Rejects when the turn could
   * not begin; a turn that fails later tells so in the chat and in the events.
   */
  handleUserMessage(request: UserTurnRequest): Promise<string>;
  /** Gives a paused run the user's next message, and waits until it pauses or ends. */
  continueWorkflow(runId: string, text: string, options?: ContinueOptions): Promise<void>;

  /** Part of stopping a chat: false when no turn of it is being prepared. */
  requestStopOfPreparingTurn(chatId: string): boolean;
  /** Marks the run as cancelled at once and ends its turn; `cancelWorkflow` must follow. */
  cancelWorkflowSync(runId: string): boolean;
  /** Records the run as paused, so that the next message takes it up again, and forgets it. */
  cancelWorkflow(runId: string): Promise<void>;
  /**
   * Answers whether the chat was stopped since this call. Whoever tries a second way after a failure asks
   * first, or a stopped message is sent all the same.
   */
  watchForStop(chatId: string): () => boolean;

  /** Takes effect in the running turn, if there is one. */
  updatePermissionModeForSession(chatId: string, mode: PermissionMode): void;
  /** Tells an idle chat what its background tasks have to say; answers how many notifications it took. */
  autoResumeFromNotifications(chatId: string): Promise<number>;
  /** Sends a task graph's question into its chat; false when the chat is busy. */
  kickDagResolution(chatId: string, text: string, modelText: string): Promise<boolean>;

  /** It may name a run that has ended: ask the engine's `getWorkflow` before using it. */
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
