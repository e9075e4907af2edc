/*
 * Remembers in appStorage which runs of each routine the user has seen. One key maps routine ids
 * to the time of first showing, the other to the ids of selected runs. The hook reads both at the
 * start, and selecting a finished run updates its state and the storage.
 */
import { useEffect, useState } from "react";
import { isRecord, type RoutineRun } from "../../../contract";
import { appStorage } from "../../core";

const SEEN_AT_KEY = "routineRunsSeenAt";
const SEEN_IDS_KEY = "routineRunsSeenIds";
const KEPT_IDS = 600;

function byRoutine(key: string): Record<string, unknown> {
  const stored = appStorage.getItem(key);
  return isRecord(stored) ? stored : {};
}

/**
 * Keeps the entries of other routines under the same key, and returns the value so that
 * firstShownAt can save and return it at once.
 */
function store<Value>(key: string, routineId: string, value: Value): Value {
  appStorage.setItem(key, { ...byRoutine(key), [routineId]: value });
  return value;
}

function firstShownAt(routineId: string): number {
  const stored = byRoutine(SEEN_AT_KEY)[routineId];
  return typeof stored === "number" && stored >= 0 ? stored : store(SEEN_AT_KEY, routineId, Date.now());
}

function storedIds(routineId: string): string[] {
  const stored = byRoutine(SEEN_IDS_KEY)[routineId];
  return Array.isArray(stored) ? stored : [];
}

/**
 * The returned function tells whether a run is new: it ended after the routine was first shown, and the user
 * hasn't selected it yet.
 */
export function useSeenRuns(
  routineId: string,
  selected: RoutineRun | undefined,
): (run: RoutineRun) => boolean {
  const [seenAt] = useState(() => firstShownAt(routineId));
  const [seenIds, setSeenIds] = useState(() => storedIds(routineId));
  // A run selected while it is still going counts as seen only once it has finished.
  const seenId = selected?.finished_at ? selected.id : null;
  useEffect(() => {
    if (!seenId) return;
    setSeenIds((ids) => (ids.includes(seenId) ? ids : [...ids, seenId]));
    // Read again from storage, so that ids saved since mounting aren't overwritten. A 601st id
    // pushes out the oldest.
    const stored = storedIds(routineId);
    if (!stored.includes(seenId)) store(SEEN_IDS_KEY, routineId, [...stored, seenId].slice(-KEPT_IDS));
  }, [routineId, seenId]);
  return ({ id, finished_at }) => (finished_at ?? 0) > seenAt && !seenIds.includes(id);
}
