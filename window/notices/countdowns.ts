/**
 * Runs one pausable timeout per id and calls onEnd when it runs out. Starting notes the end time,
 * pausing turns that into the milliseconds left, and resuming starts again with those. An entry
 * outlives its timer until end() is called, so the owner has to call it from onEnd.
 */
interface Countdown {
  /** undefined while paused */
  timer?: ReturnType<typeof setTimeout>;
  endsAt: number;
  /** milliseconds left when the timer was started or paused */
  remaining: number;
}

export function createCountdowns(onEnd: (id: string) => void) {
  const countdowns = new Map<string, Countdown>();

  const start = (id: string, ms: number) => {
    clearTimeout(countdowns.get(id)?.timer);
    countdowns.set(id, {
      timer: setTimeout(() => onEnd(id), ms),
      endsAt: Date.now() + ms,
      remaining: ms,
    });
  };

  return {
    start,
    pause(id: string) {
      const countdown = countdowns.get(id);
      if (!countdown?.timer) return;
      clearTimeout(countdown.timer);
      countdown.timer = undefined;
      countdown.remaining = Math.max(0, countdown.endsAt - Date.now());
    },
    resume(id: string) {
      const countdown = countdowns.get(id);
      // A running countdown is left alone, so resuming twice doesn't prolong it.
      if (countdown && !countdown.timer) start(id, countdown.remaining);
    },
    end(id: string) {
      clearTimeout(countdowns.get(id)?.timer);
      countdowns.delete(id);
    },
  };
}
