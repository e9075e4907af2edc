import { diffArrays } from "diff";
import type { editor, Selection } from "monaco-editor";
import { linesOf } from "../../../../contract/diffTexts";
import {
  changesBetween,
  countSame,
  hasWord,
  sentencesOf,
  startsLine,
} from "../../../../contract/textChanges";
import { withOthersChanges } from "../../../../contract/withOthersChanges";
import { getHostErrorMessage } from "../../../core";
import { isBinaryOrMediaFile } from "../../../files";
import { i18n } from "../../../i18n";

/** A change of a text. Both are normalized. */
export interface TextChange {
  from: string;
  to: string;
}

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

/** How long the window may look for the changes between two texts. */
export const PATIENCE_MS = 20;
/** Merging a larger text would hold up the window. */
const MOST_MERGED_CHARACTERS = 500_000;

export const isTooLargeToMerge = (model: editor.ITextModel): boolean =>
  model.getValueLength(LF) > MOST_MERGED_CHARACTERS;

/** A change by others goes below so many of the user's last steps. */
const MOST_STEPS = 50;
/** How long that may take. The first time in a window, it takes several times as long as later. */
const STEPS_PATIENCE_MS = 50;
/**
 * Steps are undone however long it takes as long as they have read no more than this in all. On a busy machine, Ctrl+Z would
 * otherwise begin with the others' change.
 */
const QUICK_CHARACTERS = 200_000;

/** If the user keeps their text, they also keep it where others have changed something so close to it. */
const NEAR_LINES = 2;

/** Whose text stays in the lines that both the user and others have changed. */
export type Winner = "user" | "others";

const FORM = /[\s"'`;,]+/g;
/** Whether nothing but the text's form has changed, as by a program that formats each saved file. */
const isOnlyFormatted = ({ from, to }: TextChange): boolean =>
  from.replace(FORM, "") === to.replace(FORM, "");

/** Returns the text with the change, or null if both sides have changed the same sentences or lines and nobody wins. */
export function merge(text: string, change: TextChange, winner?: Winner): string | null {
  const { from, to } = change;
  if (text === from) return to;
  if (text === to || from === to) return text;
  if (text.length > MOST_MERGED_CHARACTERS) return winner ? { user: text, others: to }[winner] : null;
  const merged =
    winner === "user"
      ? withOthersChanges(to, from, text, true, { patienceMs: PATIENCE_MS, nearLines: NEAR_LINES })
      : withOthersChanges(text, from, to, winner === "others", { patienceMs: PATIENCE_MS });
  if (merged !== null) return merged;
  // Rather than lose lines, the chosen text counts as a whole.
  if (winner) return { user: text, others: to }[winner];
  // A line that the user goes on writing is formatted with the next save.
  return isOnlyFormatted(change) ? merge(text, change, "user") : null;
}

/** Returns the editor's text with what others have changed in the file. */
export const mergedText = (model: editor.ITextModel, change: TextChange, winner?: Winner): string | null =>
  merge(shownText(model), change, winner);

/**
 * Returns the part of the text that depends on who wins: `before` is what the user makes of it, `after` what others do. It
 * begins in `line`.
 */
export function disputedText(model: editor.ITextModel, change: TextChange) {
  const [own, others] = (["user", "others"] as const).map((winner) =>
    sentencesOf(mergedText(model, change, winner) ?? ""),
  );
  const { head, tail } = countSame(own, others);
  // Each sentence begins with the line break or space before it.
  const [before, after] = [own, others].map((text) =>
    text
      .slice(head, text.length - tail)
      .join("")
      .replace(/^\s/, ""),
  );
  return { line: own.slice(0, head + 1).filter(startsLine).length, before, after };
}

/** Returns the text of a file as it would be without the user's edits, which changed `edited.from` into `edited.to`. */
export const withoutEdits = (text: string, edited: TextChange): string =>
  merge(text, { from: edited.to, to: edited.from }, "others") ?? text;

/**
 * Replaces only the lines that differ, so that the caret keeps its place. The user can undo that as a step of its own,
 * which takes them to those lines.
 */
export function replaceText(model: editor.ITextModel, text: string): void {
  const [before, after] = [shownText(model), normalized(text)].map(linesOf);
  const changes = changesBetween(before, after, PATIENCE_MS);
  const edits = changes.map(({ from, to, lines }) => ({
    range: { startLineNumber: from + 1, startColumn: 1, endLineNumber: to + 1, endColumn: 1 },
    text: lines.join(""),
  }));
  const line = changes[0].from + 1;
  const caret = {
    selectionStartLineNumber: line,
    selectionStartColumn: 1,
    positionLineNumber: line,
    positionColumn: 1,
  };
  const place = [caret as Selection];
  model.pushStackElement();
  model.pushEditOperations(place, edits, () => place);
  model.pushStackElement();
}

/** For each text, its versions that end with a change by others. */
const othersVersions = new WeakMap<editor.ITextModel, Set<number>>();

/**
 * Shows a change of the file by others. An undo takes back the user's own steps first, unless the change touches what they
 * have written. `merged` is the text with the change.
 */
export function takeOthersChange(model: editor.ITextModel, merged: string): void {
  const versions = othersVersions.get(model) ?? new Set();
  othersVersions.set(model, versions);
  const texts = isTooLargeToMerge(model) ? [merged] : undoOwnSteps(model, merged, versions);
  for (const [index, text] of texts.entries()) {
    if (!holdsText(model, text)) replaceText(model, text);
    if (index === 0) versions.add(model.getAlternativeVersionId());
  }
}

/**
 * Undoes the user's last steps as far as the change can go below them. Returns the text after each of these steps, with the
 * change.
 */
function undoOwnSteps(model: editor.ITextModel, merged: string, versions: ReadonlySet<number>): string[] {
  // Another window may have saved some of the user's own steps, so they don't count as a change by others.
  const change = { from: shownText(model), to: merged };
  const left = new Set(sentencesOf(merged));
  const removed = sentencesOf(change.from).filter((piece) => hasWord(piece) && !left.has(piece));
  /** Whether the change removes something that isn't in the text `before` yet. */
  const isTouched = (before: string) => {
    const known = new Set(sentencesOf(before));
    return removed.some((piece) => !known.has(piece) && !before.includes(piece.trim()));
  };
  const isOthersStep = () => versions.has(model.getAlternativeVersionId());
  let texts = [merged];
  const end = performance.now() + STEPS_PATIENCE_MS;
  let undone = 0;
  /** how many of these steps the change goes below */
  let passed = 0;
  const mayGoOn = () =>
    undone < MOST_STEPS && (undone * merged.length < QUICK_CHARACTERS || performance.now() < end);
  while (mayGoOn() && model.canUndo() && !isOthersStep()) {
    void model.undo();
    undone++;
    const before = shownText(model);
    const text = merge(before, change);
    // The change has taken back or replaced what this step had written.
    if (text === texts[0] || isTouched(before)) {
      texts = [merged];
      passed = 0;
      break;
    }
    // A new line that is being typed in front of a changed one is a part of it until its end. These steps become one.
    if (text === null) continue;
    texts.unshift(text);
    passed = undone;
  }
  for (; undone > passed; undone--) void model.redo();
  return texts;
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
