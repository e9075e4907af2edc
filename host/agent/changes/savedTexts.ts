import { stat } from "node:fs/promises";
import { setTimeout as pause } from "node:timers/promises";
import { followOwnWrites } from "../../disk/ownWrites";
import { writeText } from "../../disk/writeFile";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { readContent } from "../../fileChanges/readContent";
import type { Threads } from "../../threads/threads";
import { agentTasks } from "../threadTasks";

/** What somebody has saved in a file while a command ran, which then wrote over it. */
export interface LostSave {
  filePath: string;
  content: Buffer;
  savedAt: number;
}

/** Longer texts are data, which nobody writes by hand. */
const LONGEST = 1_000_000;
/** A background command can run for days, so only so many texts are kept of each file. */
const MOST_TEXTS = 10;
/** A script that writes a file mostly ends at once after that. */
export const JUST_NOW_MS = 1500;

async function read(path: string): Promise<string | undefined> {
  const content = await readContent(path);
  return content?.isExact && content.text.length <= LONGEST ? content.text : undefined;
}

/**
 * A slow script reads a text when it starts and writes it when it ends, without what the user has saved in Vantre in between.
 * Call this before a command starts, and `putBack` when it has ended and writes nothing more.
 */
export function followSavedTexts(fileChanges: Pick<FileChanges, "writeForUser">, threads: Threads) {
  /** What the user's files have held since the command began. A list begins anew where a file was changed outside Vantre. */
  const files = new Map<string, string[][]>();
  const endFollowing = followOwnWrites(async (path) => {
    const texts = files.get(path)?.at(-1);
    const text = texts && (await read(path));
    if (!texts || text === undefined) return;
    texts.push(text);
    // The first one is what a script has read that began before all saves.
    if (texts.length > MOST_TEXTS) texts.splice(1, 1);
  });

  let hasEnded = false;
  const isPutBack = new AbortController();

  return {
    /** Call this before the user saves the file. */
    async willBeSaved(path: string): Promise<void> {
      if (hasEnded) return;
      const text = await read(path);
      const lists = files.get(path) ?? [];
      if (text === undefined || text === lists.at(-1)?.at(-1)) return;
      files.set(path, [...lists, [text]].slice(-MOST_TEXTS));
    },
    /**
     * Call this before a window reads the file. If the command has just written over what the user saved, this waits a little
     * until that is put back. Otherwise their sentences would vanish for a moment while they go on writing.
     */
    async willBeShown(path: string): Promise<void> {
      const saved = files.get(path)?.at(-1)?.at(-1);
      if (saved !== undefined && saved !== (await read(path)))
        await pause(JUST_NOW_MS, undefined, { ref: false, signal: isPutBack.signal }).catch(() => {});
    },
    /**
     * Puts what the command has written over into the files again. Returns the texts of which a part can't be put back, since
     * the command has changed the same lines. While a command runs in the background, the user may also have taken back what
     * they had saved, for example with Git. So only what was written at its end is then the command's.
     */
    async putBack(wasInBackground: boolean): Promise<LostSave[]> {
      const since = wasInBackground ? Date.now() - JUST_NOW_MS : 0;
      hasEnded = true;
      endFollowing();
      const lost: LostSave[] = [];
      for (const [filePath, lists] of files) {
        const saved = lists.at(-1)?.at(-1) ?? "";
        const lose = () => lost.push({ filePath, content: Buffer.from(saved), savedAt: Date.now() });
        const present = await read(filePath);
        if (present === undefined || (lists.length === 1 && present === saved)) continue;
        const write = async () => {
          const current = await read(filePath);
          if (current === undefined || (await stat(filePath)).mtimeMs < since) return;
          const { text, isWhole } = await threads.run(agentTasks.withSavedTexts, current, lists);
          if (text !== current) await writeText(filePath, text);
          if (!isWhole) lose();
        };
        await fileChanges.writeForUser(filePath, write).catch(lose);
      }
      isPutBack.abort();
      return lost;
    },
  };
}
