import { setMaxListeners } from "node:events";

/** An abort controller that also aborts when the signal of its parent does. Call `release` when the work is done. */
export interface LinkedAbort {
  signal: AbortSignal;
  abort(reason: unknown): void;
  release(): void;
}

export function linkedAbort(parent: AbortSignal): LinkedAbort {
  const controller = new AbortController();
  // Many calls may listen to this signal. Without this line, Node would take that for a memory leak and print
  // a warning.
  setMaxListeners(0, controller.signal);
  const follow = () => controller.abort(parent.reason);
  if (parent.aborted) follow();
  else parent.addEventListener("abort", follow, { once: true });
  return {
    signal: controller.signal,
    abort: (reason) => controller.abort(reason),
    release: () => parent.removeEventListener("abort", follow),
  };
}

/**
 * Returns a signal that aborts when `parent` does, or after the given time. Don't combine `AbortSignal.any` and
 * `AbortSignal.timeout` for this: when Node 20 frees memory, it forgets the time limit, and the work never ends.
 */
export function withTimeLimit(parent: AbortSignal, ms: number): AbortSignal {
  const { signal, abort, release } = linkedAbort(parent);
  setTimeout(() => {
    abort(new DOMException("It took too long.", "TimeoutError"));
    release();
  }, ms).unref();
  return signal;
}

/** Waits for the given time, but rejects as soon as the signal aborts. */
export function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) return reject(signal.reason);
    const timer = setTimeout(end, ms);
    function end(): void {
      clearTimeout(timer);
      signal.removeEventListener("abort", end);
      if (signal.aborted) reject(signal.reason);
      else resolve();
    }
    signal.addEventListener("abort", end, { once: true });
  });
}

/**
 * Returns the result of `work`. If the signal aborts, the work gets `graceMs` more to finish. After that, the returned
 * promise rejects.
 */
export function endsWithin<Result>(
  graceMs: number,
  signal: AbortSignal,
  work: Result | Promise<Result>,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const wait = () => {
      const timer = setTimeout(() => reject(signal.reason), graceMs);
      settled.finally(() => clearTimeout(timer));
    };
    const settled = Promise.resolve(work)
      .then(resolve, reject)
      .finally(() => signal.removeEventListener("abort", wait));
    if (signal.aborted) wait();
    else signal.addEventListener("abort", wait, { once: true });
  });
}
