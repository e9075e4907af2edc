import { PermissionMode } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Project } from "../../storage/knownProjects";

/** Each chat's permission mode. A change applies at once, also to running agents. */
export interface ChatModes {
  /**
   * Sets the mode that a request brings. If the chat's stored mode allows less, since the user has changed it
   * meanwhile, the stored mode counts.
   */
  begin(project: Project, chatId: string, mode?: PermissionMode): Promise<void>;
  /** Loads a chat's stored mode, unless the chat's mode is already known. */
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
