import { PermissionMode } from "../../../contract";
import type { Chats } from "../../chats/chats";

/** The modes in force. A change counts at once, also for agents that outlive the turn that started them. */
export interface ChatModes {
  /** takes the mode that a request brings, else the one that is stored with the chat */
  begin(project: string, chatId: string, mode?: PermissionMode): Promise<void>;
  of(chatId: string): PermissionMode;
}

export function createChatModes(chats: Chats): ChatModes {
  const modes = new Map<string, PermissionMode>();
  chats.onChange(({ chatId, permissionMode }) => {
    if (permissionMode !== undefined) modes.set(chatId, permissionMode);
  });
  return {
    begin: async (project, chatId, mode) => {
      modes.set(chatId, mode ?? (await chats.record(project, chatId))?.permissionMode ?? chats.newChatMode());
    },
    of: (chatId) => modes.get(chatId) ?? PermissionMode.AskBeforeEdits,
  };
}
