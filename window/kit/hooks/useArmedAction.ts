import { useEffect, useRef, useState } from "react";

const ARMED_MS = 10_000;

/** An action that only runs on a second click soon after the first. */
export function useArmedAction(
  act: () => void,
  armedMs = ARMED_MS,
): { isArmed: boolean; click(): void; disarm(): void } {
  const [isArmed, setArmed] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops the countdown when the component goes away.
  useEffect(() => () => clearTimeout(timer.current), []);
  const disarm = () => {
    clearTimeout(timer.current);
    setArmed(false);
  };
  return {
    isArmed,
    disarm,
    click: () => {
      // Clears the old countdown first, so it can't end a later arming early. It also resets the
      // state before `act` runs, so the click after that arms again.
      disarm();
      if (isArmed) return act();
      setArmed(true);
      timer.current = setTimeout(() => setArmed(false), armedMs);
    },
  };
}
