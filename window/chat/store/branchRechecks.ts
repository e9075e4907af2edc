/**
 * Delays a check per chat until no new `arm` call has come for 150 ms; each call restarts the
 * wait.
 */
const RECHECK_MS = 150;

/** Checks a chat's branch selections after its messages have stopped changing. */
export function createBranchRechecks(check: (sessionId: string) => void) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();

  function cancel(sessionId: string): void {
    clearTimeout(timers.get(sessionId));
    timers.delete(sessionId);
  }

  function arm(sessionId: string, isStillWanted: () => boolean = () => true): void {
    cancel(sessionId);
    const run = () => {
      timers.delete(sessionId);
      // Asked when the timer fires, not when it's armed, so it judges the state of that moment.
      if (isStillWanted()) check(sessionId);
    };
    timers.set(sessionId, setTimeout(run, RECHECK_MS));
  }

  return { arm, cancel };
}

export type BranchRechecks = ReturnType<typeof createBranchRechecks>;
