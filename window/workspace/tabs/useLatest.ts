import { type RefObject, useRef } from "react";

/** A ref to the latest value, for listeners that aren't renewed with each render. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  latest.current = value;
  return latest;
}
