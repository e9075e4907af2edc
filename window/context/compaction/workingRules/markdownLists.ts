/** Reads and removes sections of a summary's text, and reads the list items in them. */

export interface SectionReading {
  /** the lines of each section, without its heading */
  bodies: string[][];
  /** the text without these sections */
  rest: string;
}

type LineRule = (line: string, before: string | undefined) => boolean;

const startsSection = (line: string): boolean => /^##[^#]/.test(line);
const isBlank = (line: string): boolean => line.trim() === "";
const ITEM_MARKER = /^\s*(?:[-*•]|\d+[.)])\s+/;
const isListItem = (line: string): boolean => ITEM_MARKER.test(line);

export const untilNextSection: LineRule = (line) => !startsSection(line);

export const constraintItems: LineRule = (line, before) =>
  !startsSection(line) && (isBlank(line) || isListItem(line) || (before !== undefined && !isBlank(before)));

/** Reads all sections with this title. A section continues while `belongs` accepts its lines. */
export function readSections(text: string, title: string, belongs: LineRule): SectionReading {
  const header = new RegExp(`^##\\s*${title}$`, "i");
  const bodies: string[][] = [];
  const rest: string[] = [];
  let body: string[] | undefined;
  for (const line of text.split("\n")) {
    if (header.test(line.trim())) {
      body = [];
      bodies.push(body);
    } else if (body && belongs(line, body.at(-1))) body.push(line);
    else {
      body = undefined;
      rest.push(line);
    }
  }
  return {
    bodies,
    rest: rest
      .join("\n")
      .replace(/\n{3,}/g, "\n\n")
      .trim(),
  };
}

/** Reads a list's items, each joined into one line. Lines that `startsItem` accepts begin an item too. */
export function listItems(
  lines: readonly string[],
  startsItem: (line: string) => boolean = () => false,
): string[] {
  const items: string[][] = [];
  let isOpen = false;
  for (const line of lines) {
    if (isListItem(line) || startsItem(line)) {
      items.push([line.replace(ITEM_MARKER, "")]);
      isOpen = true;
    } else if (isOpen && /^\s+\S/.test(line)) items.at(-1)?.push(line);
    else isOpen = false;
  }
  return items.map((parts) => parts.join(" ").replace(/\s+/g, " ").trim());
}
