const PORTION = 50;

/**
 * Like `Promise.all` for work on many files, but with a few of them at a time. If hundreds of file accesses begin at
 * once, nothing else can run meanwhile.
 */
export async function inPortions<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (let at = 0; at < items.length; at += PORTION)
    results.push(...(await Promise.all(items.slice(at, at + PORTION).map((item) => work(item)))));
  return results;
}
