/** How long background work may hold up the host at a time. It's short, since several tasks can do so in a row. */
const STEP_MS = 4;

/**
 * Gives a function to await after each small step of long work. It lets everything else run once the steps have taken
 * `STEP_MS`.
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

/** Lets waiting work run. One immediate isn't enough, since it can still run in the event loop's present round. */
export const letOthersRun = (): Promise<void> =>
  new Promise((resolve) => setImmediate(() => setImmediate(resolve)));

/** Does the work for each item, with pauses. It looks at the clock only every `lookEvery` items, to save time. */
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
