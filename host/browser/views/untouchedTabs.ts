import { readFileSync } from "node:fs";
import { createSaver } from "../../storage/createSaver";

/** How many tabs the file keeps. Closed tabs stay in it, since they look like those of a project that isn't open. */
const MOST_KEPT = 1000;

export type UntouchedTabs = ReturnType<typeof openUntouchedTabs>;

/**
 * The tabs whose page an agent opened unasked, and in which the user hasn't worked yet. They are kept on disk, so that
 * such a page doesn't count as the user's when their window is opened again and loads it.
 */
export function openUntouchedTabs(path: string) {
  const tabs = new Set(read(path));
  const save = createSaver(path, () => JSON.stringify([...tabs].slice(-MOST_KEPT)));
  return {
    has: (tab: string): boolean => tabs.has(tab),
    mark(tab: string, isUntouched: boolean): void {
      if (tabs.has(tab) === isUntouched) return;
      if (isUntouched) tabs.add(tab);
      else tabs.delete(tab);
      save().catch(console.error);
    },
  };
}

function read(path: string): string[] {
  try {
    return [JSON.parse(readFileSync(path, "utf8"))].flat().map(String);
  } catch {
    return [];
  }
}
