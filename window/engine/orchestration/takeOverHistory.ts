import type { ConversationSnapshot } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";

/** Before a turn, takes over the host's history of the chat, since another window may have changed it. */
export async function takeOverHistory(
  projectPath: string,
  chatId: string,
  snapshot: ConversationSnapshot,
): Promise<void> {
  chatStore.getState().acceptConversationSnapshot(chatId, snapshot);
  await chatStore.getState().endOpenReplies(chatId);
  try {
    await chatPersistence.adoptMaterializedChatForPath(projectPath, chatId);
  } catch (error) {
    logger.warn(LogCategory.CHAT, "Could not promote chat {} after admission: {}", chatId, String(error));
  }
}
