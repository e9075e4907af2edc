/*
 * Sets a chat's permission mode in the store and, through `needs`, for its session before the host
 * has answered. A refusal or an error sends the old mode through the same two steps. A mode that
 * arrives over IPC also goes to both places, but isn't sent on to the host.
 */
import { PermissionMode } from "../../../contract";
import { useGlobalStore } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { needs } from "../needs";
import { getChatStorage } from "../persistence/chatStorage";
import { chatStore } from "./chatStore";

export interface PermissionModeChange {
  chatId: string;
  projectPath: string;
  mode: PermissionMode;
  /** whether new chats also use this mode */
  remember?: boolean;
}

/** Applies permission modes that another window has set. */
export const followPermissionModes = (): void =>
  void hostAPI().ipc?.on("llm:permission-mode-updated", (_event, { chatId, permissionMode }) => {
    const { getChatStateBySession, updateChatState } = chatStore.getState();
    // Modes for chats that have no state in this window are ignored.
    if (!getChatStateBySession(chatId)) return;
    updateChatState({ permissionMode }, chatId);
    void attemptStep(() => needs.updatePermissionModeForSession(chatId, permissionMode));
  });

/** Changes the mode at once, also for the running workflow. If the host refuses, the old mode is restored. */
export async function updateChatPermissionMode({
  chatId,
  projectPath,
  mode,
  remember = false,
}: PermissionModeChange): Promise<{ success: boolean; previousMode: PermissionMode }> {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  // This must be read before `apply(mode)` overwrites it, as it is the value that a rollback
  // restores.
  const previousMode = getChatStateBySession(chatId)?.permissionMode ?? PermissionMode.AskBeforeEdits;
  const apply = (permissionMode: PermissionMode) => {
    updateChatState({ permissionMode, _permissionsLoaded: true }, chatId);
    void attemptStep(() => needs.updatePermissionModeForSession(chatId, permissionMode));
  };

  apply(mode);
  try {
    await getChatStorage(projectPath).ensureChatExists(chatId);
    const answer = await hostAPI().ipc?.invoke("chat:updatePermissionMode", projectPath, chatId, mode);
    // Only an explicit false is a refusal. An undefined answer, such as when `ipc` is missing,
    // counts as success.
    if (answer === false) {
      apply(previousMode);
      return { success: false, previousMode };
    }
  } catch (error) {
    // A failure of `ensureChatExists` also ends here, so callers must expect a rejection as well
    // as `success: false`.
    apply(previousMode);
    throw error;
  }
  if (remember) useGlobalStore.getState().setLastChosenPermissionMode(mode);
  return { success: true, previousMode };
}
