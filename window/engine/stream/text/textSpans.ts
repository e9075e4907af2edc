/*
 * Finds the files and the shell commands in a text that may still be growing, as spans sorted by
 * their start. Both searches run over the whole text independently, and commands that overlap a
 * file are dropped afterwards, so a script inside a proposed file doesn't become a command.
 */
import type { FileBlockData } from "../../../chat";
import { FILE_CLOSER, FILE_OPENER, readFileTag } from "./fileTags";

/** A stretch of a streamed text that isn't plain text. */
export type TextSpan = { start: number; end: number; content: string } & (
  | { type: "file"; isOpen: boolean; data: FileBlockData }
  | { type: "terminal" }
);
type FileSpan = Extract<TextSpan, { type: "file" }>;

/** In the order of the text. An open file block runs to its end. */
export function findTextSpans(text: string): TextSpan[] {
  const files = text.includes("<file") ? findFileSpans(text) : [];
  const commands = text.includes("```") ? findCommandSpans(text) : [];
  // Ends are exclusive: a command at 10 to 30 overlaps a file at 20 to 50, as 10 < 50 and 20 < 30,
  // but a command that starts at 50 is kept.
  const isInFile = (command: TextSpan) =>
    files.some((file) => command.start < file.end && file.start < command.end);
  return [...files, ...commands.filter((command) => !isInFile(command))].sort((a, b) => a.start - b.start);
}

/** Tags pair like brackets, and only the outermost pair makes a block. */
function findFileSpans(text: string): FileSpan[] {
  // The match objects themselves are the set's members, so the loop can still tell openers from
  // closers after sorting.
  const openers = new Set(text.matchAll(FILE_OPENER));
  const tags = [...openers, ...text.matchAll(FILE_CLOSER)].sort((a, b) => a.index - b.index);
  const spans: FileSpan[] = [];
  let outermost: RegExpExecArray | undefined;
  let depth = 0;
  // For opener, opener, closer, closer the depth goes 1, 2, 1, 0, and the last closer ends the
  // block that the first opener began.
  for (const tag of tags) {
    if (openers.has(tag)) {
      if (depth++ === 0) outermost = tag;
      continue;
    }
    if (!outermost || --depth > 0) continue;
    spans.push(closedFile(text, outermost, tag));
    outermost = undefined;
  }
  if (outermost) spans.push(openFile(text, outermost));
  return spans;
}

/**
 * The cast holds because the opener pattern requires a name attribute, without which readFileTag
 * returns undefined.
 */
const dataOf = (opener: RegExpExecArray): FileBlockData => readFileTag(opener[2]) as FileBlockData;

function closedFile(text: string, opener: RegExpExecArray, closer: RegExpExecArray): FileSpan {
  const content = text.slice(opener.index + opener[0].length, closer.index).trim();
  const end = closer.index + closer[0].length;
  const isFenced = opener[1] !== undefined;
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

/**
 * A command whose closing fence hasn't come yet isn't matched and gives no span.
 */
const findCommandSpans = (text: string): TextSpan[] =>
  [...text.matchAll(/```(?:terminal|bash|sh|zsh|shell)\n([\s\S]*?)```/g)].map((match) => ({
    type: "terminal",
    start: match.index,
    end: match.index + match[0].length,
    content: withPlatformLineEnds(match[1].trim()),
  }));

const withPlatformLineEnds = (text: string): string => {
  // Line breaks are first reduced to \n; otherwise an existing \r\n would become \r\r\n on
  // Windows.
  const plain = text.replace(/\r\n?/g, "\n");
  return window.hostAPI?.platform === "win32" ? plain.replaceAll("\n", "\r\n") : plain;
};
