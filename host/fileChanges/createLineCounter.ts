/*
 * Has changed lines counted through `threads` and remembers the results by the hashes of both
 * texts.
 */
import type { Threads } from "../threads/threads";
import type { ChangedLines } from "./countChangedLines";
import type { ReviewText } from "./readContent";
import { fileChangeTasks } from "./threadTasks";

const MAX_REMEMBERED = 2000;

export function createLineCounter(
  threads: Threads,
): (before: ReviewText | null, after: ReviewText | null) => Promise<ChangedLines> {
  const known = new Map<string, ChangedLines>();
  return async (before, after) => {
    const key = `${before?.hash} ${after?.hash}`;
    const count =
      known.get(key) ??
      (await threads.run(fileChangeTasks.countChangedLines, before?.text ?? "", after?.text ?? ""));
    // When full, the map is emptied as a whole, so it never holds more than 2000 counts.
    if (known.size >= MAX_REMEMBERED) known.clear();
    known.set(key, count);
    return count;
  };
}
