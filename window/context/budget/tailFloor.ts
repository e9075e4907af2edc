/*
 * Works out which tool results at the end of a reply are held back from summarising. A quarter of
 * the usable window becomes the budget, and the reply's answered calls are then walked from newest
 * to oldest until that budget is used up. Evicted and already summarised results take no part.
 */
import type { AssistantMessageData } from "../../../contract";
import { toolResultPayloadToText } from "../tools/payloadText";
import { CONTEXT_RECOVERY_TOOL } from "./contextRecovery";
import { estimateToolCallTokens, latestToolRunIds } from "./contextUnits";
import { collectToolCallsOfMessage } from "./toolCalls";
import type { TailFloor } from "./types";

const SHARE_OF_WINDOW = 0.25;
const LATEST_CALLS = 4;

export const tailFloorBudget = (usableWindow: number | null | undefined): TailFloor | undefined =>
  usableWindow && usableWindow > 0 ? { budgetTokens: Math.floor(SHARE_OF_WINDOW * usableWindow) } : undefined;

/** Selects the newest tool results that fit `floor`. The model still uses them, so they aren't summarised. */
export function selectTailFloorToolCallIds(
  data: AssistantMessageData,
  floor?: TailFloor | null,
): ReadonlySet<string> {
  const kept = new Set<string>();
  if (!floor || !(floor.budgetTokens > 0)) return kept;
  const covered = new Set(data.intraTurnSummary?.coveredToolCallIds);
  const eligible = collectToolCallsOfMessage(data).filter(
    ({ toolCallId, toolName, evicted }) =>
      !evicted && !covered.has(toolCallId) && toolName !== CONTEXT_RECOVERY_TOOL,
  );
  // Built before the loop, because `reverse()` below turns `eligible` round in place and
  // `slice(-LATEST_CALLS)` would then pick the oldest calls.
  const candidates = new Set([
    ...latestToolRunIds(data),
    ...eligible.slice(-LATEST_CALLS).map(({ toolCallId }) => toolCallId),
  ]);
  let size = 0;
  for (const { toolCallId, toolName, args, resultPayload } of eligible.reverse()) {
    if (!candidates.has(toolCallId)) continue;
    size += estimateToolCallTokens(toolName ?? "unknown", args, toolResultPayloadToText(resultPayload));
    // Ends the walk rather than skipping one call: with a budget of 100 and sizes 60, 50 and 10,
    // only the newest is kept.
    if (size > floor.budgetTokens) break;
    kept.add(toolCallId);
  }
  return kept;
}
