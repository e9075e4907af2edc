import { nextTask } from "../bridge";

/** How long work on a long chat may block the window, so that typing and drawing stay smooth. */
const SLICE_MS = 8;

/** Await this between steps. It lets other work run if enough time has passed. */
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

/** Calls `work` for each item, with pauses so that the window stays responsive. */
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
