const TICK_MS = 5000;
/** Browsers run a hidden page's timers only once a minute, so a late tick isn't always a sign of sleep. */
const LONGEST_TICK_MS = 60_000;

export type AwakeTimer = ReturnType<typeof startAwakeTimer>;

/**
 * Calls back after the machine has been awake for `ms`. On some systems a plain timer also counts the time asleep. It
 * would run out right after waking up, before an awaited answer can arrive.
 */
export function startAwakeTimer(ms: number, callback: () => void) {
  // After a late tick, the machine may have slept. The tick counts for at most `ms / 5`, so that a sleep can't end a
  // short wait.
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
