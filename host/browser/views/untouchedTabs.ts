import { readFileSync } from "node:fs";
import { createSaver } from "../../storage/createSaver";

/** Closed tabs stay in the file, since nothing tells them from those of a project that no window shows. */
const MOST_KEPT = 1000;

export type UntouchedTabs = ReturnType<typeof openUntouchedTabs>;

/**
 * The tabs whose page an agent opened unasked, and in which the user hasn't worked yet. They are on disk, since a
 * window that is opened again loads the pages of its tabs by itself.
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
