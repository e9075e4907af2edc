/*
 * Lets a chat plan only if it has no agent and its options set `disableDAGTools` to exactly false;
 * a missing option refuses too.
 */
import type { ToolUser } from "../../agent/tools/toolTable";

export const mayPlan = ({ agent, options }: ToolUser): boolean =>
  !agent && options?.disableDAGTools === false;
