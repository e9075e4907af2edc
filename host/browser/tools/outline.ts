import { setTimeout as sleep } from "node:timers/promises";
import { diffArrays } from "diff";
import type { WebPage } from "../pages/webPage";
import { readTree } from "./readTree";

const MOST_NEW = 30;
const MOST_GONE = 5;
/** Reading a longer page takes seconds. */
const LONG_PAGE = 3000;
const LONGEST_COMPARISON_MS = 50;
/** What an act changes may have to come from a server first. */
const REACTIONS = 4;
const REACTION_MS = 250;

/** Each page's outline as the model knows it. */
const known = new WeakMap<WebPage, string[]>();

/** The whole outline, for a model that reads it. */
export async function readOutline(page: WebPage): Promise<string[]> {
  const { lines } = await readTree(page);
  known.set(page, lines);
  return lines;
}

/** Gives the function that tells what has become new since now, or since the model read the page. */
export async function followOutline(page: WebPage): Promise<() => Promise<string[]>> {
  const before = known.get(page) ?? (await readOutline(page));
  return async () => {
    if (before.length > LONG_PAGE) return ["The page is long. BrowserSnapshot shows what has changed."];
    let changes = compare(before, await readOutline(page));
    for (let i = 1; i < REACTIONS && changes.length === 0; i++) {
      await sleep(REACTION_MS);
      changes = compare(before, await readOutline(page));
    }
    return changes;
  };
}

const withoutFocus = (line: string) => line.replace(" (focused)", "");
const referenceIn = (line: string) => line.match(/\[e\d+\]$/)?.[0];
const depthOf = (line: string) => line.search(/\S/);

function compare(before: string[], now: string[]): string[] {
  const parts = diffArrays(before, now, {
    comparator: (one, other) => withoutFocus(one) === withoutFocus(other),
    timeout: LONGEST_COMPARISON_MS,
  });
  if (!parts) return ["Much has changed. BrowserSnapshot shows the page."];
  const fresh: string[] = [];
  const gone: string[] = [];
  let place = 0;
  for (const { added, removed, value } of parts) {
    if (removed) gone.push(...value);
    if (added) {
      const isInside = (line: string) => depthOf(line) < depthOf(value[0]);
      // What it stands in tells where something went.
      const parent = now.slice(0, place).findLast(isInside);
      if (parent && fresh.at(-1) !== parent) fresh.push(parent);
      fresh.push(...value);
    }
    if (!removed) place += value.length;
  }
  const told = new Set(fresh.map(referenceIn));
  const lost = gone.filter((line) => !told.has(referenceIn(line) ?? ""));
  const more = fresh.length - MOST_NEW;
  return [
    ...(fresh.length ? ["New on the page:", ...fresh.slice(0, MOST_NEW)] : []),
    ...(more > 0 ? [`[${more} more new lines. BrowserSnapshot shows them.]`] : []),
    ...(lost.length > MOST_GONE
      ? [`Gone: ${lost.length} lines.`]
      : lost.map((line) => `Gone: ${line.trim()}`)),
  ];
}
