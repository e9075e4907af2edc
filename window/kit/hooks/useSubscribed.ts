import { useEffect, useState } from "react";

/** Follows one of a session's subscriptions; each tells its present value at once. */
export function useSubscribed<Value>(
  subscribe: ((listener: (value: Value) => void) => () => void) | undefined,
  initial: Value,
): Value {
  const [value, setValue] = useState(initial);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first value only fills the first drawing
  useEffect(() => {
    if (!subscribe) return setValue(initial);
    return subscribe((next) => setValue(() => next));
  }, [subscribe]);
  return value;
}
