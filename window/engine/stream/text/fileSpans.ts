/*
 * Finds the files in a text that may still be growing. Opening and closing tags are merged into
 * one list in text order, and a depth counter picks the outermost pairs, which become closed
 * spans. An opener still unmatched at the end gives an open span, which can only be the last one.
 */
import type { FileBlockData } from "../../../chat";
import { FILE_CLOSER, FILE_OPENER, readFileTag } from "./fileTags";

/** A file that a streamed text proposes, with its position. An unfinished file extends to the end of the text. */
export interface FileSpan {
  type: "file";
  start: number;
  end: number;
  content: string;
  isOpen: boolean;
  data: FileBlockData;
}

/** Tags are paired like brackets, and only the outermost pair makes a block. */
export function findFileSpans(text: string): FileSpan[] {
  const openers = new Set(text.matchAll(FILE_OPENER));
  const tags = [...openers, ...text.matchAll(FILE_CLOSER)].sort((a, b) => a.index - b.index);
  const spans: FileSpan[] = [];
  let outermost: RegExpExecArray | undefined;
  let depth = 0;
  for (const tag of tags) {
    if (openers.has(tag)) {
      if (depth++ === 0) outermost = tag;
      continue;
    }
    // A stray closer is skipped before the depth is lowered, so the depth can't fall below 0 and
    // spoil the next pair.
    if (!outermost || --depth > 0) continue;
    spans.push(closedFile(text, outermost, tag));
    outermost = undefined;
  }
  if (outermost) spans.push(openFile(text, outermost));
  return spans;
}

const dataOf = (opener: RegExpExecArray): FileBlockData => readFileTag(opener[2]) as FileBlockData;

function closedFile(text: string, opener: RegExpExecArray, closer: RegExpExecArray): FileSpan {
  const content = text.slice(opener.index + opener[0].length, closer.index).trim();
  const end = closer.index + closer[0].length;
  const isFenced = opener[1] !== undefined;
  // The opener's match includes a fence before the tag, so the fence after the closing tag must go
  // too, or it would be left over as text.
  const closingFence = isFenced ? /^\s*```/.exec(text.slice(end)) : null;
  return {
    type: "file",
    isOpen: false,
    start: opener.index,
    end: end + (closingFence?.[0].length ?? 0),
    content,
    data: dataOf(opener),
  };
}

const openFile = (text: string, opener: RegExpExecArray): FileSpan => ({
  type: "file",
  isOpen: true,
  start: opener.index,
  end: text.length,
  content: text.slice(opener.index + opener[0].length),
  data: dataOf(opener),
});
