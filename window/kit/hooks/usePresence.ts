import { useEffect, useState } from "react";
import { motionTokens } from "../motionTokens";

/** Keeps the last value while an exit animation plays, after the value itself has become undefined. */
export function usePresence<Value>(value: Value | undefined, exitMs: number = motionTokens.duration.quick) {
  const [last, setLast] = useState(value);
  if (value !== undefined && value !== last) setLast(value);
  const isLeaving = value === undefined && last !== undefined;
  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(() => setLast(undefined), exitMs);
    return () => clearTimeout(timer);
  }, [isLeaving, exitMs]);
  return { shown: value ?? last, isLeaving };
}
