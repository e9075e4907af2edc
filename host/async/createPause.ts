/** How long background work may block the host at a time. It's short, since several tasks can block it in a row. */
const STEP_MS = 4;

/**
 * Returns a function to await after each small step of long work. Once the steps have taken `STEP_MS`, it lets other
 * work run.
 */
export function createPause(): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < STEP_MS) return undefined;
    return letOthersRun().then(() => {
      since = performance.now();
    });
  };
}

/** Lets waiting work run. One `setImmediate` can still run in the event loop's current round, so there are two. */
export const letOthersRun = (): Promise<void> =>
  new Promise((resolve) => setImmediate(() => setImmediate(resolve)));

/** Does the work for each item, with pauses. To save time, it checks the clock only every `lookEvery` items. */
export async function inSteps<Item>(
  items: Iterable<Item>,
  work: (item: Item) => void,
  lookEvery = 100,
): Promise<void> {
  const pause = createPause();
  let count = 0;
  for (const item of items) {
    work(item);
    const paused = ++count % lookEvery === 0 && pause();
    if (paused) await paused;
  }
}
