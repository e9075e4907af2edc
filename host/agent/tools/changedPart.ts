const CONTEXT_LINES = 3;

/**
 * Returns all lines from the first to the last difference, with a few unchanged lines around them. `line` is the number
 * of the first returned line.
 */
export function changedPart(before: string, after: string): { line: number; before: string; after: string } {
  const [old, now] = [before, after].map((text) => text.split(/(?<=\n)/));
  const shortest = Math.min(old.length, now.length);
  let start = 0;
  while (start < shortest && old[start] === now[start]) start++;
  let end = 0;
  while (end < shortest - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  start = Math.max(0, start - CONTEXT_LINES);
  end = Math.max(0, end - CONTEXT_LINES);
  const cut = (lines: string[]) => lines.slice(start, lines.length - end).join("");
  return { line: start + 1, before: cut(old), after: cut(now) };
}
