import { chatStore } from "../../chat";
import { orchestrationService } from "../../engine";
import { buildResolutionDirective, serializeEscalationBrief } from "../orchestrator/brief";
import type { DAGOrchestrator } from "../orchestrator/DAGOrchestrator";
import { dagActions, sessionOf } from "../store/dagStore";
import { listHumanReviewTaskIds, resolutionPosition } from "../store/taskTree";

/**
 * After a click on "Resolve in chat", sends the tasks that wait for a decision to the plan's chat, one after
 * another. The returned function must be called regularly.
 */
export function createResolutionDriver(sessionId: string, orchestrator: DAGOrchestrator): () => void {
  let servedNonce = 0;
  let isKicking = false;
  return () => {
    const session = sessionOf(sessionId);
    const chat = chatStore.getState().getChatStateBySession(sessionId);
    if (!session?.resolvingTaskId || !chat) return;
    const { resolvingTaskId, resolveNonce } = session;
    const order = listHumanReviewTaskIds(session.tasks);
    if (!order.includes(resolvingTaskId)) return dagActions.focusResolution(sessionId, order[0] ?? null);
    if (chat.isGenerating || isKicking) return;
    const brief = resolveNonce > servedNonce && orchestrator.buildEscalationBrief(resolvingTaskId);
    // There's no brief if the task has already been sent to the chat. The chat's turn has then ended without a
    // decision, and the task keeps waiting for the user.
    if (!brief) return dagActions.focusResolution(sessionId, null);
    servedNonce = resolveNonce;
    isKicking = true;
    const text = serializeEscalationBrief(brief);
    const directive = buildResolutionDirective(brief, resolutionPosition(order, resolvingTaskId));
    orchestrationService
      .kickDagResolution(sessionId, text, `${text}\n\n${directive}`)
      .catch(() => {})
      .finally(() => {
        isKicking = false;
      });
  };
}
