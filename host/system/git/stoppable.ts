import { AsyncLocalStorage } from "node:async_hooks";

const signals = new AsyncLocalStorage<AbortSignal>();
const stops = new Map<string, AbortController>();

/**
 * Runs work that calls git in the repository `root`. The user can stop this work with `stopGit`, even while it still
 * waits for earlier work to end.
 */
export function stoppable<Result>(root: string, work: () => Promise<Result>): Promise<Result> {
  // If this is called by other stoppable work, stopping that work ends this part too.
  if (signals.getStore()) return work();
  const stop = stops.get(root) ?? new AbortController();
  stops.set(root, stop);
  return signals.run(stop.signal, work);
}

export function stopGit(root: string): void {
  stops.get(root)?.abort();
  stops.delete(root);
}

/** Runs work that `stopGit` doesn't end, such as undoing a stopped merge. */
export const afterStop = <Result>(work: () => Promise<Result>): Promise<Result> => signals.exit(work);

export const stopSignal = (): AbortSignal | undefined => signals.getStore();
