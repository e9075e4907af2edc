import type { ToolUser } from "../../agent/tools/toolTable";

/** A chat plans where the user has turned that on. */
export const mayPlan = ({ agent, options }: ToolUser): boolean =>
  !agent && options?.disableDAGTools === false;
