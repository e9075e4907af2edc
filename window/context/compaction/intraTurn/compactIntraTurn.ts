/*
 * Summarises the older part of a reply with a model, and tries again with a smaller part when the
 * input is too long. Each pass splits the reply, builds a prompt, asks the model, cleans the
 * answer, merges in the earlier working rules and hands the text on to be completed with files and
 * covered calls. The passes share nothing but the fraction, which shrinks from one to the next.
 * Errors of other kinds end the loop at once and come back as a failed result.
 */
import { logChatDiagnostic } from "../../../core";
import { DEFAULT_COVER_FRACTION } from "../../budget/intraTurnCut";
import { callCompactionModel } from "../summarizer/callCompactionModel";
import { dropEmptySummarySections, stripCodeChangesTables } from "../summarizer/cleanSummary";
import { SummarizerFitError, summarizerInputBudget } from "../summarizer/summarizerFit";
import { INTRA_TURN_SUMMARIZER_PROMPT } from "../summarizer/summarizerPrompts";
import type { IntraTurnRequest, IntraTurnResult } from "../types";
import { describeMerge, mergeWorkingRules } from "../workingRules/mergeWorkingRules";
import { finalizeIntraTurnSummary, replyOf } from "./finalizeSummary";
import { buildIntraTurnSummarizerPrompt } from "./intraTurnPrompt";
import { splitTurn } from "./splitTurn";

const MOST_PASSES = 4;
const LEAST_FRACTION = 0.2;

/**
 * Recognises an overflow by its class or by its message, since not every overflow has to arrive as
 * a SummarizerFitError.
 */
const isOverflow = (error: unknown): boolean =>
  error instanceof SummarizerFitError ||
  (error instanceof Error && /SummarizerOverflow|exceeds usable window/i.test(error.message));

/**
 * Lets a model summarise the older part of one long reply, and returns the summary or an error. If that part is too
 * long for the model, the summary covers less.
 */
export async function compactIntraTurn(request: IntraTurnRequest): Promise<IntraTurnResult> {
  let fraction = request.coverFraction ?? DEFAULT_COVER_FRACTION;
  let overflow = "";
  for (let pass = 1; pass <= MOST_PASSES; pass++) {
    try {
      // The await matters: without it a rejection would leave this function without passing
      // through the catch. A failed result that is returned, not thrown, isn't tried again.
      return await summarizePart(request, fraction);
    } catch (error) {
      const message = error instanceof Error ? error.message : "Unknown error";
      if (!isOverflow(error)) return { success: false, error: message };
      overflow = message;
    }
    // Halves the part down to the least fraction. From 0.8 the passes use 0.8, 0.4 and 0.2, then
    // stop because the fraction can't shrink; from 1 they use 1, 0.5, 0.25 and 0.2. A start at or
    // below 0.2 gets one pass.
    const smaller = Math.max(LEAST_FRACTION, fraction / 2);
    if (smaller >= fraction) break;
    fraction = smaller;
  }
  return { success: false, error: overflow };
}

async function summarizePart(request: IntraTurnRequest, fraction: number): Promise<IntraTurnResult> {
  const { compactionModelPreset: preset, priorSummaryText, seedWorkingRulesText, onProgress } = request;
  const reply = replyOf(request);
  const part = splitTurn(
    reply.messageData,
    fraction,
    request.priorCutSegmentIndex,
    request.protectedToolCallIds,
  );
  // With an earlier summary the work goes on even if no call lies before the cut.
  if (part.coveredIds.length === 0 && !priorSummaryText)
    return { success: false, error: "No tool events to summarize" };
  onProgress?.("Formatting intra-turn tool events for compaction...");
  const prompt = buildIntraTurnSummarizerPrompt(reply, { ...part, priorSummaryText, seedWorkingRulesText });
  if (!prompt) return { success: false, error: "No renderable tool events in range" };

  onProgress?.("Generating intra-turn summary...");
  const answer = await callCompactionModel({
    prompt,
    systemPrompt: INTRA_TURN_SUMMARIZER_PROMPT,
    preset,
    path: "intraTurn",
    budget: summarizerInputBudget(preset, request.mainModelPreset, request.sessionId),
    onProgress,
    signal: request.signal,
  });
  // The earlier summary is the source of older rules, and the seed text is used only when that
  // summary is missing or empty.
  const merged = mergeWorkingRules(
    stripCodeChangesTables(dropEmptySummarySections(answer)),
    priorSummaryText || seedWorkingRulesText || "",
  );
  logChatDiagnostic(describeMerge(merged.stats));
  onProgress?.("Intra-turn compaction completed");
  return finalizeIntraTurnSummary(merged.text, part, request);
}
