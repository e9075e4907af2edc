import type { ToolUser } from "../../agent/tools/toolTable";

/** Whether a chat gets the tools for plans: only if the user has turned them on, and never for an agent. */
export const mayPlan = ({ agent, options }: ToolUser): boolean =>
  !agent && options?.disableDAGTools === false;
