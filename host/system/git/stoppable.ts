import { AsyncLocalStorage } from "node:async_hooks";

const signals = new AsyncLocalStorage<AbortSignal>();
const stops = new Map<string, AbortController>();

/** What git does in this work, and what still waits for its turn there, ends with `stopGit`. */
export function stoppable<Result>(root: string, work: () => Promise<Result>): Promise<Result> {
  // A part of such work ends with the whole.
  if (signals.getStore()) return work();
  const stop = stops.get(root) ?? new AbortController();
  stops.set(root, stop);
  return signals.run(stop.signal, work);
}

export function stopGit(root: string): void {
  stops.get(root)?.abort();
  stops.delete(root);
}

/** For what puts things in order after a stop. */
export const afterStop = <Result>(work: () => Promise<Result>): Promise<Result> => signals.exit(work);

/** Of the work that is running. */
export const stopSignal = (): AbortSignal | undefined => signals.getStore();
