import { readFileSync } from "node:fs";
import { createSaver } from "../storage/createSaver";

/** What a chat has written since its last automatic commit, without the files that the user has reverted. */
interface Uncommitted {
  /** absolute paths */
  files: Set<string>;
  /** when the chat has written the last of them, in epoch milliseconds */
  writtenAt: number;
  /** false after a commit has failed, until the chat writes more */
  isDue: boolean;
}

/** A commit can fail, and Vantre can end before it. So this is kept in a file, for the chat's next commit. */
export function openUncommitted(path: string) {
  const byChat = new Map<string, Uncommitted>(read(path));
  const store = createSaver(path, () =>
    JSON.stringify(Array.from(byChat, ([chatId, { files, writtenAt }]) => [chatId, writtenAt, ...files])),
  );
  const save = () => void store().catch(console.error);
  return {
    of: (chatId: string) => byChat.get(chatId),
    add(chatId: string, filePath: string): void {
      const files = byChat.get(chatId)?.files ?? new Set();
      byChat.set(chatId, { files: files.add(filePath), writtenAt: Date.now(), isDue: true });
      save();
    },
    remove(chatId: string, isGone: (filePath: string) => boolean): void {
      const files = byChat.get(chatId)?.files ?? new Set();
      const gone = [...files].filter(isGone);
      for (const filePath of gone) files.delete(filePath);
      if (gone.length) save();
    },
    forget(chatId: string): void {
      if (byChat.delete(chatId)) save();
    },
  };
}

function read(path: string): [string, Uncommitted][] {
  try {
    const stored: [string, number, ...string[]][] = JSON.parse(readFileSync(path, "utf8"));
    return stored.map(([chatId, writtenAt, ...files]) => [
      chatId,
      { files: new Set(files), writtenAt, isDue: true },
    ]);
  } catch {
    return [];
  }
}
