const NAME_COUNTS = 3;

/** Plurals count as their word. */
const wordsOf = (text: string): Set<string> =>
  new Set(
    text
      .replace(/(\p{Ll})(\p{Lu})/gu, "$1 $2")
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu)
      ?.map((word) => (word.length > 3 ? word.replace(/s$/, "") : word)),
  );

/** Those that share words with the query, the best first. Rare words count more, and so do words of the name. */
export function rankByWords<Item extends { name: string; description: string }>(
  items: Item[],
  query: string,
): Item[] {
  const rows = items.map((item) => ({
    item,
    name: wordsOf(item.name),
    text: wordsOf(item.description),
    score: 0,
  }));
  for (const word of wordsOf(query)) {
    const having = rows.filter(({ name, text }) => name.has(word) || text.has(word));
    const weight = Math.log(1 + rows.length / having.length);
    for (const row of having) row.score += weight * (row.name.has(word) ? NAME_COUNTS : 1);
  }
  return rows
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item);
}
