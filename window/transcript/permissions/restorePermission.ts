/*
 * Brings a chat's open requests in line with the host's record; if reading it fails, the error is
 * logged.
 */
import { getErrorMessage, LogCategory, logger } from "../../core";
import { dropRequests, holdRequest, permissionRequestKey, permissionsOf } from "./permissionStore";

/**
 * Chats whose record is being read; a second call for one returns at once.
 */
const reading = new Set<string>();

/** Replaces the chat's open requests with the one that the host knows, if any. */
export async function restorePermission(projectPath: string, chatId: string): Promise<void> {
  if (reading.has(chatId)) return;
  reading.add(chatId);
  // Noted before the wait, so that a request which arrives during it isn't dropped.
  const held = [...permissionsOf(chatId).requests.keys()];
  try {
    const request = await window.hostAPI?.chat?.getPendingPermission?.(projectPath, chatId);
    const asked = request?.chatId === chatId ? request : undefined;
    const askedKey = asked && permissionRequestKey(asked);
    dropRequests(
      chatId,
      held.filter((key) => key !== askedKey),
    );
    // An answered request stays marked as answered, because the agent didn't ask again.
    if (asked) holdRequest(asked, { isRestored: asked.isLive === false, asksAgain: false });
  } catch (error) {
    logger.error(
      LogCategory.CHAT,
      "[ResponseContentDisplay] Failed to load persisted permission: {}",
      getErrorMessage(error),
    );
  } finally {
    reading.delete(chatId);
  }
}
