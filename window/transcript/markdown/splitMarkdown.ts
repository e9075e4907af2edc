import { readOpenCode } from "./openCode";
import { readLines } from "./readLines";

/** Long enough that a text has few pieces, short enough that one is drawn within a frame. */
const PIECE_LENGTH = 1500;
/** A line that begins something new after a blank line: it can't belong to what stands before that. */
const FRESH_START = /^(?![-*+] |\d{1,9}[.)] |[-*+]$)[^\s<]/;
/** The first line of a block of code, which needs no blank line before it. */
const FENCE = /^(?:`{3,}[^`]*|~{3,}.*)$/;
/** A list longer than this is cut, and goes on in another one that looks the same. */
const LONGEST_LIST = 2000;
/** A list isn't cut before such a line: an entry with the number 1 would count anew, and "- - -" draws a line. */
const COUNTS_ANEW = /^(?:1[.)]|(?:[-*] *){3,}$)/;
/** A last line up to this length isn't judged yet, since it may still become the next entry of a list. */
const LONGEST_LIST_SIGN = 11;

/** Models get stuck in line breaks, and parsing thousands of them would hold the window for seconds. */
const withoutGulfs = (text: string): string => text.replace(/\n\s{500,}\n/g, "\n\n");

interface Start {
  at: number;
  isNextEntry: boolean;
}

/** Where pieces may begin that read the same alone. */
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
 * Cuts a text into pieces that read the same alone. Of a text that grows only the last piece is read again, so
 * it is cut wherever it can be.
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
