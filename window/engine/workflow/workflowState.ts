/*
 * Keeps a run's state in two places: on the message in the chat store, and in the project's
 * persistent storage. Both exported functions end in `store`, which logs a failed save instead of
 * throwing, so a caller that awaits them can still end its turn.
 */
import type { PersistedWorkflowState } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { type AgenticWorkflow, CODING_PHASE, type WorkflowStatus } from "./agenticWorkflow";

/** Stores a run's state with one of its messages, so that the chat's next message can continue the run. */
export async function recordWorkflowState(
  run: AgenticWorkflow,
  messageId: string | undefined,
  status: WorkflowStatus = run.status,
): Promise<void> {
  if (!messageId) return;
  const state: PersistedWorkflowState = {
    runId: run.runId,
    phase: CODING_PHASE,
    status,
    snapshot: run.createSnapshot(status),
    workflowMode: "agentic",
  };
  const { _messagesBySession, setMessages } = chatStore.getState();
  const messages = _messagesBySession.get(run.chatId) ?? [];
  // The timestamp goes only into the chat store's copy; `store` is handed `state` without it.
  const workflowState = { ...state, lastUpdated: new Date().toISOString() };
  // If the message isn't among the loaded ones, the list is left as it is, but the state is still
  // persisted below.
  if (messages.some(({ id }) => id === messageId))
    setMessages(
      run.chatId,
      messages.map((message) => (message.id === messageId ? { ...message, workflowState } : message)),
    );
  await store(run.chatId, messageId, state);
}

/** Deletes a finished run's state, so that no later message continues it. */
export async function forgetWorkflowState({ chatId, context }: AgenticWorkflow): Promise<void> {
  // The state may have been recorded with the user's message when the turn began and with the
  // reply when it paused, so both are cleared.
  const ids = [context.assistantMessageId, context.parentUserMessageId].filter((id) => id !== undefined);
  await Promise.all(ids.map((id) => store(chatId, id, null)));
}

async function store(chatId: string, messageId: string, state: PersistedWorkflowState | null): Promise<void> {
  const projectPath = chatStore.getState().getSessionProject(chatId);
  if (!projectPath) return;
  try {
    const isStored = await chatPersistence.saveWorkflowStateForPath(projectPath, chatId, messageId, state);
    // A `false` answer is turned into an error so that it is logged like a rejected call.
    if (!isStored) throw new Error("chatSaveWorkflowState returned false");
  } catch (error) {
    logger.warn(
      LogCategory.CHAT,
      "[OrchestratorEngine] Unable to persist the workflow state of message {} (session {}): {}",
      messageId,
      chatId,
      String(error),
    );
  }
}
