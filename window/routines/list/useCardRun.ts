import { useCallback, useRef, useState } from "react";
import { pressRunNow } from "../parts/routineFacts";
import { LIVE_POLL_MS, useEvery } from "../parts/useEvery";
import { useRoutinesStore } from "../stores/routinesStore";

const START_PATIENCE_MS = 45_000;
/** The card stops waiting then; the run goes on. */
const END_PATIENCE_MS = 16 * 60_000;

interface CardRun {
  routineId: string;
  /** the newest run before this one */
  earlierId: string | undefined;
  pressedAt: number;
}

/** "Run now" on the cards: one at a time, pending until its run has ended. */
export function useCardRun() {
  const { peekRuns, load } = useRoutinesStore.getState();
  const [pending, setPending] = useState<CardRun | null>(null);
  const isTaken = useRef(false);

  const end = useCallback(() => {
    isTaken.current = false;
    setPending(null);
  }, []);

  const run = useCallback(
    async (routineId: string) => {
      if (isTaken.current) return;
      isTaken.current = true;
      const [earlier] = await peekRuns(routineId);
      setPending({ routineId, earlierId: earlier?.id, pressedAt: Date.now() });
      if (!(await pressRunNow(routineId))) end();
    },
    [peekRuns, end],
  );

  useEvery(pending && LIVE_POLL_MS, async () => {
    if (!pending) return;
    const [newest] = await peekRuns(pending.routineId);
    const waited = Date.now() - pending.pressedAt;
    const hasAppeared = newest && newest.id !== pending.earlierId;
    if (hasAppeared ? newest.status === "running" && waited < END_PATIENCE_MS : waited < START_PATIENCE_MS)
      return;
    end();
    void load();
  });

  return { pendingId: pending?.routineId, run };
}
