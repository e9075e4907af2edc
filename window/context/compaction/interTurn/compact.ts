/*
 * Asks a model to summarise older messages and builds the chat node that can replace them. The
 * messages are formatted and cut to the summariser's budget, and from then on only those that were
 * kept are used, so the node covers what the model has read. What must not depend on the model's
 * wording, the list of written files and the working rules, is taken from the messages and joined
 * to the cleaned answer. A failure on the way becomes an error result.
 */
import type { ChatMessage } from "../../../../contract";
import { isAssistantMessage, isCompactMessage } from "../../../chat";
import { logChatDiagnostic } from "../../../core";
import { estimateTextTokens } from "../../budget/textEstimates";
import { mapInSlices } from "../../pacing";
import { filesWrittenBy, mergeWrittenFiles } from "../registry/mergeArtifactRegistry";
import { renderArtifactRegistry } from "../registry/registryText";
import { callCompactionModel } from "../summarizer/callCompactionModel";
import { dropEmptySummarySections, stripCodeChangesTables } from "../summarizer/cleanSummary";
import { summarizerInputBudget } from "../summarizer/summarizerFit";
import {
  buildConversationOverviewPrompt,
  INTER_TURN_SUMMARIZER_PROMPT,
} from "../summarizer/summarizerPrompts";
import {
  buildCondensedTranscript,
  mergeTranscriptEntries,
  priorTranscript,
} from "../summaryText/condensedTranscript";
import type { CompactRequest, CompactResult } from "../types";
import { joinParts, latestWorkingRules, replaceWorkingRules } from "../workingRules/workingRules";
import { textLengthOf, tokensOfTexts } from "./compactableRange";
import { createCompactNode, measureCompaction } from "./createCompactNode";
import { fitSummaryInput, joinSummaryInput } from "./fitSummaryInput";
import { formatMessageForSummary } from "./summaryInput";

/** Lets a model summarise older turns, and returns the summary or an error. It stores nothing. */
export async function compact(request: CompactRequest): Promise<CompactResult> {
  try {
    // The await is needed: without it, a rejected promise would pass this try block, and the
    // caller would get an exception in place of an error result.
    return await summarize(request);
  } catch (error) {
    const message = error instanceof Error ? error.message : "Unknown error";
    return { success: false, error: message };
  }
}

async function summarize(request: CompactRequest): Promise<CompactResult> {
  const { sessionId, projectPath, branchSelections, compactionModelPreset: preset, onProgress } = request;
  onProgress?.("Formatting messages for compaction...");
  // The same budget limits the input here and goes along with the model call, so the two can't
  // disagree about what fits.
  const budget = summarizerInputBudget(preset, request.mainModelPreset, sessionId);
  const read = await mapInSlices(request.messages, (message) => ({
    message,
    text: formatMessageForSummary(message, branchSelections),
  }));
  const input = fitSummaryInput(read, preset, budget);
  // Everything below must use this list and not request.messages. If only m3 and m4 of four
  // messages fit, a node made from the request would also replace m1 and m2, which the model never
  // saw.
  const messages = input.map(({ message }) => message);

  onProgress?.("Generating summary...");
  const answer = await callCompactionModel({
    prompt: buildConversationOverviewPrompt(joinSummaryInput(input)),
    systemPrompt: INTER_TURN_SUMMARIZER_PROMPT,
    preset,
    path: "compact",
    budget,
    onProgress,
    signal: request.signal,
  });
  // The answer is cleaned before the rules are put in, so the cleaning can't touch them. The list
  // of files goes on top.
  const compactText = joinParts(
    await renderWrittenFiles(messages, projectPath),
    withWorkingRules(stripCodeChangesTables(dropEmptySummarySections(answer)), messages),
  );

  // Measures the messages with their tool calls and results, not the text prepared for the
  // summariser. 1000 tokens that become 250 give 750 saved and a ratio of 0.25. A summary longer
  // than its source gives a negative saving.
  const lengths = await mapInSlices(messages, (message) => textLengthOf(message, branchSelections));
  const transcripts = await mapInSlices(messages, (message) => buildCondensedTranscript([message]));
  const metrics = measureCompaction(tokensOfTexts(lengths), estimateTextTokens(compactText));
  // The transcript joins the entries that earlier summaries carried with those of the messages
  // read now. Without the earlier ones, calls would drop out of the record with the second
  // summary.
  const compactMessage = createCompactNode({
    compactText,
    messages,
    branchSelections,
    metrics,
    modelUsed: preset.model_id || preset.model,
    condensedTranscript: mergeTranscriptEntries(priorTranscript(messages), transcripts.flat()),
  });
  onProgress?.("Compaction completed successfully");
  return { success: true, compactMessage, metrics };
}

/**
 * Rules found in the messages replace the model's own section, so "R1: Use tabs." stays even if
 * the model wrote "Use some tabs.". Without earlier rules, the section that the model wrote is
 * kept.
 */
function withWorkingRules(text: string, messages: readonly ChatMessage[]): string {
  const rules = latestWorkingRules(messages);
  logChatDiagnostic(`[working-rules] inter-turn compact carried=${rules.length}`);
  return rules.length > 0 ? replaceWorkingRules(text, rules) : text;
}

/** The summary that a message contains, or "". A reply can begin with a summary of its own. */
function summaryIn(message: ChatMessage): string {
  if (isCompactMessage(message)) return message.messageData.compactText.trim();
  return (isAssistantMessage(message) && message.messageData.intraTurnSummary?.text.trim()) || "";
}

async function renderWrittenFiles(messages: readonly ChatMessage[], projectRoot?: string): Promise<string> {
  const files = (await mapInSlices(messages, filesWrittenBy)).flat();
  // Files written in messages that were summarised before are known only from those summaries, so
  // their texts are read along with the new writes.
  const priorText = messages.map(summaryIn).filter(Boolean).join("\n\n");
  return renderArtifactRegistry(mergeWrittenFiles(files, { priorText, projectRoot }));
}
