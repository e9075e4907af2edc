import { lstat, readFile } from "node:fs/promises";
import { inPortions } from "../../async/inPortions";
import { OFFICE_DOCUMENT } from "../../disk/documents";
import type { ChangedFile } from "./changedFiles";
import type { LostSave } from "./savedTexts";
import { dateOf, type State, toState } from "./scanFiles";

/** So often, it's looked whether a document was saved. */
const LOOK_MS = 1000;

/**
 * The user can save a document in an office program while a command runs that then writes over it. `contents` has the files
 * as they were before the command. Call the returned function when it has ended. That returns what was written over.
 */
export function followSavedDocuments(contents: ReadonlyMap<string, { state: State }>) {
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
  }
  const looking = setInterval(() => look().catch(() => {}), LOOK_MS).unref();

  return (changed: readonly ChangedFile[]): LostSave[] => {
    clearInterval(looking);
    const now = new Map(changed.map(({ filePath, is }) => [filePath, is && dateOf(is)]));
    return saves.filter(({ filePath, savedAt }) => now.has(filePath) && now.get(filePath) !== savedAt);
  };
}
