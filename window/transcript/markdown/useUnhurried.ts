/*
 * Holds a value back during render: a ref keeps the shown value with the time of its change, and a
 * timer redraws when a newer one is waiting.
 */
import { useEffect, useReducer, useRef } from "react";

/** Returns the value, but changes at most once in `wait` ms. */
export function useUnhurried<Value>(value: Value, wait: number): Value {
  const shown = useRef({ value, since: 0 });
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const now = performance.now();
  if (shown.current.value !== value && now - shown.current.since >= wait)
    shown.current = { value, since: now };
  const isLate = shown.current.value !== value;
  useEffect(() => {
    if (!isLate) return;
    // Newer values don't restart this timer, since the effect depends on `isLate` and not on the
    // value. A steady stream of values therefore can't put off the change.
    const timer = setTimeout(redraw, wait);
    return () => clearTimeout(timer);
  }, [isLate, wait]);
  return shown.current.value;
}
