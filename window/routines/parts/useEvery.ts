import { useEffect, useEffectEvent } from "react";

/** How often the views reload while a run is in progress. */
export const LIVE_POLL_MS = 2000;

/** Calls `work` at regular intervals; never if the interval is null. */
export function useEvery(intervalMs: number | null, work: () => unknown): void {
  const tick = useEffectEvent(work);
  useEffect(() => {
    if (intervalMs === null) return;
    const timer = setInterval(tick, intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs]);
}
