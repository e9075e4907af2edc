import type { AssistantMessageData } from "../../../../contract";
import { toolCallIdsBeforeUnit } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex, selectIntraTurnContentSplit } from "../../budget/intraTurnCut";

/** The part of a reply that the next summary is to cover. */
export interface TurnPart {
  /** where the summary so far ends; both places count units */
  start: number;
  cut: number;
  /** all calls before the cut */
  coveredIds: string[];
}

/** A summary never goes back behind the one before it. */
export function splitTurn(
  data: AssistantMessageData,
  coverFraction: number,
  priorCut?: number,
  protectedIds?: ReadonlySet<string>,
): TurnPart {
  const summary = data.intraTurnSummary;
  const start = summary
    ? resolveIntraTurnCutIndex(data, summary)
    : Number.isFinite(priorCut)
      ? Math.max(0, Math.floor(priorCut as number))
      : 0;
  const split = selectIntraTurnContentSplit(data, coverFraction, start, protectedIds);
  const cut = Math.max(split.cutSegmentIndex, start);
  return { start, cut, coveredIds: toolCallIdsBeforeUnit(data, cut) };
}
