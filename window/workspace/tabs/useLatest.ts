import { type RefObject, useRef } from "react";

/** The value of the last render, for listeners that stay. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  latest.current = value;
  return latest;
}
