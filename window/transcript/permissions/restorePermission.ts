import { getErrorMessage, LogCategory, logger } from "../../core";
import { holdRequest, permissionRequestKey, permissionsOf } from "./permissionStore";

const reading = new Set<string>();

/** Brings back what the chat asked before the page was loaded. */
export async function restorePermission(projectPath: string, chatId: string): Promise<void> {
  if (reading.has(chatId)) return;
  reading.add(chatId);
  try {
    const request = await window.hostAPI?.chat?.getPendingPermission?.(projectPath, chatId);
    if (request?.chatId !== chatId || permissionsOf(chatId).requests.has(permissionRequestKey(request)))
      return;
    holdRequest(request, { isRestored: request.isLive === false, asksAgain: false });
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
