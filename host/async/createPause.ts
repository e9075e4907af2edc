/** How long background work may hold up the host at a time. It's short, since several works can do so in a row. */
const STEP_MS = 4;

/**
 * For long work in small steps: awaited after each of them, it lets everything else run whenever the
 * steps have taken long enough.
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

/** Waits for two immediates: the first still runs in the round of the event loop that began the present work. */
export const letOthersRun = (): Promise<void> =>
  new Promise((resolve) => setImmediate(() => setImmediate(resolve)));

/** Does the work for each item, in steps. Looking at the clock costs more than a small item does. */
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
