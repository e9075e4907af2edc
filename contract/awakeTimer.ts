const TICK_MS = 5000;

export type AwakeTimer = ReturnType<typeof startAwakeTimer>;

/**
 * For whoever waits for a sign of life: calls back after so much time in which the machine was awake. Where a plain
 * timer goes on while it sleeps, that one has run out by the time anybody can say a word.
 */
export function startAwakeTimer(ms: number, callback: () => void) {
  let left = ms;
  let timer: ReturnType<typeof setTimeout>;
  const next = () => {
    const step = Math.min(left, TICK_MS);
    timer = setTimeout(() => {
      left -= step;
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
