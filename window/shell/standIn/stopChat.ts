/*
 * Stops whatever a chat is doing: its open streams, a turn still in preparation and an active
 * workflow. The host is told last, once the streams have ended.
 */
import { chatStore, registerTurnReleaseHold, streamRegistry } from "../../chat";
import { orchestrationService } from "../../engine";

/** Stands for the composer's stop until that is built. */
export async function stopChat(chatId: string): Promise<void> {
  // Read before anything is cancelled, so the hold is for the turn that was running when the stop
  // came.
  const token = chatStore.getState().getChatStateBySession(chatId)?.turnToken;
  // Not awaited yet, so the other parts are stopped meanwhile. A failed cancellation counts as
  // ended.
  const ended = streamRegistry.cancelAllAndWait({ sessionId: chatId }).catch(() => {});
  if (token) registerTurnReleaseHold(token, ended);
  orchestrationService.requestStopOfPreparingTurn(chatId);
  const runId = orchestrationService.getActiveWorkflowId(chatId);
  if (runId) {
    orchestrationService.cancelWorkflowSync(runId);
    await orchestrationService.cancelWorkflow(runId);
  }
  await ended;
  await window.workflowAPI.cancelled(chatId);
}
