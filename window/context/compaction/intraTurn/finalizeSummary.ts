/*
 * Completes the text of a partial summary with data taken from the reply itself, for both the
 * model's and the mechanical version. It lists the written files before the text, and works out
 * the cut, the covered calls and the transcript entries that belong to them. What an existing
 * summary covers is always kept, so coverage can grow but not shrink.
 */
import { type AssistantMessage, isAssistantMessage } from "../../../chat";
import { countTextUnitsBefore, toolCallIdsBeforeUnit } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex } from "../../budget/intraTurnCut";
import { collectToolCallsFromMessages } from "../registry/collectToolCalls";
import { mergeArtifactRegistry } from "../registry/mergeArtifactRegistry";
import { renderArtifactRegistry } from "../registry/registryText";
import { buildCondensedTranscript, mergeTranscriptEntries } from "../summaryText/condensedTranscript";
import type { IntraTurnStart, IntraTurnSummaryText } from "../types";
import { joinParts } from "../workingRules/workingRules";
import type { TurnPart } from "./splitTurn";

/** Adds to a summary what the window knows for certain: the written files and the covered tool calls. */
export function finalizeIntraTurnSummary(
  text: string,
  { cut: newCut, coveredIds: expanded }: TurnPart,
  request: IntraTurnStart,
): IntraTurnSummaryText {
  const message = replyOf(request);
  const { messageData: data } = message;
  // Only calls in the covered part count here; files written later in the reply are still visible
  // there.
  const writes = collectToolCallsFromMessages([message]).filter(({ toolCallId }) =>
    expanded.includes(toolCallId),
  );
  const registry = renderArtifactRegistry(
    mergeArtifactRegistry(writes, { priorText: request.priorSummaryText, projectRoot: request.projectPath }),
  );
  const current = data.intraTurnSummary;
  // Takes the later of the two cuts: with a new cut of 6 and an existing one at 9, the result is
  // 9, and the ids below are collected up to unit 9.
  const cutSegmentIndex = Math.max(newCut, current ? resolveIntraTurnCutIndex(data, current) : 0);
  // The set removes ids that occur in more than one source and keeps the order in which they first
  // appear.
  const coveredToolCallIds = [
    ...new Set([
      ...(current?.coveredToolCallIds ?? []),
      ...toolCallIdsBeforeUnit(data, cutSegmentIndex),
      ...expanded,
    ]),
  ];
  const covered = new Set(coveredToolCallIds);
  const entries = buildCondensedTranscript([message], { skipAlreadyCondensed: true });
  return {
    success: true,
    text: joinParts(registry, text),
    coveredToolCallIds,
    cutSegmentIndex,
    cutTextSegmentCount: countTextUnitsBefore(data, cutSegmentIndex),
    condensedTranscript: mergeTranscriptEntries(
      request.priorCondensedTranscript,
      entries.filter(({ toolCallId }) => covered.has(toolCallId)),
    ),
  };
}

/**
 * Throws for any message that isn't a reply. Both builders call it inside a try, so the error
 * reaches their callers as a failed result.
 */
export function replyOf({ message }: IntraTurnStart): AssistantMessage {
  if (!isAssistantMessage(message)) throw new Error("Only a reply can be summarised in part");
  return message;
}
