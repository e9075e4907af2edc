import { type DependencyList, useEffect, useRef, useState } from "react";

export const MEASURE_DELAY_MS = 300;

/**
 * A value that takes time to measure. It's measured again shortly after its dependencies have changed, and
 * keeps the old result until then. If measuring fails, the value is `atFirst`.
 */
export function useMeasured<Value>(
  measure: () => Value | Promise<Value>,
  atFirst: Value,
  dependencies: DependencyList,
  delay = MEASURE_DELAY_MS,
): Value {
  const [value, setValue] = useState(atFirst);
  const fallback = useRef(atFirst);
  useEffect(() => {
    let isLatest = true;
    const run = async () => {
      const measured = await (async () => measure())().catch(() => fallback.current);
      if (isLatest) setValue(measured);
    };
    const timer = setTimeout(() => void run(), delay);
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
    // biome-ignore lint/correctness/useExhaustiveDependencies: passed in by the caller
  }, dependencies);
  return value;
}
