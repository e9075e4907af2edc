/*
 * Writes a list of written files as a section of text under a fixed header, and reads or removes
 * such sections again. Writing folds runs of numbered paths into ranges and then keeps the last
 * lines up to a limit. Reading unfolds the ranges and puts the entries of all sections through one
 * registry, which merges duplicates. The writer and the line patterns depend on each other, so
 * they have to change together.
 */
import { createRegistry, type RegistryEntry } from "./registryEntries";

/**
 * Writes the list of the files that a chat wrote into the text of a summary. It's read back from stored
 * summaries, so its format must never change.
 */

const HEADER = "## ARTIFACT REGISTRY";
const MOST_LINES = 200;
/**
 * Limits what one line can unfold to. A wider range is kept as a plain path.
 */
const LONGEST_RANGE = 100_000;

const ENTRY_LINE = /^- (created|modified): `([^`]+)`$/;
const ELIDED_LINE = /^\[\d+ earlier registry path\(s\) elided\]$/;
/**
 * The last number after a hyphen is taken: "img-2-07.png" splits into "img-2", "07" and ".png". A
 * digit further on, as in "track-01.mp3", prevents a match, so such paths aren't folded.
 */
const NUMBERED_PATH = /^(.*)-(\d+)(\D*)$/s;
const RANGE_PATH = /^(.*?)-\{(\d+)\.\.(\d+)\}(.*)$/s;

interface NumberedRun {
  prefix: string;
  suffix: string;
  width: number;
  first: number;
  last: number;
}

function readNumber(path: string): NumberedRun | undefined {
  const [, prefix, digits, suffix] = NUMBERED_PATH.exec(path) ?? [];
  if (digits === undefined) return undefined;
  return { prefix, suffix, width: digits.length, first: Number(digits), last: Number(digits) };
}

/** Combines chapter-07.md to chapter-12.md into chapter-{07..12}.md. */
function foldNumberedRuns(entries: readonly RegistryEntry[]): RegistryEntry[] {
  const folded: RegistryEntry[] = [];
  let run: NumberedRun | undefined;
  for (const entry of entries) {
    const next = readNumber(entry.path);
    const before = folded.at(-1);
    // Only neighbours in the list are joined. Equal width keeps the padding reversible: 09 and 10
    // join, but 9 and 10 don't.
    const continues =
      run &&
      next &&
      before?.state === entry.state &&
      run.prefix === next.prefix &&
      run.suffix === next.suffix &&
      run.width === next.width &&
      run.last + 1 === next.first;
    if (run && next && continues) {
      run = { ...run, last: next.last };
      const [first, last] = [run.first, run.last].map((number) => String(number).padStart(next.width, "0"));
      folded[folded.length - 1] = { ...entry, path: `${run.prefix}-{${first}..${last}}${run.suffix}` };
    } else {
      // A path without a number sets run to undefined, so the next numbered path starts afresh.
      run = next;
      folded.push(entry);
    }
  }
  return folded;
}

export function renderArtifactRegistry(entries: readonly RegistryEntry[]): string {
  if (entries.length === 0) return "";
  const folded = foldNumberedRuns(entries);
  // The limit counts folded lines, so a range counts once. With 205 lines, the first 5 are dropped
  // and the note says 5.
  const elided = folded.length - MOST_LINES;
  return [
    HEADER,
    ...(elided > 0 ? [`[${elided} earlier registry path(s) elided]`] : []),
    ...folded.slice(-MOST_LINES).map(({ state, path }) => `- ${state}: \`${path}\``),
  ].join("\n");
}

/**
 * For "img-{08..10}.png" count is 2, which gives three paths: 08, 09 and 10. A descending range,
 * or one whose ends differ in length, stays as it is.
 */
function expandRegistryRange(path: string, state: RegistryEntry["state"]): RegistryEntry[] {
  const [, prefix, from = "", to = "", suffix] = RANGE_PATH.exec(path) ?? [];
  const count = Number(to) - Number(from);
  if (!from || from.length !== to.length || count < 0 || count > LONGEST_RANGE) return [{ path, state }];
  return Array.from({ length: count + 1 }, (_, index) => ({
    path: `${prefix}-${String(Number(from) + index).padStart(from.length, "0")}${suffix}`,
    state,
  }));
}

/** Reads the files of all lists in the text. */
export function parseArtifactRegistry(text: string | null | undefined): RegistryEntry[] {
  const registry = createRegistry();
  for (const section of (text ?? "").split(HEADER).slice(1)) {
    // A section ends at the next line that begins with "## ".
    const [lines] = section.split(/^## /m);
    for (const line of lines.split("\n")) {
      const [, state, path] = ENTRY_LINE.exec(line.trim()) ?? [];
      if (path) expandRegistryRange(path, state as RegistryEntry["state"]).forEach(registry.add);
    }
  }
  return registry.list();
}

export function stripArtifactRegistry(text: string): string {
  if (!text.includes(HEADER)) return text;
  let isInside = false;
  const kept = text.split("\n").filter((line) => {
    const trimmed = line.trim();
    if (trimmed.startsWith(HEADER)) {
      isInside = true;
      return false;
    }
    // Blank lines inside a section go too. The first line of any other kind ends the section and
    // is kept.
    if (isInside && (!trimmed || ENTRY_LINE.test(trimmed) || ELIDED_LINE.test(trimmed))) return false;
    isInside = false;
    return true;
  });
  return kept
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}
