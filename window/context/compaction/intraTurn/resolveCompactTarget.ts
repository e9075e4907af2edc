/*
 * Decides what to compact next. Older turns come first; the last reply on the active branch is
 * examined only if they offer nothing, and it must pass the gate.
 */
import type { ChatMessage } from "../../../../contract";
import { isAssistantMessage } from "../../../chat";
import type { BranchSelections } from "../../prompt/types";
import { activeBranchMessages, getCompactableRangeDetailed } from "../interTurn/compactableRange";
import type { CompactTarget } from "../types";
import { evaluateIntraTurnGate } from "./intraTurnGate";

/** Finds what can be summarised: older turns, or otherwise the older part of the last reply. */
export function resolveCompactTarget(
  messages: readonly ChatMessage[],
  selections: BranchSelections,
  { preserveTailTurns = 1 }: { preserveTailTurns?: number } = {},
): CompactTarget {
  const older = getCompactableRangeDetailed(messages, selections, { preserveTailTurns });
  if (older.status === "ok") return { kind: "inter-turn", range: older.range };
  const reply = activeBranchMessages(messages, selections).findLast(isAssistantMessage);
  const gate = reply && evaluateIntraTurnGate(reply.messageData);
  if (reply && gate?.status === "ok")
    return { kind: "intra-turn", messageId: reply.id, covered: gate.covered };
  // "nothing-new" is the one gate status passed on. For others, such as "trivial", the caller gets
  // the reason why the older turns didn't qualify.
  return { kind: gate?.status === "nothing-new" ? "nothing-new" : older.status };
}
