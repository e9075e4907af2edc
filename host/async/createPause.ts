/** How long background work may block the event loop at a time. */
const STEP_MS = 4;

/** Returns a function to await after each step of long work. Every `STEP_MS`, it lets other work run. */
export function createPause(): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < STEP_MS) return undefined;
    return letOthersRun().then(() => {
      since = performance.now();
    });
  };
}

/** Lets waiting work run. The first `setImmediate` can still run before that work, so there are two. */
export const letOthersRun = (): Promise<void> =>
  new Promise((resolve) => setImmediate(() => setImmediate(resolve)));

/** Does the work for each item, with pauses. The clock is read only every `lookEvery` items, which saves time. */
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
