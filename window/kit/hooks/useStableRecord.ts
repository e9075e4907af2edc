import { useMemo } from "react";

/** The same record as before while no field has changed, so that its readers rest. */
export const useStableRecord = <Fields extends object>(fields: Fields): Fields =>
  // biome-ignore lint/correctness/useExhaustiveDependencies: its fields are all that it is
  useMemo(() => fields, Object.values(fields));
