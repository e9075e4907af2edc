import { readFileSync } from "node:fs";
import { createSaver } from "../../storage/createSaver";

/** The file keeps at most this many tabs. Closed tabs stay in it too, so it would otherwise grow without a limit. */
const MOST_KEPT = 1000;

export type UntouchedTabs = ReturnType<typeof openUntouchedTabs>;

/**
 * Remembers the browser tabs in which an agent has opened a web page that the user hasn't used yet. They are remembered
 * even while Vantre's window is closed.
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
