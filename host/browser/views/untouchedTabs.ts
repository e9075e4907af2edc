import { readFileSync } from "node:fs";
import { createSaver } from "../../storage/createSaver";

/**
 * How many tabs the file keeps. Closed tabs stay in it. The host can't tell them from the tabs of a project that the
 * user has left, and those come back with the project.
 */
const MOST_KEPT = 1000;

export type UntouchedTabs = ReturnType<typeof openUntouchedTabs>;

/**
 * The tabs whose page an agent opened unasked, and which the user hasn't used yet. They are kept on disk. So when a
 * window is opened again and loads such a page, it still counts as the agent's.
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
