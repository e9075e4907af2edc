export interface SimilarLines {
  /** the first line, counted from 0 */
  start: number;
  /** similarity to the searched lines, from 0 to 1 */
  similarity: number;
}

const fold = (text: string) => text.replace(/\s+/g, " ").trim();

/** The pairs of neighbouring characters in a line, with white space reduced to single spaces. */
function pairsOf(line: string): string[] {
  const text = fold(line);
  if (!text) return [];
  const pairs = [`${text.at(-1)} `];
  for (let place = 0; place < text.length - 1; place++) pairs.push(text.slice(place, place + 2));
  return pairs;
}

/** Finds the consecutive lines that are most similar to `sought`: as many lines as `sought` has. */
export function mostSimilarLines(lines: readonly string[], sought: readonly string[]): SimilarLines {
  const wanted = new Map<string, number>();
  let wantedCount = 0;
  for (const pair of sought.flatMap(pairsOf)) {
    wanted.set(pair, (wanted.get(pair) ?? 0) + 1);
    wantedCount++;
  }

  const pairs = lines.map(pairsOf);
  /** how many of each pair the compared lines still lack; negative if they have too many */
  const missing = new Map(wanted);
  let common = 0;
  let count = 0;
  const take = (line: string[], step: 1 | -1) => {
    count += step * line.length;
    for (const pair of line) {
      const lacking = missing.get(pair);
      if (lacking === undefined) continue;
      if (step === 1 ? lacking > 0 : lacking >= 0) common += step;
      missing.set(pair, lacking - step);
    }
  };

  const best = { start: 0, similarity: 0 };
  for (let end = 0; end < lines.length; end++) {
    take(pairs[end], 1);
    if (end >= sought.length) take(pairs[end - sought.length], -1);
    const similarity = (2 * common) / (count + wantedCount || 1);
    if (similarity > best.similarity) {
      best.similarity = similarity;
      best.start = Math.max(0, end - sought.length + 1);
    }
  }
  return best;
}

export const similarityOf = (a: string, b: string): number =>
  fold(a) === fold(b) ? 1 : mostSimilarLines([a], [b]).similarity;
