import { lstat, readFile } from "node:fs/promises";
import { inPortions } from "../../async/inPortions";
import { findOpenElsewhere, OFFICE_DOCUMENT } from "../../disk/documents";
import { type ChangedFile, dateOf, type State, toState, type WatchedFiles } from "./changedFiles";
import type { LostSave } from "./savedTexts";

/** So often, it's looked whether a document was saved. */
const LOOK_MS = 1000;

/**
 * The user can save a document in an office program while a command runs that then writes over it. What the command itself
 * makes is followed once they have opened it. Call the returned function when the command has ended. That returns what was
 * written over, and the documents that still are as they were last saved.
 */
export function followSavedDocuments({ contents, listFiles }: WatchedFiles) {
  const saves: LostSave[] = [];
  const states = new Map<string, State>();
  for (const [path, { state }] of contents) if (OFFICE_DOCUMENT.test(path)) states.set(path, state);
  async function look(): Promise<void> {
    await inPortions([...states], async ([filePath, known]) => {
      const stats = await lstat(filePath).catch(() => null);
      const state = stats ? toState(stats) : known;
      const content = state !== known && (await readFile(filePath).catch(() => null));
      if (!content) return;
      states.set(filePath, state);
      saves.push({ filePath, content, savedAt: dateOf(state) });
    });
    const others = (await listFiles()).filter((path) => OFFICE_DOCUMENT.test(path) && !states.has(path));
    for (const path of await findOpenElsewhere(others)) {
      const stats = await lstat(path).catch(() => null);
      if (stats) states.set(path, toState(stats));
    }
  }
  const looking = setInterval(() => look().catch(() => {}), LOOK_MS).unref();

  return (changed: readonly ChangedFile[]) => {
    clearInterval(looking);
    const now = new Map(changed.map(({ filePath, is }) => [filePath, is && dateOf(is)]));
    const isLeft = ({ filePath, savedAt }: LostSave) => now.get(filePath) === savedAt;
    return {
      lost: saves.filter((save) => now.has(save.filePath) && !isLeft(save)),
      left: new Set(saves.filter(isLeft).map(({ filePath }) => filePath)),
    };
  };
}
