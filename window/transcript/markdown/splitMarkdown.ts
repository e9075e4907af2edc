import { readOpenCode } from "./openCode";
import { readLines } from "./readLines";

/** Long enough that a text has few pieces, and short enough that one piece is drawn within a frame. */
const PIECE_LENGTH = 1500;
/** A line that, after a blank line, can't continue what stands above. */
const FRESH_START = /^(?![-*+] |\d{1,9}[.)] |[-*+]$)[^\s<]/;
/** The first line of a block of code, which needs no blank line above it. */
const FENCE = /^(?:`{3,}[^`]*|~{3,}.*)$/;
/** A longer list is cut, and continues in another list that looks the same. */
const LONGEST_LIST = 2000;
/** A list isn't cut before these lines: the number 1 would restart the count, and "- - -" draws a line. */
const COUNTS_ANEW = /^(?:1[.)]|(?:[-*] *){3,}$)/;
/** A text isn't cut before a last line of up to this length, which may still become a further list entry. */
const LONGEST_LIST_SIGN = 11;

/** Models sometimes repeat line breaks endlessly. Parsing thousands of them would block the window. */
const withoutGulfs = (text: string): string => text.replace(/\n\s{500,}\n/g, "\n\n");

interface Start {
  at: number;
  isNextEntry: boolean;
}

/** The positions at which a text can be cut without changing how its parts are read. */
function findStarts(text: string): Start[] {
  const starts: Start[] = [];
  let isAfterBlank = false;
  for (const { start: at, text: line, isBlank, isCode, isNextEntry } of readLines(text)) {
    const isWhole = line.length > LONGEST_LIST_SIGN || at + line.length < text.length;
    const isFresh = isNextEntry
      ? !COUNTS_ANEW.test(line)
      : FENCE.test(line) || (isAfterBlank && FRESH_START.test(line));
    if (isFresh && isWhole && !isCode) starts.push({ at, isNextEntry });
    isAfterBlank = isBlank;
  }
  return starts;
}

/**
 * Cuts a text into pieces that can be parsed alone. When the text grows, only the last piece is parsed again. To
 * keep that short, a growing text gets a `pieceLength` of 1, and is cut wherever possible.
 */
export class MarkdownSplitter {
  private settled = "";
  private pieces: string[] = [];

  constructor(private readonly pieceLength = PIECE_LENGTH) {}

  split(text: string): string[] {
    if (!text.startsWith(this.settled)) {
      this.settled = "";
      this.pieces = [];
    }
    const rest = text.slice(this.settled.length);
    const pieces = [...this.pieces];
    let from = 0;
    for (const { at, isNextEntry } of readOpenCode(rest) ? [] : findStarts(rest)) {
      if (at - from < (isNextEntry ? LONGEST_LIST : this.pieceLength)) continue;
      pieces.push(withoutGulfs(rest.slice(from, at)));
      from = at;
    }
    this.pieces = pieces;
    this.settled = text.slice(0, this.settled.length + from);
    const last = withoutGulfs(rest.slice(from));
    return last.trim() ? [...pieces, last] : pieces;
  }
}
