import { diffArrays } from "diff";
import type { editor } from "monaco-editor";
import { getHostErrorMessage } from "../../../core";
import { isBinaryOrMediaFile } from "../../../files";
import { i18n } from "../../../i18n";

const LINE_END = /\r\n|\r|\n/;
const MARK = "\uFEFF";
const withoutMark = (text: string): string => (text.startsWith(MARK) ? text.slice(1) : text);
/** the editor's option for text with "\n" as line end */
const LF = 1;

/** The form in which texts are compared: with the same line ends, and without a byte order mark. */
export const normalized = (text: string): string => withoutMark(text).replace(/\r\n?/g, "\n");

export const shownText = (model: editor.ITextModel): string => model.getValue(LF);

/** Compares the length first, since reading a large text out of the editor takes long. */
export const holdsText = (model: editor.ITextModel, text: string): boolean =>
  model.getValueLength(LF) === text.length && shownText(model) === text;

const LARGE_CHARACTERS = 1_000_000;
export const isLargeText = (model: editor.ITextModel): boolean => model.getValueLength() > LARGE_CHARACTERS;

/**
 * The editor sends each text to a worker that looks for words and links. Sending a large text would block the
 * window at the first letter, and the editor itself only skips texts from 50 MB on.
 */
export function spareLargeText(model: editor.ITextModel): void {
  if (isLargeText(model)) Object.assign(model, { isTooLargeForSyncing: () => true });
}

/** The text as it's written to the file, with the byte order mark that it had. */
export const textOf = (model: editor.ITextModel): string => model.getValue(undefined, true);

/**
 * Whether the file has bytes that aren't UTF-8, which saving would destroy: they were read as replacement
 * characters, so the text has another size than the file. If the file's type isn't text, one such character is
 * proof enough.
 */
export const hasLostBytes = (path: string, text: string, fileSize: number | null): boolean =>
  text.includes("\uFFFD") &&
  (isBinaryOrMediaFile(path) || (fileSize !== null && new Blob([text]).size !== fileSize));

/**
 * The current text in pieces, and `base` behind it. Each piece is only read when it's needed, and later edits don't
 * change them.
 */
export function piecesOf(model: editor.ITextModel, base: string): Iterable<string> {
  const snapshot = model.createSnapshot(true);
  return (function* () {
    for (let piece = snapshot.read(); piece !== null; piece = snapshot.read()) yield piece;
    yield base;
  })();
}

/**
 * Gives the text the byte order mark and line ends of the file on disk, since the editor uses those from when
 * the file was opened. If the file mixes line ends, unchanged lines keep theirs.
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

/** The reason why a file couldn't be read or written, in the user's language. */
export function describeFileFailure(error: unknown): string {
  const text = getHostErrorMessage(error);
  const known = Object.entries(FILE_FAILURES).find(([code]) => text.startsWith(`${code}:`));
  return known ? i18n.t(`common:fileFailure.${known[1]}`) : text;
}
