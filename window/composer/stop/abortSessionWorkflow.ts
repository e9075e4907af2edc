import { raise } from "../../bridge";
import { chatStore, registerTurnReleaseHold, streamRegistry } from "../../chat";
import { orchestrationService } from "../../engine";

export interface StopOptions {
  /** Stops only the reply, because a new message replaces it. Background commands and agents continue. */
  keepBackgroundTasks?: boolean;
}

const ignore = () => {};

/**
 * Stops a chat's reply and what it has started, or the agents in the background if no reply is running. Resolves when
 * the reply is stored as stopped, so that the next turn can start. Chats must only be stopped with this function.
 */
export async function abortSessionWorkflow(chatId: string, options: StopOptions = {}): Promise<void> {
  // Queued messages stay in the queue until the user sends them.
  const isHeld =
    !options.keepBackgroundTasks && window.hostAPI.remoteSession?.holdQueued(chatId).catch(ignore);
  // The list has to be read first, since cancelling removes the requests from it.
  const requests = streamRegistry.list({ sessionId: chatId });
  const requestsEnd = streamRegistry.cancelAllAndWait({ sessionId: chatId }).catch(ignore);

  let letTurnGo = ignore;
  const isStopped = new Promise<void>((resolve) => {
    letTurnGo = resolve;
  });
  const { getChatStateBySession, finalizeAssistantMessage } = chatStore.getState();
  const turnToken = getChatStateBySession(chatId)?.turnToken;
  if (turnToken) registerTurnReleaseHold(turnToken, isStopped);
  try {
    await isHeld;
    orchestrationService.requestStopOfPreparingTurn(chatId);
    const runId = orchestrationService.getActiveWorkflowId(chatId);
    if (runId) {
      orchestrationService.cancelWorkflowSync(runId);
      await orchestrationService.cancelWorkflow(runId);
    }
    void tellHost(chatId, options);
    await requestsEnd;
    await Promise.allSettled(
      requests.map(
        async ({ messageId }) =>
          messageId &&
          (await finalizeAssistantMessage(chatId, messageId, { stopReason: "user_stop", stopContext: {} })),
      ),
    );
    raise("vantre:session-aborted", { sessionId: chatId });
  } finally {
    letTurnGo();
  }
}

async function tellHost(chatId: string, { keepBackgroundTasks }: StopOptions): Promise<void> {
  try {
    await (keepBackgroundTasks
      ? window.workflowAPI.cancelled(chatId, { keepBackgroundTasks })
      : window.workflowAPI.cancelled(chatId));
  } catch {
    // the window's part has been stopped anyway
  }
}
