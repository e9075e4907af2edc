const TICK_MS = 5000;
/** A hidden page's timers run once a minute, so a late tick isn't always a sign of sleep. */
const LONGEST_TICK_MS = 60_000;

export type AwakeTimer = ReturnType<typeof startAwakeTimer>;

/**
 * For whoever waits for a sign of life: calls back after so much time in which the machine was awake. Where a plain
 * timer goes on while it sleeps, that one has run out by the time anybody can say a word.
 */
export function startAwakeTimer(ms: number, callback: () => void) {
  // Of a short time, sleep may not take much either.
  const longest = Math.min(LONGEST_TICK_MS, ms / 5);
  let left = ms;
  let timer: ReturnType<typeof setTimeout>;
  const next = () => {
    const step = Math.min(left, TICK_MS);
    const since = Date.now();
    timer = setTimeout(() => {
      left -= Math.max(step, Math.min(Date.now() - since, longest));
      if (left > 0) next();
      else callback();
    }, step);
  };
  next();
  return {
    refresh: () => {
      clearTimeout(timer);
      left = ms;
      next();
    },
    stop: () => clearTimeout(timer),
  };
}
