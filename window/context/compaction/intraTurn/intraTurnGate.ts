/*
 * Judges whether the older part of a reply is worth summarising, without changing the reply or
 * calling a model. It splits the content from the previous cut on, measures what a new summary
 * would add, and compares that with the estimated size of a summary. The figures are returned
 * along with the status, so a caller can see what the verdict rests on.
 */
import type { AssistantMessageData, IntraTurnSummary } from "../../../../contract";
import { listContextUnits } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex, selectIntraTurnContentSplit } from "../../budget/intraTurnCut";
import { estimateMessagesTokens } from "../../budget/messageEstimates";
import { intraTurnSummaryBlock } from "../summaryText/conversationSummaryBlock";
import type { IntraTurnGateStatus, IntraTurnGateVerdict } from "../types";

/** The approximate size of a first summary, in tokens. */
const SUMMARY_COST_FLOOR = 2000;

interface GateOptions {
  coverFraction?: number;
  protectedToolCallIds?: ReadonlySet<string>;
}

/** Whether a summary of the reply's older part would save more tokens than it takes. */
export function evaluateIntraTurnGate(
  data: AssistantMessageData,
  { coverFraction, protectedToolCallIds }: GateOptions = {},
): IntraTurnGateVerdict {
  const summary = data.intraTurnSummary;
  const priorCut = summary ? resolveIntraTurnCutIndex(data, summary) : 0;
  const {
    coveredToolCallIds: covered,
    coveredSize,
    cutSegmentIndex,
  } = selectIntraTurnContentSplit(data, coverFraction, priorCut, protectedToolCallIds);
  const known = new Set(summary?.coveredToolCallIds);
  // After an earlier summary, only the units between the old cut and the new one count, text as
  // well as tool calls. If the cut hasn't moved, the slice is empty and the sum is 0, which gives
  // "nothing-new".
  const newlyCoveredSize = summary
    ? listContextUnits(data)
        .slice(priorCut, cutSegmentIndex)
        .reduce((sum, { size }) => sum + size, 0)
    : coveredSize;
  const measured = {
    covered,
    coveredSize,
    newlyCoveredCount: covered.filter((id) => !known.has(id)).length,
    newlyCoveredSize,
    sizeToJudge: newlyCoveredSize,
    cutSegmentIndex,
    summaryCostFloor: summary ? costOfSummary(data) : SUMMARY_COST_FLOOR,
  };
  return { status: judge(measured, summary), ...measured };
}

/**
 * Uses the present summary's block as the measure for the next one, so it needs a reply that
 * already has a summary.
 */
const costOfSummary = (data: AssistantMessageData): number =>
  estimateMessagesTokens([{ role: "user", content: intraTurnSummaryBlock(data) }]);

function judge(
  {
    covered,
    newlyCoveredCount,
    newlyCoveredSize,
    sizeToJudge,
    summaryCostFloor,
  }: Omit<IntraTurnGateVerdict, "status">,
  summary: IntraTurnSummary | undefined,
): IntraTurnGateStatus {
  if (summary) {
    const coversNoMore =
      newlyCoveredCount === 0 && covered.length > 0 && covered.length <= summary.coveredToolCallIds.length;
    if (coversNoMore || newlyCoveredSize <= 0) return "nothing-new";
  } else {
    if (covered.length === 0) return "no-tool-content";
    if (covered.length === 1) return "trivial";
  }
  // A first summary over a size of 2000 is still "below-cost-floor", and 2001 is "ok". A size of 0
  // passes as "ok" here; with an earlier summary it was already turned away above.
  return sizeToJudge > 0 && sizeToJudge <= summaryCostFloor ? "below-cost-floor" : "ok";
}
