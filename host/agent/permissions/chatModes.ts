import { PermissionMode } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Project } from "../../storage/knownProjects";

/**
 * Knows the permission mode of each chat, which says what the model may do there without asking the user. The mode also
 * applies to the agents that the chat has started. When the user changes it, this takes effect at once, even on work
 * that is already running.
 */
export interface ChatModes {
  /**
   * Called when work begins in a chat. `mode` is the mode that the chat had when Vantre's window asked for this work.
   * If the user has chosen a stricter one since then, the stricter one counts.
   */
  begin(project: Project, chatId: string, mode?: PermissionMode): Promise<void>;
  /** Loads the mode that is stored with the chat, if it isn't loaded yet. */
  know(project: Project, chatId: string): Promise<void>;
  of(chatId: string): PermissionMode;
  onChange(listener: () => void): void;
}

export const lowerMode = (one: PermissionMode, other: PermissionMode): PermissionMode =>
  one < other ? one : other;

export function createChatModes(chats: Chats): ChatModes {
  const modes = new Map<string, PermissionMode>();
  const listeners: (() => void)[] = [];
  chats.onChange(({ chatId, permissionMode }) => {
    if (permissionMode === undefined) return;
    modes.set(chatId, permissionMode);
    for (const listener of listeners) listener();
  });
  const chatModes: ChatModes = {
    begin: async (project, chatId, wanted) => {
      const stored = (await chats.record(project, chatId))?.permissionMode;
      const mode = wanted ?? stored ?? chats.newChatMode();
      modes.set(chatId, lowerMode(mode, stored ?? mode));
    },
    know: async (project, chatId) => {
      if (!modes.has(chatId)) await chatModes.begin(project, chatId);
    },
    of: (chatId) => modes.get(chatId) ?? PermissionMode.AskBeforeEdits,
    onChange: (listener) => void listeners.push(listener),
  };
  return chatModes;
}
