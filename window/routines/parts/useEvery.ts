import { useEffect, useEffectEvent } from "react";

/** How often the views read again while a run is live. */
export const LIVE_POLL_MS = 2000;

/** Calls `work` after each interval; without one it rests. */
export function useEvery(intervalMs: number | null, work: () => unknown): void {
  const tick = useEffectEvent(work);
  useEffect(() => {
    if (intervalMs === null) return;
    const timer = setInterval(tick, intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs]);
}
