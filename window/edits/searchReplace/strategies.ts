import DiffMatchPatch from "diff-match-patch";
import { mostSimilarLines, similarityOf } from "./mostSimilarLines";

/** All texts have LF line endings. */
export interface StrategyTexts {
  searchText: string;
  replaceText: string;
  originalText: string;
}

/** Returns the file's new text, or undefined if the strategy can't place the pair. */
export type Strategy = (texts: StrategyTexts) => string | undefined;

export const searchAndReplace: Strategy = ({ searchText, replaceText, originalText }) =>
  originalText.includes(searchText) ? originalText.replaceAll(searchText, () => replaceText) : undefined;

const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? [];

interface MatchSettings {
  Match_Threshold: number;
  Match_Distance: number;
  Match_MaxBits: number;
  Patch_Margin: number;
}

/** The start of a patch in the old text and in the new one. */
interface PlacedPatch {
  start1: number;
  start2: number;
}

/**
 * Applies the changes between `searchText` and `replaceText` to `originalText`. Undefined unless every patch finds its
 * place.
 */
function patchLike(
  { searchText, replaceText, originalText }: StrategyTexts,
  settings: MatchSettings,
  place?: (dmp: DiffMatchPatch, patches: PlacedPatch[]) => void,
): string | undefined {
  const dmp = Object.assign(new DiffMatchPatch(), { Diff_Timeout: 5 }, settings);
  const changes = dmp.diff_main(searchText, replaceText, true);
  dmp.diff_cleanupSemantic(changes);
  dmp.diff_cleanupEfficiency(changes);
  const patches = dmp.patch_make(searchText, changes);
  if (!patches.length) return undefined;
  place?.(dmp, patches as unknown as PlacedPatch[]);
  const [patched, applied] = dmp.patch_apply(patches, originalText);
  return applied.every(Boolean) ? patched : undefined;
}

/** Below this similarity, the search text isn't in the file. Unrelated code reaches up to 0.77. */
const LEAST_SIMILARITY = 0.78;
/** How similar a new line must be to a line of the replacement. Mistakes in the search text leave small differences. */
const LEAST_LINE_SIMILARITY = 0.95;

/**
 * Tolerates small mistakes in the search text. The algorithm finds a place for any text, so it only gets the most
 * similar lines. Its result may only contain lines of the file and of the replacement.
 */
export const dmpApply: Strategy = ({ searchText, replaceText, originalText }) => {
  const lines = linesOf(originalText);
  const sought = linesOf(searchText);
  const { start, similarity } = mostSimilarLines(lines, sought);
  if (similarity < LEAST_SIMILARITY) return undefined;

  const found = lines.slice(start, start + sought.length).join("");
  const target = searchText.endsWith("\n") ? found : found.replace(/\n$/, "");
  const settings = { Match_Threshold: 0.75, Match_Distance: 500, Match_MaxBits: 128, Patch_Margin: 32 };
  const patched = patchLike({ searchText, replaceText, originalText: target }, settings, (dmp, patches) => {
    const toTarget = dmp.diff_main(searchText, target, true);
    for (const patch of patches) {
      patch.start1 = dmp.diff_xIndex(toTarget, patch.start1);
      patch.start2 = dmp.diff_xIndex(toTarget, patch.start2);
    }
  });
  if (patched === undefined) return undefined;

  const known = new Set(target.split("\n"));
  const asked = replaceText.split("\n");
  const isSound = (line: string) =>
    known.has(line) || asked.some((wanted) => similarityOf(wanted, line) >= LEAST_LINE_SIMILARITY);
  if (!patched.split("\n").every(isSound)) return undefined;
  const before = lines.slice(0, start).join("");
  return before + patched + originalText.slice(before.length + target.length);
};

/** The diff library pads texts with the character codes below this one. */
const FIRST_LINE_CODE = 256;
const MOST_LINES = 0x10000 - FIRST_LINE_CODE;

/** Tolerates missing or different lines: it compares whole lines, each encoded as one character. */
export const dmpLinesApply: Strategy = ({ searchText, replaceText, originalText }) => {
  if (mostSimilarLines(linesOf(originalText), linesOf(searchText)).similarity < LEAST_SIMILARITY)
    return undefined;
  const codes = new Map<string, number>();
  const encode = (text: string) => {
    const lines = linesOf(text.endsWith("\n") ? text : `${text}\n`);
    for (const line of lines) if (!codes.has(line)) codes.set(line, FIRST_LINE_CODE + codes.size);
    return lines.map((line) => String.fromCharCode(codes.get(line) as number)).join("");
  };
  const encoded = {
    searchText: encode(searchText),
    replaceText: encode(replaceText),
    originalText: encode(originalText),
  };
  if (codes.size > MOST_LINES) return undefined;
  const settings = { Match_Threshold: 0.1, Match_Distance: 100_000, Match_MaxBits: 32, Patch_Margin: 1 };
  const lines = [...codes.keys()];
  return patchLike(encoded, settings)
    ?.split("")
    .map((code) => lines[code.charCodeAt(0) - FIRST_LINE_CODE] ?? "")
    .join("");
};
