/*
 * Summarises one message, either by taking its text as it is or by asking a model. The estimated
 * tokens of the text decide which. Replies and other messages get different prompts; the request
 * runs without tools, and headings without content are removed from the answer. Failures don't
 * reject: they come back with an empty summary that is marked as failed and holds the error.
 */
import type { ChatMessage, MessageSummary, ModelPreset, ProviderMessage } from "../../../../contract";
import { halveTokenBudget } from "../../../catalogue";
import { isAssistantMessage } from "../../../chat";
import { estimateTextTokens } from "../../budget/textEstimates";
import { startLLMRequest } from "../../client/request/startLLMRequest";
import { getChatTextContent } from "../../prompt/text/messageText";
import type { BranchSelections } from "../../prompt/types";
import { toError } from "../summarizer/callCompactionModel";
import { assertSummarizerFit } from "../summarizer/summarizerFit";
import type { OnProgress } from "../types";
import { ASSISTANT_SYSTEM_PROMPT, buildUserSummaryPrompt, USER_SYSTEM_PROMPT } from "./messageSummaryPrompts";
import { replySummaryContent } from "./replyContent";

/** Shorter messages are their own summary. */
const SHORT_MESSAGE = 100;

interface MessageSummaryRequest {
  message: ChatMessage;
  modelPreset: ModelPreset;
  branchSelections?: BranchSelections | null;
  onProgress?: OnProgress;
}

type MessageSummaryResult =
  { success: true; summary: MessageSummary } | { success: false; error: string; summary: MessageSummary };

async function summarizeMessage(request: MessageSummaryRequest): Promise<MessageSummaryResult> {
  const { message, modelPreset, branchSelections, onProgress } = request;
  const generatedAt = new Date().toISOString();
  // An empty model_id falls back to the model's name too.
  const modelUsed = modelPreset.model_id || modelPreset.model;
  try {
    onProgress?.("Preparing message for summarization...");
    const original = getChatTextContent(message, branchSelections);
    const originalTokens = estimateTextTokens(original);
    // The limit is in estimated tokens: 99 is short, 100 goes to the model. An empty message is
    // short as well and gives an empty summary.
    const isShort = originalTokens < SHORT_MESSAGE;
    const text = isShort ? original : await askForSummary(request, original);
    if (!isShort) onProgress?.("Summary generated successfully");
    const summary: MessageSummary = {
      text,
      generatedAt,
      modelUsed: isShort ? "none (too short)" : modelUsed,
      originalTokens,
      summaryTokens: estimateTextTokens(text),
      status: "complete",
    };
    return { success: true, summary };
  } catch (failure) {
    const error = failure instanceof Error ? failure.message : "Unknown error";
    // The counts are 0 even if the original had been measured before the failure.
    const nothing = { text: "", generatedAt, modelUsed, originalTokens: 0, summaryTokens: 0 };
    return { success: false, error, summary: { ...nothing, status: "failed", error } };
  }
}

async function askForSummary(
  { message, modelPreset, onProgress }: MessageSummaryRequest,
  text: string,
): Promise<string> {
  // The text passed in is used for messages that aren't replies. A reply's content is built anew
  // from the message, since it may hold tool calls and pictures. An undefined visionEnabled counts
  // as no vision.
  const messages: ProviderMessage[] = isAssistantMessage(message)
    ? [
        { role: "system", content: ASSISTANT_SYSTEM_PROMPT },
        { role: "user", content: replySummaryContent(message, modelPreset.visionEnabled === true) },
      ]
    : [
        { role: "system", content: USER_SYSTEM_PROMPT },
        { role: "user", content: buildUserSummaryPrompt(text) },
      ];
  onProgress?.("Generating summary...");
  // Comes before the request, so an error thrown here costs no model call.
  assertSummarizerFit("perMessage", messages, modelPreset);
  // The halved limit goes into a copy of the preset; the caller's preset keeps its own.
  const max_completion_tokens = halveTokenBudget(modelPreset.max_completion_tokens);
  const handle = await startLLMRequest({
    modelPreset: { ...modelPreset, max_completion_tokens },
    messages,
    disableTools: true,
  });
  // The error is wrapped in an object so that even an undefined or empty one is noticed below.
  let reported: { error: unknown } | undefined;
  handle.onError((error) => {
    reported = { error };
  });
  const answer = await handle.response();
  // A failed call answers too, with whatever had come.
  if (reported) throw toError(reported.error);
  // Removes a heading only when "none" is all it says: "ACTIONS: none" goes, "ACTIONS: none
  // needed" stays.
  return answer.text
    .trim()
    .split("\n")
    .filter((line) => !/^\s*(?:FILES|ACTIONS|OUTCOME|DECISION)\s*:\s*none\s*$/i.test(line))
    .join("\n")
    .trim();
}

/** Summaries of single messages. */
export const MessageSummarizer = {
  summarizeMessage,
};
