import { setTimeout as sleep } from "node:timers/promises";
import { diffArrays } from "diff";
import type { WebPage } from "../pages/webPage";
import { readTree } from "./readTree";
import { References } from "./references";

const MOST_NEW = 30;
const MOST_GONE = 5;
const LONGEST_GONE = 100;
/** A page with more lines isn't read after each action of the model, since that would take too long. */
const LONG_PAGE = 2000;
const LONGEST_COMPARISON_MS = 50;
/** How long a page may take to show what an action has changed. */
const REACTS_WITHIN_MS = 1000;
const LOOK_MS = 200;

/**
 * An outline describes a web page to the model, with a line for each element. This function reads the outline of the
 * whole page, and remembers that the model knows it.
 */
export async function readOutline(page: WebPage): Promise<string[]> {
  const { lines } = await readTree(page);
  const references = References.of(page);
  // While a dialog is open, `readTree` returns only the dialog. The page behind it hasn't changed, so the lines from
  // before the dialog are kept.
  const isDialog =
    lines.length > 0 && lines.every((line) => depthOf(line) > 0 || /^(alert)?dialog\b/.test(line));
  if (!isDialog) references.behindDialog = lines;
  references.outline = isDialog ? [...references.behindDialog, ...lines] : lines;
  return lines;
}

/**
 * Call this before the model does something on the page, and the returned function afterwards. That function
 * lists what has changed since the model last read the page.
 */
export async function followOutline(page: WebPage): Promise<() => Promise<string[]>> {
  const references = References.of(page);
  const known = references.outline;
  if (!known || known.length <= LONG_PAGE) await readOutline(page);
  const first = references.outline ?? [];
  // The page is compared with the outline that the model knows, not with `first`, which the model hasn't seen.
  references.outline = known ?? first;
  const told = new Set(references.outline);
  const { moving } = references;
  // The model hasn't done anything yet. So the lines that differ already must change by themselves.
  for (const line of first) if (!told.has(line)) moving.add(nameOf(line));
  const restOf = (lines: string[]) =>
    lines.map((line) => (moving.has(nameOf(line)) ? "" : withoutFocus(line))).join("\n");
  return async () => {
    // If the model's action has opened another page, this is empty. All lines of the new page then count as changes.
    const before = references.outline ?? [];
    if (before.length > LONG_PAGE) return ["The page is long. BrowserSnapshot shows what has changed."];
    // Waits until the page has changed and come to rest, since it may first show only a part.
    let seen = restOf(first);
    for (const end = Date.now() + REACTS_WITHIN_MS; ; await sleep(LOOK_MS)) {
      await readOutline(page);
      const now = references.outline ?? [];
      const rest = restOf(now);
      const isStill = rest === seen && rest !== restOf(first);
      if (isStill || Date.now() > end) return compare(before, now);
      seen = rest;
    }
  };
}

const withoutFocus = (line: string) => line.replace(" (focused)", "");
const referenceIn = (line: string) => line.match(/\[e\d+\]/)?.[0];
/**
 * Identifies a line even when its text changes: by its reference, such as `[e12]`, or else by its text without digits.
 */
const nameOf = (line: string) => referenceIn(line) ?? line.replace(/\d+/g, "");
const depthOf = (line: string) => line.search(/\S/);

/** Joins each element and the texts in it into one line. */
function foldLines(lines: string[]): string[] {
  const depth = Math.min(...lines.map(depthOf));
  const folded: string[] = [];
  for (const line of lines)
    if (depthOf(line) === depth || folded.length === 0) folded.push(line.trim());
    else {
      const [text = ""] = line.match(/"(?:[^"\\]|\\.)*"/) ?? [];
      const whole = folded.pop() ?? "";
      folded.push(text && whole.length < LONGEST_GONE ? `${whole} ${text}` : whole);
    }
  return folded;
}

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
    if (removed) gone.push(...foldLines(value));
    if (added) {
      const isInside = (line: string) => depthOf(line) < depthOf(value[0]);
      // The element around the new lines shows where they are.
      const parent = now.slice(0, place).findLast(isInside);
      if (parent && fresh.at(-1) !== parent) fresh.push(parent);
      const neighbour = now[place - 1];
      if (neighbour && neighbour !== fresh.at(-1) && before.includes(value[0])) fresh.push(neighbour);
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
    ...(lost.length > MOST_GONE ? [`Gone: ${lost.length} lines.`] : lost.map((line) => `Gone: ${line}`)),
  ];
}
