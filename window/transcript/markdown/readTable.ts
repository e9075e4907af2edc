/** Number of rows that are parsed again when one of them changes. */
const ROWS_AT_ONCE = 20;
const DELIMITERS = /^\|(?:[ \t]*:?-+:?[ \t]*\|)+$/;

const columnsOf = (row: string): number => row.split(/(?<!\\)\|/).length;

/** Splits a text that is one table into tables of a few rows, each with the same head. */
export function readTable(text: string): string[] | undefined {
  if (!text.startsWith("|")) return undefined;
  const [head, delimiters = "", ...rows] = text.trimEnd().split(/[ \t]*\n/);
  const isTable = DELIMITERS.test(delimiters) && columnsOf(head) === columnsOf(delimiters);
  if (!isTable || !rows.every((row) => row.startsWith("|"))) return undefined;
  const parts = Math.max(1, Math.ceil(rows.length / ROWS_AT_ONCE));
  return Array.from({ length: parts }, (_, part) =>
    [head, delimiters, ...rows.slice(part * ROWS_AT_ONCE, (part + 1) * ROWS_AT_ONCE)].join("\n"),
  );
}
