import { diffArrays } from "diff";
import type { editor } from "monaco-editor";
import { getHostErrorMessage } from "../../../core";
import { isBinaryOrMediaFile } from "../../../files";
import { i18n } from "../../../i18n";

const LINE_END = /\r\n|\r|\n/;
const MARK = "\uFEFF";
const withoutMark = (text: string): string => (text.startsWith(MARK) ? text.slice(1) : text);
/** asks the editor for a text whose lines end in "\n" */
const LF = 1;

/** The form in which texts are compared: an editor gives all lines the same end. */
export const normalized = (text: string): string => withoutMark(text).replace(/\r\n?/g, "\n");

/** An editor gives all lines the same end and keeps the byte order mark to itself. */
export const isSameText = (a: string, b: string): boolean => a === b || normalized(a) === normalized(b);

/** Whether the editor holds this normalized text. The lengths come first, since a large text takes long to read out. */
export const holdsText = (model: editor.ITextModel, text: string): boolean =>
  model.getValueLength(LF) === text.length && model.getValue(LF) === text;

const LARGE_CHARACTERS = 1_000_000;
export const isLargeText = (model: editor.ITextModel): boolean => model.getValueLength() > LARGE_CHARACTERS;

/**
 * The editor has a thread that looks for words, links and doubtful signs. Handing it a large text would hold the
 * window at the first letter; by itself, the editor refrains only from 50 MB on.
 */
export function spareLargeText(model: editor.ITextModel): void {
  if (isLargeText(model)) Object.assign(model, { isTooLargeForSyncing: () => true });
}

/** The text as it goes to the disk, with the byte order mark that it came with. */
export const textOf = (model: editor.ITextModel): string => model.getValue(undefined, true);

/**
 * Bytes that aren't UTF-8 come as replacement characters, which are longer. Written back, they would take the
 * place of the bytes. A file whose kind says that it's no text needs no further proof.
 */
export const hasLostBytes = (path: string, text: string, fileSize: number | null): boolean =>
  text.includes("\uFFFD") &&
  (isBinaryOrMediaFile(path) || (fileSize !== null && new Blob([text]).size !== fileSize));

/** The text in pieces, which cost nothing before they are read. What is typed meanwhile isn't in them. */
export function piecesOf(model: editor.ITextModel): Iterable<string> {
  const snapshot = model.createSnapshot(true);
  return (function* () {
    for (let piece = snapshot.read(); piece !== null; piece = snapshot.read()) yield piece;
  })();
}

/** Changes only the lines that differ, so that the caret stays in its place and the user can undo it. */
export function replaceText(model: editor.ITextModel, text: string): void {
  const before = model.getLinesContent();
  const after = withoutMark(text).split(LINE_END);
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter - 1 && before[head] === after[head]) head++;
  let tail = 0;
  while (tail < shorter - head - 1 && before[before.length - 1 - tail] === after[after.length - 1 - tail])
    tail++;
  const lastLine = before.length - tail;
  model.pushStackElement();
  model.pushEditOperations(
    [],
    [
      {
        range: {
          startLineNumber: head + 1,
          startColumn: 1,
          endLineNumber: lastLine,
          endColumn: model.getLineMaxColumn(lastLine),
        },
        text: after.slice(head, after.length - tail).join(model.getEOL()),
      },
    ],
    () => null,
  );
  model.pushStackElement();
}

/**
 * The text with the byte order mark and line ends that the file has by now: the editor keeps those that it had when it
 * was opened. A file that mixes its line ends keeps them on the lines that weren't touched.
 */
export function inFormOf(disk: string | null, edited: string): string {
  if (!disk) return edited;
  const text = (disk.startsWith(MARK) ? MARK : "") + withoutMark(edited);
  const [end, ...others] = new Set(disk.match(/\r\n|\r|\n/g));
  if (!end) return text;
  if (others.length === 0) return LINE_END.exec(text)?.[0] === end ? text : text.replace(/\r\n|\r|\n/g, end);
  const [before, after] = [disk, text].map((whole) => whole.split(/(?<=\n|\r(?!\n))/));
  const parts = diffArrays(before.map(normalized), after.map(normalized), { timeout: 40 });
  if (!parts) return text;
  return parts
    .flatMap(({ added, removed, count }) => {
      const old = added ? [] : before.splice(0, count);
      const own = removed ? [] : after.splice(0, count);
      return added || removed ? own : old;
    })
    .join("");
}

const FILE_FAILURES = {
  EACCES: "denied",
  EPERM: "denied",
  EROFS: "denied",
  ENOSPC: "full",
  ENOTDIR: "folderGone",
  ENOENT: "folderGone",
  EISDIR: "isFolder",
} as const;

/** Why a file couldn't be read or written, in words for the user. */
export function describeFileFailure(error: unknown): string {
  const text = getHostErrorMessage(error);
  const known = Object.entries(FILE_FAILURES).find(([code]) => text.startsWith(`${code}:`));
  return known ? i18n.t(`common:fileFailure.${known[1]}`) : text;
}
