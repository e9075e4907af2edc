/*
 * Decides from stored flags whether the first run must be shown, and steps the window through its
 * end. The flags are read once, when the state is created; after that, mode says what covers the
 * window. Completing runs on timers, while exiting clears the mode at once.
 */
import { useState } from "react";
import { ONBOARDING_FLAGS, useOrbStageStore } from "../../companion";
import { appStorage } from "../../core";
import { motionTokens, useWindowEvent } from "../../kit";

const PRELOAD_MS = 300;

const isSet = (flag: string) => appStorage.getItem(flag) === "true";

function markDone(): true {
  appStorage.setItem(ONBOARDING_FLAGS.done, "true");
  appStorage.setItem(ONBOARDING_FLAGS.introDone, "true");
  appStorage.removeItem(ONBOARDING_FLAGS.redo);
  return true;
}

/**
 * A redo flag wins over both signs of completion. Otherwise a done flag or the host's skip setting
 * counts, and markDone then writes the flags so that the next start agrees.
 */
const isDoneAtStart = () =>
  !isSet(ONBOARDING_FLAGS.redo) &&
  (isSet(ONBOARDING_FLAGS.done) || window.hostAPI.skipOnboarding) &&
  markDone();

/** Whether the first run or the workspace planner covers the window, and how they are closed. */
export function useOnboardingGate() {
  const [isDone, setDone] = useState(isDoneAtStart);
  const [mode, setMode] = useState<"first-run" | "planner" | undefined>(isDone ? undefined : "first-run");
  const [isOver, setOver] = useState(false);
  const orb = useOrbStageStore.getState();
  useWindowEvent("open-workspace-planner", () => {
    setOver(false);
    setMode("planner");
  });
  return {
    isDone,
    mode,
    isOver,
    onExit(): void {
      orb.dismiss();
      setOver(true);
      setMode(undefined);
    },
    onComplete(): void {
      setDone(markDone());
      // Stored in the host too, because other browsers don't have these flags.
      window.storeAPI.set("onboardingDone", true).catch(() => {});
      setOver(true);
      orb.beginPreload();
      setTimeout(orb.beginFarewell, PRELOAD_MS);
      // The farewell starts at 300 ms, and the mode is cleared one slow duration later, so the
      // cover stays until then.
      setTimeout(() => {
        setMode(undefined);
        orb.markFarewellDone();
      }, PRELOAD_MS + motionTokens.duration.slow);
    },
  };
}
