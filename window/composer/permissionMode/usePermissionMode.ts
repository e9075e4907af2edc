/*
 * Connects a chat's permission mode in the chat store with the host that records it. The hook
 * reads the mode from the store, while loadMode fills the store from the host on mount, on a
 * change of chat or project, and after each change the host reports. Choices by the user go
 * through changeMode to the host. The store's _permissionsLoaded flag lets a load notice that a
 * mode was set while it was waiting.
 */
import { useCallback, useEffect, useState } from "react";
import {
  allowsFileWrites,
  isValidPermissionMode,
  PermissionMode,
  resolvePermissionMode,
} from "../../../contract";
import { chatStore, updateChatPermissionMode, useChatStore } from "../../chat";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";

const stateOf = (chatId: string) => chatStore.getState().getChatStateBySession(chatId);
/**
 * With isLoaded false, the flag is left out of the update instead of being sent as false.
 */
const storeMode = (chatId: string, permissionMode: PermissionMode, isLoaded = true): void =>
  chatStore
    .getState()
    .updateChatState({ permissionMode, ...(isLoaded && { _permissionsLoaded: true }) }, chatId);

/** How much the chat's agent may do without asking. */
export function usePermissionMode(chatId: string, projectPath: string | null) {
  const permissionMode = useChatStore(
    (state) => state._stateBySession.get(chatId)?.permissionMode ?? PermissionMode.AskBeforeEdits,
  );
  // Only a change of this counter matters: it is a dependency of the loading effect and so makes
  // it run again.
  const [reloads, setReloads] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: loads again when the host reports a change
  useEffect(() => {
    if (!projectPath) return;
    // Each run has its own variable, which its cleanup sets to false. An answer that arrives after
    // a switch of chat or a newer reload is therefore dropped.
    let isShown = true;
    void loadMode(projectPath, chatId, () => isShown);
    return () => {
      isShown = false;
    };
  }, [chatId, projectPath, reloads]);

  useEffect(
    () =>
      window.hostAPI.ipc.on("llm:file-editing-permission-updated", (_event, change) => {
        if (change.chatId === chatId) setReloads((count) => count + 1);
      }),
    [chatId],
  );

  const setPermissionMode = useCallback(
    (mode: PermissionMode) => changeMode(projectPath, chatId, mode),
    [chatId, projectPath],
  );
  return { permissionMode, setPermissionMode, fileEditingAllowed: allowsFileWrites(permissionMode) };
}

async function loadMode(projectPath: string, chatId: string, isShown: () => boolean): Promise<void> {
  // Has to be read before the request. If the flag goes from unset to set during the wait, the
  // answer is discarded; if it was set already, as on a later reload, the answer may replace the
  // stored mode.
  const wasLoaded = stateOf(chatId)?._permissionsLoaded;
  try {
    const answer = await window.hostAPI.ipc.invoke("chat:loadPermissions", projectPath, chatId);
    // If the user has chosen a mode while the host was loading it, the user's choice wins.
    if (!isShown() || (!wasLoaded && stateOf(chatId)?._permissionsLoaded)) return;
    const { chatRecordMissing, newChatPermissionMode } = answer;
    if (!chatRecordMissing) return storeMode(chatId, resolvePermissionMode(answer));
    // Without a record of the chat, the mode is only a starting value: the host's mode for new
    // chats if valid, or else the one last chosen. It isn't marked as loaded, so that a choice
    // made during a later load is still noticed.
    const { lastChosenPermissionMode } = useGlobalStore.getState();
    const mode = isValidPermissionMode(newChatPermissionMode)
      ? newChatPermissionMode
      : lastChosenPermissionMode;
    storeMode(chatId, mode, false);
  } catch (error) {
    if (!isShown()) return;
    logger.error(LogCategory.CHAT, `Failed to load permission mode: ${getErrorMessage(error)}`);
    // After a failed load the chat falls back to asking before edits, again without the loaded
    // mark.
    storeMode(chatId, PermissionMode.AskBeforeEdits, false);
  }
}

function changeMode(projectPath: string | null, chatId: string, mode: PermissionMode): void {
  if (!projectPath)
    return logger.warn(
      LogCategory.CHAT,
      `[PERM-MODE] Cannot set - activeChatId=${chatId}, projectPath=${projectPath}`,
    );
  const oldMode = stateOf(chatId)?.permissionMode ?? PermissionMode.AskBeforeEdits;
  logger.info(
    LogCategory.CHAT,
    `[PERM-MODE] Setting permission mode: chatId=${chatId}, oldMode=${oldMode}, newMode=${mode}`,
  );
  // Nobody waits for this update. Both outcomes are only logged, so the caller doesn't learn of a
  // failure.
  updateChatPermissionMode({ chatId, projectPath, mode, remember: true }).then(
    ({ success }) => logger.info(LogCategory.CHAT, `[PERM-MODE] Update result: success=${success}`),
    (error) => logger.error(LogCategory.CHAT, `Failed to update permission mode: ${getErrorMessage(error)}`),
  );
}
