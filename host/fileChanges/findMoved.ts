import { lstatSync } from "node:fs";
import { sep } from "node:path";
import { type Content, readContent } from "./readContent";
import { type Rename, renameOfFolder } from "./renames";

/** A file that is gone since a command. */
export interface GoneFile {
  path: string;
  /** the hash of its last content */
  hash: string;
  /** its last text; empty for a file that isn't a text */
  text: string;
}

/** A file that was renamed and changed by the same command must still have this share of its words. */
const SAME_WORDS = 0.5;
/** The time of a change can be noted this much too early. */
const CLOCK_TICK_MS = 20;
/** For each missing file, only this many are read. A command that installs packages makes thousands of files. */
const MOST_READ = 30;

/** Finds out which of the files in `gone` were renamed after the time `since`, and are at one of `places` now. */
export async function findMoved(
  gone: readonly GoneFile[],
  places: readonly string[],
  since: number,
): Promise<Rename[]> {
  const contents = new Map<string, Content | null>();
  const free = new Set(places);
  const renames: Rename[] = [];
  for (const { path: from, hash, text } of gone) {
    let best = { to: "", share: 0 };
    // If the whole folder was renamed, only the folder has the time of that.
    const made = [...free].filter((to) => timeOf(renameOfFolder({ from, to }).to) >= since - CLOCK_TICK_MS);
    // Most renamed files keep their name or their folder's name, so the first one is mostly found at once.
    const likely = made
      .map((to) => ({ to, sameNames: countSameNames(to, from) }))
      .sort((a, b) => b.sameNames - a.sameNames);
    for (const { to } of likely.slice(0, MOST_READ)) {
      const content = contents.get(to) ?? (await readContent(to));
      contents.set(to, content);
      const share = content?.hash === hash ? 1 : shareOfWords(text, content?.text ?? "");
      if (share > best.share) best = { to, share };
      if (share === 1) break;
    }
    if (best.share < SAME_WORDS) continue;
    free.delete(best.to);
    renames.push({ from, to: best.to });
  }
  return renames;
}

/** Blocks, which is many times as fast as a promise. The thread does nothing else meanwhile. */
const timeOf = (path: string): number => lstatSync(path, { throwIfNoEntry: false })?.ctimeMs ?? 0;

/** Counts the names that both paths have at their end. */
function countSameNames(path: string, other: string): number {
  const names = other.split(sep).reverse();
  return path
    .split(sep)
    .reverse()
    .findIndex((name, place) => name !== names[place]);
}

/** Returns how much of the longer text consists of words that are in both. */
function shareOfWords(before: string, after: string): number {
  const [old, present] = [before, after].map((text) => text.split(/\s+/).filter(Boolean));
  const left = new Map<string, number>();
  for (const word of old) left.set(word, (left.get(word) ?? 0) + 1);
  const kept = present.filter((word) => {
    const count = left.get(word) ?? 0;
    left.set(word, count - 1);
    return count > 0;
  });
  return kept.length / Math.max(old.length, present.length, 1);
}
