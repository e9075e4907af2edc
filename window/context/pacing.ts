import { nextTask } from "../bridge";

/** Longest time that work on a long chat holds the thread, so that typing and drawing go on. */
const SLICE_MS = 8;

/** Await it between steps: it lets other work in when enough time has passed. */
export type Pause = () => Promise<void> | undefined;

export function createPacer(): Pause {
  let since = performance.now();
  return () => {
    if (performance.now() - since < SLICE_MS) return undefined;
    return nextTask().then(() => {
      since = performance.now();
    });
  };
}

/** Does the work for each item without holding the thread for long. */
export async function mapInSlices<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Result,
): Promise<Result[]> {
  const pause = createPacer();
  const results: Result[] = [];
  for (const item of items) {
    await pause();
    results.push(work(item));
  }
  return results;
}
