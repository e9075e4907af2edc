/*
 * Builds a partial summary of a reply from its tool call lines, with no model call. It splits the
 * reply in the same way as the model's version, keeps the bracketed lines of that part, and puts
 * the earlier summary or the seed rules beside them. Errors come back as a failed result.
 */
import { DEFAULT_COVER_FRACTION } from "../../budget/intraTurnCut";
import { formatAssistantSegmentsForSummary } from "../interTurn/summaryInput";
import { stripArtifactRegistry } from "../registry/registryText";
import type { IntraTurnResult, IntraTurnStart } from "../types";
import { joinParts } from "../workingRules/workingRules";
import { finalizeIntraTurnSummary, replyOf } from "./finalizeSummary";
import { splitTurn } from "./splitTurn";

/** Matches a line in brackets, which describes a tool call or an edit. */
const ONE_LINER = /^\[[^\]]+?:/;

/** Creates a summary without a model, for when none is available. It has one line for each tool call. */
export function buildMechanicalIntraTurnSummary(request: IntraTurnStart): IntraTurnResult {
  const {
    priorSummaryText = "",
    seedWorkingRulesText = "",
    coverFraction = DEFAULT_COVER_FRACTION,
  } = request;
  try {
    const reply = replyOf(request);
    const part = splitTurn(
      reply.messageData,
      coverFraction,
      request.priorCutSegmentIndex,
      request.protectedToolCallIds,
    );
    // An earlier summary is reason enough to go on without calls, since its text has to be carried
    // over.
    if (part.coveredIds.length === 0 && !priorSummaryText)
      return { success: false, error: "No tool events for mechanical intra-turn" };
    // The formatted parts are separated by blank lines, so splitting there gives them back, and
    // the filter drops the prose. "[Read: a.ts]" stays; "[done] next: test" goes, because its
    // bracket closes before the colon.
    const lines = formatAssistantSegmentsForSummary(reply, {
      segmentStart: part.start,
      segmentEnd: part.cut,
      coveredToolCallIds: new Set(part.coveredIds),
    })
      .split("\n\n")
      .filter((line) => ONE_LINER.test(line.trim()));
    // The registry is taken out here because the finishing step merges it from the request's own
    // copy and prints it again.
    const prior = stripArtifactRegistry(priorSummaryText.trim());
    // The seed rules are included only when no earlier summary text is left.
    const text = joinParts(
      "[Mechanical Intra-Turn Compact — summarizer unavailable or over budget]",
      prior && `[Previous intra-turn summary]:\n${prior}`,
      lines.join("\n") || "(no tool one-liners in covered range)",
      prior ? "" : seedWorkingRulesText.trim(),
    );
    return finalizeIntraTurnSummary(text, part, request, true);
  } catch (error) {
    const message = error instanceof Error ? error.message : "Unknown error";
    return { success: false, error: `Mechanical intra-turn compaction failed: ${message}` };
  }
}
