import type { AssistantMessageData } from "../../../../contract";
import { toolCallIdsBeforeUnit } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex, selectIntraTurnContentSplit } from "../../budget/intraTurnCut";

/** The part of a reply that the next summary will cover. */
export interface TurnPart {
  /** the number of units that the previous summary covers; `cut` is counted in units too */
  start: number;
  cut: number;
  /** the ids of all calls before the cut */
  coveredIds: string[];
}

/** Chooses the part to summarise. It never ends before the previous summary's end. */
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
