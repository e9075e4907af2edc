/** Long enough that a reply has few pieces, short enough that one is drawn within a frame. */
const PIECE_LENGTH = 1500;
const FENCE = /^\s*(?:[-*+]\s+|\d+[.)]\s+)*(`{3,}|~{3,})(.*)$/;
/** A line that can't belong to what stands before the blank line above it. */
const FRESH_START = /^(?![-*+] |\d{1,9}[.)] |[-*+]$)[^\s|<]/;
/** What these define counts in the whole text. */
const FOOTNOTE = /^ {0,3}\[\^[^\]\n]+\]:/m;
const LINK_DEFINITION = /^ {0,3}\[[^\]\n]+\]:[ \t]*\S.*$/gm;

/** Models get stuck in line breaks. Parsing thousands of blank lines would hold the window for seconds. */
const withoutGulfs = (text: string): string => text.replace(/\n\s{500,}\n/g, "\n\n");

interface Structure {
  /** where a piece may begin */
  starts: number[];
  /** behind the last blank line outside of code */
  lastBreak: number;
  /** where code begins that has no end yet */
  openFence?: number;
}

function readStructure(text: string): Structure {
  const starts: number[] = [];
  let lastBreak = 0;
  let fence = "";
  let fenceStart = 0;
  let isAfterBlank = false;
  let start = 0;
  while (start < text.length) {
    const end = text.indexOf("\n", start);
    const line = text.slice(start, end < 0 ? undefined : end);
    const isBlank = line.trim() === "";
    const marks = isBlank ? null : FENCE.exec(line);
    if (!fence && !isBlank && isAfterBlank) {
      lastBreak = start;
      if (FRESH_START.test(line)) starts.push(start);
    }
    if (marks && !fence) {
      fence = marks[1];
      fenceStart = start;
    } else if (marks?.[1].startsWith(fence) && !marks[2].trim()) fence = "";
    isAfterBlank = isBlank;
    if (end < 0) break;
    start = end + 1;
  }
  return { starts, lastBreak, ...(fence && { openFence: fenceStart }) };
}

function cutPieces(text: string, starts: readonly number[], pieceLength: number): string[] {
  const pieces: string[] = [];
  let from = 0;
  for (const start of starts) {
    if (start - from < pieceLength) continue;
    pieces.push(text.slice(from, start));
    from = start;
  }
  pieces.push(text.slice(from));
  const definitions = text.match(LINK_DEFINITION)?.join("\n");
  return definitions && pieces.length > 1 ? pieces.map((piece) => `${piece}\n\n${definitions}`) : pieces;
}

/** Cuts a text into pieces that read the same alone, so that a long one isn't drawn anew as a whole. */
export function splitMarkdown(whole: string, pieceLength = PIECE_LENGTH): string[] {
  const text = withoutGulfs(whole);
  if (text.length < pieceLength || FOOTNOTE.test(text)) return [text];
  return cutPieces(text, readStructure(text).starts, pieceLength);
}

/** Cuts wherever it can: a block that is added to a piece would have all of that piece parsed again. */
export const splitGrownMarkdown = (text: string): string[] => splitMarkdown(text, 1);

interface GrowingMarkdown {
  pieces: string[];
  /** the paragraph or the code that is still being written */
  tail: string;
  isCode: boolean;
}

/** A text that grows: all but its tail stays as it is. */
export function splitGrowingMarkdown(whole: string): GrowingMarkdown {
  const text = withoutGulfs(whole);
  const { lastBreak, openFence } = readStructure(text);
  const cut = openFence ?? lastBreak;
  const settled = text.slice(0, cut);
  return {
    pieces: settled.trim() ? splitGrownMarkdown(settled) : [],
    tail: text.slice(cut),
    isCode: openFence !== undefined,
  };
}
