/*
 * Defines a tool that takes no parameters and, when run, gives an empty result and ends the run.
 */
import type { Tool } from "./tool";

export const endTurn: Tool = {
  name: "EndTurn",
  description:
    "Ends your turn without another word. Call it only when asked to say whether your last message was your final answer.",
  parameters: { type: "object", properties: {} },
  inReadOnlyChats: true,
  prepare: () => ({ run: () => ({ raw: "", endsRun: true }) }),
};
