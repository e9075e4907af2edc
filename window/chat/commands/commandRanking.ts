import type { SlashCommand } from "../../../contract";

/** The lowest score of a name that contains the typed text. Lower scores are typos and similar names. */
export const SURE_MATCH = 30;

/** Ranks commands by the typed text: exact names first, then beginnings, other parts and similar names. */
export function filterCommands<Command extends Pick<SlashCommand, "name">>(
  query: string,
  commands: readonly Command[],
): { command: Command; score: number }[] {
  const wanted = query.replace(/^\//, "").toLowerCase().trim();
  return commands
    .map((command) => ({ command, score: wanted ? scoreOf(wanted, command.name.toLowerCase()) : 1 }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score);
}

function scoreOf(query: string, name: string): number {
  const share = query.length / name.length;
  if (name === query) return 100;
  if (name.startsWith(query)) return 50 + 40 * share;
  if (name.includes(query)) return SURE_MATCH + 15 * share;
  return subsequenceMatchScore(query, name) || typoMatchScore(query, name);
}

const MAX_COUNTED_GAP = 8;
const startsWord = (name: string, index: number): boolean =>
  index === 0 || !/[a-z0-9]/i.test(name[index - 1]);

/** 1 to 29 for a name that contains the query's characters in order, otherwise 0. */
function subsequenceMatchScore(query: string, name: string): number {
  if (query === "" || query.length > name.length) return 0;
  const places: number[] = [];
  for (const character of query) {
    const place = name.indexOf(character, (places.at(-1) ?? -1) + 1);
    if (place < 0) return 0;
    places.push(place);
  }
  let longestRun = 1;
  let run = 1;
  let gap = 0;
  for (let index = 1; index < places.length; index++) {
    const skipped = places[index] - places[index - 1] - 1;
    gap += skipped;
    run = skipped === 0 ? run + 1 : 1;
    longestRun = Math.max(longestRun, run);
  }
  const score =
    10 +
    (places[0] === 0 ? 5 : 0) +
    (places.every((place) => startsWord(name, place)) ? 15 : 0) +
    3 * (longestRun - 1) -
    2 * Math.min(gap, MAX_COUNTED_GAP);
  return Math.min(29, Math.max(1, score));
}

/** The number of edits between two texts. Swapping two neighbours counts as one edit, and no part is edited twice. */
export function damerauLevenshteinDistance(a: string, b: string): number {
  const rows = Array.from({ length: a.length + 1 }, (_, i) =>
    Array.from({ length: b.length + 1 }, (_, j) => (i === 0 ? j : j === 0 ? i : 0)),
  );
  for (let i = 1; i <= a.length; i++)
    for (let j = 1; j <= b.length; j++) {
      const cost = a[i - 1] === b[j - 1] ? 0 : 1;
      rows[i][j] = Math.min(rows[i - 1][j] + 1, rows[i][j - 1] + 1, rows[i - 1][j - 1] + cost);
      if (i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1])
        rows[i][j] = Math.min(rows[i][j], rows[i - 2][j - 2] + 1);
    }
  return rows[a.length][b.length];
}

/** 22 or 28 if the name, or its part after the colon, differs by a typo or two, otherwise 0. */
function typoMatchScore(query: string, name: string): number {
  if (query.length < 2 || query.length > 8) return 0;
  const allowed = query.length >= 4 ? 2 : 1;
  const ownName = name.includes(":") ? name.slice(name.indexOf(":") + 1) : "";
  const whole = [name, ownName].filter(
    (candidate) => candidate !== "" && Math.abs(candidate.length - query.length) <= allowed,
  );
  const beginnings = [];
  for (let length = query.length - allowed; length <= query.length + allowed; length++)
    if (length >= 2 && length <= ownName.length) beginnings.push(ownName.slice(0, length));
  const distance = Math.min(
    ...[...whole, ...beginnings].map((candidate) => damerauLevenshteinDistance(query, candidate)),
  );
  if (distance === 0 || distance > allowed) return 0;
  return distance === 1 ? 28 : 22;
}
