import { raise } from "../../bridge";
import { chatStore, registerTurnReleaseHold, streamRegistry } from "../../chat";
import { orchestrationService } from "../../engine";

export interface StopOptions {
  /** Only the reply ends, for a message that takes its place. Background commands and agents go on. */
  keepBackgroundTasks?: boolean;
}

const ignore = () => {};

/**
 * Ends everything that a chat is doing, and resolves once its replies are stored as stopped. It's the only
 * way to stop a chat: the next turn in its queue begins after it.
 */
export async function abortSessionWorkflow(chatId: string, options: StopOptions = {}): Promise<void> {
  // Waiting messages are held in the queue until the user sends them.
  const isHeld =
    !options.keepBackgroundTasks && window.hostAPI.remoteSession?.holdQueued(chatId).catch(ignore);
  // These are listed first, since cancelling takes them out of the registry.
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
    // the window's part of the chat has stopped all the same
  }
}
