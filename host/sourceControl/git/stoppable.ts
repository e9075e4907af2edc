import { AsyncLocalStorage } from "node:async_hooks";
import type { Repository } from "./repository";

const signals = new AsyncLocalStorage<AbortSignal>();
const stops = new Map<string, AbortController>();

/** What git does in this work, and what still waits for its turn there, ends with `stopGit`. */
export function stoppable<Result>({ root }: Repository, work: () => Promise<Result>): Promise<Result> {
  const stop = stops.get(root) ?? new AbortController();
  stops.set(root, stop);
  return signals.run(stop.signal, work);
}

export function stopGit({ root }: Repository): void {
  stops.get(root)?.abort();
  stops.delete(root);
}

/** Of the work that is running. */
export const stopSignal = (): AbortSignal | undefined => signals.getStore();
