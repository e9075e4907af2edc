/*
 * Starts a routine from its card and tracks which cards still wait. `run` takes the routine,
 * remembers its newest run and then presses; a poll compares the newest run with the remembered
 * one until the wait is over, and `end` frees the card. The ref blocks repeated presses at once,
 * while the state drives rendering and polling.
 */
import { useCallback, useRef, useState } from "react";
import { pressRunNow } from "../parts/routineFacts";
import { LIVE_POLL_MS, useEvery } from "../parts/useEvery";
import { useRoutinesStore } from "../stores/routinesStore";

const START_PATIENCE_MS = 45_000;
/** After this time the card stops waiting, although the run may continue. */
const END_PATIENCE_MS = 16 * 60_000;

interface CardRun {
  /** the newest run before this one */
  earlierId: string | undefined;
  pressedAt: number;
}

/** Handles "Run now" on the cards. A card is pending until its run has ended. */
export function useCardRun() {
  const { peekRuns, load } = useRoutinesStore.getState();
  const [pending, setPending] = useState<ReadonlyMap<string, CardRun>>(new Map());
  const taken = useRef(new Set<string>());

  const end = useCallback((routineId: string) => {
    taken.current.delete(routineId);
    setPending((all) => new Map([...all].filter(([id]) => id !== routineId)));
  }, []);

  const run = useCallback(
    async (routineId: string) => {
      // `pending` can't serve for this check: it's set only after the await below, so a quick
      // second click would start another run.
      if (taken.current.has(routineId)) return;
      taken.current.add(routineId);
      // This has to be read before the press, or the new run could itself be taken for the earlier
      // one and would never seem to appear.
      const [earlier] = await peekRuns(routineId);
      setPending((all) => new Map(all).set(routineId, { earlierId: earlier?.id, pressedAt: Date.now() }));
      if (!(await pressRunNow(routineId))) end(routineId);
    },
    [peekRuns, end],
  );

  useEvery(pending.size > 0 ? LIVE_POLL_MS : null, async () => {
    for (const [routineId, { earlierId, pressedAt }] of pending) {
      const [newest] = await peekRuns(routineId);
      const waited = Date.now() - pressedAt;
      const hasAppeared = newest && newest.id !== earlierId;
      // A run that hasn't appeared is awaited for 45 seconds after the press, one that is running
      // for up to 16 minutes. A run that takes 3 minutes frees the card at the first poll that
      // finds it no longer running.
      if (hasAppeared ? newest.status === "running" && waited < END_PATIENCE_MS : waited < START_PATIENCE_MS)
        continue;
      end(routineId);
      void load();
    }
  });

  return { pending, run };
}
