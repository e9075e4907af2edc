/*
 * Provides a routine's runs from the store, together with flags derived from them and from the
 * last press of "Run now". It loads the runs at first and on window focus, and polls while a run
 * is live or expected.
 */
import { useEffect, useState } from "react";
import type { RoutineRun } from "../../../contract";
import { useNow } from "../../kit";
import { LIVE_POLL_MS, useEvery } from "../parts/useEvery";
import { useRoutinesStore } from "../stores/routinesStore";
import { hasKickedRunStarted, isRunning, JUST_KICKED_MS } from "./kicks";

/**
 * One shared array, because a new one from each selector call would look like a change to the
 * store hook.
 */
const NONE: RoutineRun[] = [];
/** A second press within this time counts as accidental. */
const PRESSED_MS = 2500;

/** The runs of a routine, reloaded regularly while one is running or about to start. */
export function useRoutineRuns(routineId: string) {
  const { loadRuns } = useRoutinesStore.getState();
  const runs = useRoutinesStore((state) => (state.runsRoutineId === routineId ? state.runs : NONE));
  const kickedAt = useRoutinesStore(({ lastKickedAt }) => lastKickedAt[routineId] ?? 0);
  const [isLoaded, setLoaded] = useState(false);
  // Without a press, kickedAt is 0 and this becomes huge, so the time checks below fail.
  const sinceKick = Date.now() - kickedAt;
  const isLive = runs.some(isRunning) || sinceKick < JUST_KICKED_MS;
  const now = useNow(isLive ? 1000 : 30_000);

  useEffect(() => {
    const load = () => loadRuns(routineId);
    void load().then(() => setLoaded(true));
    window.addEventListener("focus", load);
    return () => window.removeEventListener("focus", load);
  }, [routineId, loadRuns]);
  useEvery(isLive ? LIVE_POLL_MS : null, () => loadRuns(routineId));

  return {
    runs,
    now,
    isLoaded,
    isStarting: sinceKick < JUST_KICKED_MS && !hasKickedRunStarted(runs, kickedAt),
    isBusy: runs.some(isRunning) || sinceKick < PRESSED_MS,
  };
}
