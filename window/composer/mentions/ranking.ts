/** The most matches that are shown of one kind. */
export const MAX_MATCHES = 50;

/** Collects the best matches. Those with the same score keep their order. */
export function createRanking<Entry>() {
  const best: { entry: Entry; score: number }[] = [];
  return {
    /** a score of 0 means no match */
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

/** Scores how well a name and its location match the typed text. All arguments are in lower case. */
export function scoreMention(query: string, name: string, place: string, others: readonly string[]): number {
  if (name === query) return 100;
  if (name.startsWith(query)) return 80 + (10 * query.length) / name.length;
  if (place.startsWith(query)) return 60 + (10 * query.length) / place.length;
  if (name.includes(query)) return 40;
  return place.includes(query) || others.some((text) => text.includes(query)) ? 20 : 0;
}
