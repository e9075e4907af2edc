import type { PermissionResponse } from "../../../contract";
import { chatStore } from "../../chat";
import { createChatTurnReservation, steerInOrder, useRemoteSessionStore } from "../../context";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { orchestrationService } from "../../engine";
import { continueAfterResume, continueOrphan, isOrphanedAnswer } from "./continueChat";
import { permissionRequestKey, permissionsOf, settleRequest } from "./permissionStore";

export type GivenAnswer = Omit<PermissionResponse, "requestId">;

/** Answers a request. The request is removed before anything is awaited, so that it gets only one answer. */
export async function answerPermission(chatId: string, key: string, given: GivenAnswer): Promise<void> {
  const { approved, saveToChat = false } = given;
  logger.info(LogCategory.CHAT, "[permissions] {}: approved={} saveToChat={}", key, approved, saveToChat);
  const { requests, restored } = permissionsOf(chatId);
  const mirrored = useRemoteSessionStore.getState().bySession[chatId]?.permission;
  const request =
    requests.get(key) ?? (mirrored && permissionRequestKey(mirrored) === key ? mirrored : undefined);
  const answer: PermissionResponse = { ...given, saveToChat, requestId: request?.requestId ?? key };
  const projectPath = chatStore.getState().getSessionProject(chatId) ?? chatStore.getState().currentPath;
  settleRequest(chatId, key);

  if (restored.has(key) && projectPath) return resume(chatId, projectPath, answer);
  // Messages that the user wrote while the question was open may explain the answer, so they are sent first.
  if (!useGlobalStore.getState().sendCuedMessagesAfterTurn) await steerInOrder(chatId);
  const isOrphaned = isOrphanedAnswer(chatId, answer);
  window.hostAPI?.sendPermissionResponse?.(answer);
  if (!isOrphaned || !projectPath) return;
  await continueOrphan({ chatId, projectPath }, key, answer).catch((error) =>
    logger.error(
      LogCategory.CHAT,
      "[ResponseContentDisplay] Orphan recovery: Failed to resume conversation: {}",
      getErrorMessage(error),
    ),
  );
}

async function resume(chatId: string, projectPath: string, answer: PermissionResponse): Promise<void> {
  // The call runs within a turn of the chat, so that the user can stop it and new messages wait for it.
  const admission = createChatTurnReservation({ chatId, cwd: projectPath, prompt: "" }, window.hostAPI);
  const wasStopped = orchestrationService.watchForStop(chatId);
  try {
    await admission.snapshot;
    const resumed = await window.hostAPI.chat.resumeFromPermission(projectPath, chatId, answer);
    if (resumed?.success)
      await continueAfterResume({ chatId, projectPath, admission, wasStopped }, answer, resumed);
  } catch (error) {
    logger.error(
      LogCategory.CHAT,
      "[ResponseContentDisplay] Failed to handle restored permission: {}",
      getErrorMessage(error),
    );
  } finally {
    await admission.cancelIfUnclaimed().catch(() => {});
  }
}
