import type { ChatModes } from "../../../contract";
import { getProjectStorageItem, removeProjectStorageItem, setProjectStorageItem } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { isEphemeralChat } from "../persistence/ephemeralChats";

/**
 * The modes of a chat's turns. The host stores them with the chat. The browser keeps a copy, so that they can
 * be read without waiting.
 */
const KINDS = ["workflowMode", "studioMode", "workspaceMode"] as const satisfies (keyof ChatModes)[];

const keyOf = (kind: keyof ChatModes, chatId: string): string => `${kind}:${chatId}`;

export const readModes = (projectPath: string, chatId: string): ChatModes =>
  Object.fromEntries(
    KINDS.flatMap((kind) => {
      const mode = getProjectStorageItem<string>(projectPath, keyOf(kind, chatId));
      return mode === null ? [] : [[kind, mode]];
    }),
  );

function copyModes(projectPath: string, chatId: string, modes: ChatModes): void {
  for (const kind of KINDS) {
    const key = keyOf(kind, chatId);
    if (modes[kind] === undefined) removeProjectStorageItem(projectPath, key);
    else setProjectStorageItem(projectPath, key, modes[kind]);
  }
}

const storeModes = (projectPath: string, chatId: string, modes: ChatModes): void =>
  void attemptStep(
    () => isEphemeralChat(projectPath, chatId) || hostAPI().chatSaveModes?.(projectPath, chatId, modes),
    `The modes of chat ${chatId} can't be stored:`,
  );

/** A mode set to undefined is removed, as if the user had never chosen one. */
export function changeModes(projectPath: string, chatId: string, change: ChatModes): void {
  const modes = { ...readModes(projectPath, chatId), ...change };
  copyModes(projectPath, chatId, modes);
  storeModes(projectPath, chatId, modes);
}

/** Reads the chat's modes from the host. Another browser may have changed them, for example. */
export async function recallModes(projectPath: string, chatId: string): Promise<void> {
  const before = readModes(projectPath, chatId);
  const stored = await hostAPI()
    .chatGetModes?.(projectPath, chatId)
    .catch(() => null);
  const isUnchanged = JSON.stringify(readModes(projectPath, chatId)) === JSON.stringify(before);
  if (!stored || !isUnchanged) return;
  if (Object.keys(stored).length > 0) copyModes(projectPath, chatId, stored);
  // Earlier versions stored the modes only in the browser, so they are now stored with the host.
  else if (Object.keys(before).length > 0) storeModes(projectPath, chatId, before);
}
