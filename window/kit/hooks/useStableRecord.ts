import { useMemo } from "react";

/** Returns the same object as long as no field changes, so that components that use it aren't redrawn. */
export const useStableRecord = <Fields extends object>(fields: Fields): Fields =>
  // biome-ignore lint/correctness/useExhaustiveDependencies: the object consists of nothing but its fields
  useMemo(() => fields, Object.values(fields));
