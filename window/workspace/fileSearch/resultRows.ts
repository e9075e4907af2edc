import type { SearchOccurrence, SearchResultGroup } from "./groupHits";

export type ResultRow =
  | { kind: "file"; key: string; group: SearchResultGroup }
  | { kind: "line"; key: string; filePath: string; occurrence: SearchOccurrence }
  /** shows or hides the further lines of a file */
  | { kind: "more"; key: string; filePath: string; count: number };

const FIRST_LINES = 2;

/** The rows of the results: each file with its first lines, or with all lines if it's unfolded. */
export function listResultRows(
  groups: readonly SearchResultGroup[],
  unfolded: ReadonlySet<string>,
): ResultRow[] {
  return groups.flatMap((group) => {
    const { filePath, lines } = group;
    const lineRows = lines.map((occurrence): ResultRow => {
      const key = `${occurrence.line}:${occurrence.startPos} ${filePath}`;
      return { kind: "line", key, filePath, occurrence };
    });
    const count = lines.length - FIRST_LINES;
    const rows: ResultRow[] = [{ kind: "file", key: filePath, group }, ...lineRows.slice(0, FIRST_LINES)];
    if (count > 0) rows.push({ kind: "more", key: `more ${filePath}`, filePath, count });
    return unfolded.has(filePath) ? [...rows, ...lineRows.slice(FIRST_LINES)] : rows;
  });
}
