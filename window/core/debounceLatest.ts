export interface DebouncedCall<Value> {
  (value: Value): void;
  /** runs a waiting call at once */
  flush(): void;
  cancel(): void;
}

/**
 * Calls `run` with the last value after `waitMs` without a new call. If calls keep coming, it runs every
 * `maxWaitMs`.
 */
export function debounceLatest<Value>(
  run: (value: Value) => void,
  waitMs: number,
  maxWaitMs = Number.POSITIVE_INFINITY,
): DebouncedCall<Value> {
  let waiting: { value: Value } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastCall = Number.NEGATIVE_INFINITY;
  let lastRun = 0;

  const flush = (): void => {
    clearTimeout(timer);
    if (!waiting) return;
    const { value } = waiting;
    waiting = undefined;
    lastRun = Date.now();
    run(value);
  };
  const call = (value: Value): void => {
    const now = Date.now();
    if (!waiting && now - lastCall >= waitMs) lastRun = now;
    lastCall = now;
    waiting = { value };
    clearTimeout(timer);
    timer = setTimeout(flush, Math.max(0, Math.min(waitMs, lastRun + maxWaitMs - now)));
  };
  const cancel = (): void => {
    clearTimeout(timer);
    waiting = undefined;
  };
  return Object.assign(call, { flush, cancel });
}
