import type { PermissionRequest } from "../../../contract";
import { hear } from "../../bridge";
import { chatStore, isAssistantMessage } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useCancelledClocks } from "../questions/useAutoAnswer";
import { answerPermission } from "./answerPermission";
import {
  dropRequests,
  holdRequest,
  permissionRequestKey,
  permissionsOf,
  settleRequest,
  usePermissionStore,
} from "./permissionStore";
import { restorePermission } from "./restorePermission";

const STOPPED = "Session aborted by user";

/** Keeps the permission requests of all chats up to date as long as the window is open. */
export function followPermissions(): void {
  window.hostAPI?.onPermissionRequest?.((_event, request) => {
    // Agents repeat a request until it's answered.
    const held = permissionsOf(request.chatId).requests.get(permissionRequestKey(request));
    if (held?.requestId === request.requestId) return;
    holdRequest(request);
  });
  window.hostAPI?.ipc?.on("llm:permission-auto-resolved", (_event, { requestId }) => {
    const held = findRequest(requestId);
    if (held) settleRequest(held.chatId, permissionRequestKey(held));
  });
  window.hostAPI?.ipc?.on("llm:permission-turn-gone", (_event, { requestId }) => {
    const held = findRequest(requestId);
    if (held) holdRequest(held, { isRestored: true, asksAgain: false });
  });
  window.hostAPI?.ipc?.on("llm:question-auto-answer-cancelled", (_event, { requestId }) =>
    useCancelledClocks.setState((known) => new Set(known).add(requestId), true),
  );
  window.hostAPI?.ipc?.on("llm:question-auto-answer-due", (_event, { requestId, userAnswers }) => {
    const held = findRequest(requestId);
    if (held) void answerPermission(held.chatId, permissionRequestKey(held), { approved: true, userAnswers });
  });
  hear("vantre:session-aborted", ({ sessionId }) => {
    denyRequests(sessionId);
    endRequests(sessionId, "clearPendingPermission after session abort: ");
  });
  chatStore.getState().subscribeToGeneratingChanges(followTurn);
}

/** the chats whose current turn was started by this page */
const ownTurns = new Set<string>();

function followTurn(chatId: string, _wasGenerating: boolean, isGenerating: boolean): void {
  const { getChatStateBySession, getOwnedSessionProject } = chatStore.getState();
  if (isGenerating) {
    if (getChatStateBySession(chatId)?.turnToken) ownTurns.add(chatId);
    return;
  }
  if (ownTurns.delete(chatId)) return endRequests(chatId, "clearPendingPermission failed: ");
  // Another page started the turn. If it was closed while a question was open, the question is asked here.
  const projectPath = getOwnedSessionProject(chatId);
  if (!projectPath) return;
  void restorePermission(projectPath, chatId);
  // The other page may also have left its reply marked as unfinished.
  const { _messagesBySession, _restoreChatMessages } = chatStore.getState();
  if (_messagesBySession.get(chatId)?.findLast(isAssistantMessage)?.messageData.isStreaming)
    _restoreChatMessages(chatId).catch(() => {});
}

function findRequest(requestId: string): PermissionRequest | undefined {
  for (const { requests } of usePermissionStore.getState().byChat.values())
    for (const request of requests.values()) if (request.requestId === requestId) return request;
  return undefined;
}

function denyRequests(chatId: string): void {
  const { requests, restored } = permissionsOf(chatId);
  for (const [key, { requestId }] of requests) {
    if (restored.has(key)) continue;
    window.hostAPI?.sendPermissionResponse?.({
      requestId,
      approved: false,
      saveToChat: false,
      denialReason: STOPPED,
    });
  }
}

/** Removes the requests of a turn that is over, since nothing waits for their answers. */
function endRequests(chatId: string, failure: string): void {
  dropRequests(chatId);
  const projectPath = chatStore.getState().getSessionProject(chatId);
  if (!projectPath) return;
  Promise.resolve(window.hostAPI?.chat?.clearPendingPermission?.(projectPath, chatId)).catch((error) =>
    logger.error(LogCategory.CHAT, `[usePermissionRequests] ${failure}{}`, getErrorMessage(error)),
  );
}
