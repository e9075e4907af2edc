/** How many matches of a kind are offered at once. */
export const MAX_MATCHES = 50;

/** Collects the best matches; equal ones stay in the order in which they came. */
export function createRanking<Entry>() {
  const best: { entry: Entry; score: number }[] = [];
  return {
    /** with a score of 0 it's no match */
    add(entry: Entry, score: number): void {
      if (score <= (best.length < MAX_MATCHES ? 0 : best[MAX_MATCHES - 1].score)) return;
      let at = best.length;
      while (at > 0 && best[at - 1].score < score) at--;
      best.splice(at, 0, { entry, score });
      if (best.length > MAX_MATCHES) best.pop();
    },
    entries: (): Entry[] => best.map(({ entry }) => entry),
  };
}

/** How well a name and the place that it lies in fit what was typed; all in lower case. */
export function scoreMention(query: string, name: string, place: string, others: readonly string[]): number {
  if (name === query) return 100;
  if (name.startsWith(query)) return 80 + (10 * query.length) / name.length;
  if (place.startsWith(query)) return 60 + (10 * query.length) / place.length;
  if (name.includes(query)) return 40;
  return place.includes(query) || others.some((text) => text.includes(query)) ? 20 : 0;
}
