/*
 * Builds a compact message from the chat by plain text rules, with no model call. The messages are
 * first described as one text, whose estimated tokens are compared with those of the original
 * range, and both go into the new node together with the merged transcript. Anything thrown on the
 * way becomes a failed result, so callers check `success` and need no catch of their own.
 */
import type { ChatMessage } from "../../../../contract";
import { isCompactMessage } from "../../../chat";
import { estimateTextTokens } from "../../budget/textEstimates";
import { getChatTextContent } from "../../prompt/text/messageText";
import type { BranchSelections } from "../../prompt/types";
import { filesWrittenBy, mergeWrittenFiles } from "../registry/mergeArtifactRegistry";
import { renderArtifactRegistry, stripArtifactRegistry } from "../registry/registryText";
import {
  buildCondensedTranscript,
  mergeTranscriptEntries,
  priorTranscript,
} from "../summaryText/condensedTranscript";
import type { CompactRequest, CompactResult } from "../types";
import {
  joinParts,
  latestWorkingRules,
  renderWorkingRules,
  replaceWorkingRules,
} from "../workingRules/workingRules";
import { estimateRangeTokens } from "./compactableRange";
import { createCompactNode, measureCompaction } from "./createCompactNode";

/**
 * Counts the message text alone; the label before it and the ellipsis after it come on top.
 */
const LONGEST_LINE = 240;

/** Creates a summary without a model, for when none is available. It has one line for each message. */
export function buildMechanicalCompact({
  messages,
  branchSelections,
}: Pick<CompactRequest, "messages" | "branchSelections">): CompactResult {
  if (messages.length === 0) return { success: false, error: "No messages for mechanical compact" };
  try {
    const compactText = describeMessages(messages, branchSelections);
    const metrics = measureCompaction(
      estimateRangeTokens(messages, branchSelections),
      estimateTextTokens(compactText),
    );
    // The transcript entries of earlier compactions are merged with those of the present messages,
    // so they carry over into the new node.
    const compactMessage = createCompactNode({
      compactText,
      messages,
      branchSelections,
      metrics,
      modelUsed: "mechanical",
      condensedTranscript: mergeTranscriptEntries(
        priorTranscript(messages),
        buildCondensedTranscript(messages),
      ),
    });
    return { success: true, compactMessage, metrics };
  } catch (error) {
    const message = error instanceof Error ? error.message : "Unknown error";
    return { success: false, error: `Mechanical compaction failed: ${message}` };
  }
}

/**
 * Earlier summaries come first and the other messages after them, wherever they stood in the chat.
 * The working rules close the text.
 */
function describeMessages(messages: readonly ChatMessage[], selections: BranchSelections): string {
  const rules = latestWorkingRules(messages);
  // If rules were found, they are emptied in each earlier summary, because they are printed once
  // at the end. The empty texts are filtered out last, since a summary can become empty by this
  // step.
  const earlier = messages
    .filter(isCompactMessage)
    .map(({ messageData }) => messageData.compactText.trim())
    .map((text) => (rules.length > 0 ? replaceWorkingRules(text, []) : text))
    .filter(Boolean);
  const lines = messages
    .filter((message) => !isCompactMessage(message))
    .map((message) => {
      const text = getChatTextContent(message, selections, { excludeToolContent: true }).trim();
      // A text of 300 characters is shown as its first 240 and an ellipsis; one of exactly 240 is
      // shown whole.
      const shown = text.length > LONGEST_LINE ? `${text.slice(0, LONGEST_LINE)}…` : text;
      return `[${message.isUser ? "User" : "Assistant"} ${message.id}]: ${shown || "(empty)"}`;
    });
  // Keeps the file registries of the earlier summaries in place. The merge below reads them from
  // here, and they are stripped only from the copy that is shown, so the files are listed once.
  const priorText = earlier.join("\n\n");
  return joinParts(
    renderArtifactRegistry(mergeWrittenFiles(messages.flatMap(filesWrittenBy), { priorText })),
    earlier.length > 0 ? `[Previous Summary]\n${stripArtifactRegistry(priorText)}` : "",
    "[Mechanical Compact — summarizer unavailable or over budget]",
    lines.join("\n"),
    renderWorkingRules(rules),
  );
}
