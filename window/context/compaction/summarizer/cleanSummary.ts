/** Removes parts of a model's summary that are empty or stored elsewhere. */

interface MarkdownSection {
  /**
   * the whole heading line, including its "## "
   */
  header: string;
  body: string;
}

function splitMarkdownSections(text: string): { preamble: string; sections: MarkdownSection[] } {
  // The lookahead splits before each heading without consuming it. Only level two counts: "###
  // Detail" stays in the body of its section.
  const [preamble, ...rest] = text.split(/^(?=## .)/m);
  // If the text begins with a section, `preamble` is that section.
  const parts = /^## ./.test(preamble) ? [preamble, ...rest] : rest;
  // There are more parts than rest only if the text begins with a section. That text is already
  // among the parts, so the preamble must be empty or it would appear twice.
  return {
    preamble: parts.length > rest.length ? "" : preamble.trim(),
    sections: parts.map((part) => {
      const [header, ...lines] = part.split("\n");
      return { header, body: lines.join("\n").trim() };
    }),
  };
}

const joinSections = (preamble: string, sections: readonly MarkdownSection[]): string =>
  [preamble, ...sections.map(({ header, body }) => `${header}\n${body}`)].filter(Boolean).join("\n\n");

const isNone = (text: string): boolean => text.toLowerCase() === "none";

/**
 * A body says nothing if it is "None" or if each filled line has the form "- Must: none". An empty
 * body counts too, since every() is true for an empty list. One line with real content keeps the
 * whole section.
 */
const saysNothing = ({ body }: MarkdownSection): boolean =>
  isNone(body) ||
  body
    .split("\n")
    .filter((line) => line.trim())
    .every((line) => /^\s*-\s*[^:]+:\s*none\s*$/i.test(line));

export function dropEmptySummarySections(text: string): string {
  const { preamble, sections } = splitMarkdownSections(text);
  if (sections.length === 0) return text;
  return joinSections(
    preamble,
    sections.filter((section) => !saysNothing(section)),
  );
}

const isTableRow = (line: string): boolean => /^\|.*\|$/.test(line.trim());
/**
 * Also matches separators without outer pipes, such as "--- | ---", which isTableRow misses.
 */
const isSeparatorRow = (line: string): boolean => /^\s*\|?(?:\s*:?-+:?\s*\|)+\s*(?::?-+:?\s*)?$/.test(line);
/**
 * Looks for a cell with a word such as "file" or "path", or a name with an extension in backticks.
 * A table headed "| Option | Cost |" has neither and is kept.
 */
const namesFiles = (row: string): boolean =>
  /\|[^|]*\b(?:file|path|topic|size|chars|bytes|kb|tokens)\b[^|]*\|/i.test(row) || /`[^`]+\.\w+`/.test(row);

/** Removes tables of changed files, since the file list above the summary already contains them. */
export function stripCodeChangesTables(text: string): string {
  const { preamble, sections } = splitMarkdownSections(text);
  const isFileTable = ({ header, body }: MarkdownSection): boolean =>
    /^##\s*CODE CHANGES\s*$/i.test(header) && body.split("\n").filter(isTableRow).some(namesFiles);
  // Returning early keeps the exact spacing of a text that needs no change, since joining the
  // sections would normalise it.
  if (!sections.some(isFileTable)) return text;
  const cleaned = sections.flatMap((section) => {
    if (!isFileTable(section)) return section;
    const body = withoutTables(section.body);
    // A section that held nothing but the table goes away together with its heading.
    return body && !isNone(body) ? { ...section, body } : [];
  });
  return joinSections(preamble, cleaned);
}

/**
 * Drops each table in the body, along with one blank line right after it. "Before.", a table, a
 * blank line and "After." become two adjacent lines.
 */
function withoutTables(body: string): string {
  let isAfterTable = false;
  const kept = body.split("\n").filter((line) => {
    const isTable = isTableRow(line) || isSeparatorRow(line);
    const isKept = !isTable && !(isAfterTable && !line.trim());
    isAfterTable = isTable;
    return isKept;
  });
  return kept.join("\n").trim();
}
