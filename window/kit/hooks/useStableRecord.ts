import { useMemo } from "react";

/** The same object for as long as no field has changed, so that its readers aren't drawn again. */
export const useStableRecord = <Fields extends object>(fields: Fields): Fields =>
  // biome-ignore lint/correctness/useExhaustiveDependencies: its fields are all that it is
  useMemo(() => fields, Object.values(fields));
