import type { Threads } from "../threads/threads";
import { type ChangedLines, countChangedLines } from "./countChangedLines";
import type { Content } from "./readContent";

/** Texts up to this size are compared faster than a thread answers. */
const SMALL_TEXT = 20_000;
const MAX_REMEMBERED = 2000;

/** Counts the changed lines between two contents of a file, each pair once. */
export function createLineCounter(
  threads: Threads,
): (before: Content | null, after: Content | null) => Promise<ChangedLines> {
  const known = new Map<string, ChangedLines>();
  return async (before, after) => {
    const key = `${before?.hash} ${after?.hash}`;
    const texts = [before?.text ?? "", after?.text ?? ""] as const;
    const isSmall = texts[0].length + texts[1].length < SMALL_TEXT;
    const count =
      known.get(key) ??
      (isSmall ? countChangedLines(...texts) : await threads.run("countChangedLines", ...texts));
    if (known.size >= MAX_REMEMBERED) known.clear();
    known.set(key, count);
    return count;
  };
}
