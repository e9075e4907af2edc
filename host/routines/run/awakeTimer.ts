const TICK_MS = 5000;

/**
 * Calls back after so much time in which the machine was awake. Where a plain timer goes on while it sleeps, that
 * one has run out by the time anybody can give a sign of life.
 */
export function startAwakeTimer(ms: number, callback: () => void) {
  let left = ms;
  let timer: NodeJS.Timeout;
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
      left = ms;
    },
    stop: () => clearTimeout(timer),
  };
}
