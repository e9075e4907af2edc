/** The longest that one step of background work holds the host's loop. Those of several works can meet. */
const STEP_MS = 4;

/**
 * For long work in small steps: awaited after each of them, it lets everything else run whenever the
 * steps have taken long enough.
 */
export function createPause(): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < STEP_MS) return undefined;
    return new Promise((resolve) =>
      setImmediate(() => {
        since = performance.now();
        resolve();
      }),
    );
  };
}
