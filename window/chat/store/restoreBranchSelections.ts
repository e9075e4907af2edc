import { LogCategory, logger } from "../../core";
import { findMessage } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import type { ChatAccess } from "./access";
import type { BranchRechecks } from "./branchRechecks";

/** Restores the stored branch selections, except where the user has selected another branch since. */
export async function restoreBranchSelections(
  chats: ChatAccess,
  rechecks: BranchRechecks,
  sessionId: string,
): Promise<void> {
  try {
    const projectPath = chats.get().getSessionProject(sessionId);
    if (!projectPath) return;
    const stored = await chatPersistence.loadActiveBranchPathForPath(projectPath, sessionId);
    const messages = chats.messagesOf(sessionId) ?? [];
    const path = stored.flatMap((id) => findMessage(messages, id) ?? []);
    const state = chats.stateOf(sessionId);
    if (path.length === 0 || !state) return;
    const derived = path
      .slice(1)
      .flatMap(({ id }, index) => (path[index].children_id.includes(id) ? [[path[index].id, id]] : []));
    const branchSelections = { ...Object.fromEntries(derived), ...state.branchSelections };
    // A new object makes everything that depends on the branches recalculate, so it's only set if it adds entries.
    if (Object.keys(branchSelections).length > Object.keys(state.branchSelections ?? {}).length)
      chats.patchState(sessionId, { branchSelections });
    rechecks.arm(sessionId);
    logger.info(
      LogCategory.CHAT_STORE,
      "Restored {} branch selections of chat {}",
      derived.length,
      sessionId,
    );
  } catch (error) {
    logger.warn(
      LogCategory.CHAT_STORE,
      `setActiveSession: failed to restore active branch path for session=${sessionId} {}`,
      String(error),
    );
  }
}
