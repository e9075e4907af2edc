import type { ChatMessage, CondensedTranscriptEntry } from "../../../../contract";
import { type CompactMessage, computeActiveBranchPath, isCompactMessage } from "../../../chat";
import type { BranchSelections } from "../../prompt/types";
import type { CompactionMetrics } from "../types";

interface NewCompactNode {
  compactText: string;
  /** the messages that the summary replaces */
  messages: readonly ChatMessage[];
  branchSelections: BranchSelections;
  metrics: CompactionMetrics;
  modelUsed: string;
  condensedTranscript: CondensedTranscriptEntry[];
}

/** The ids of the messages that a message stands for. For a summary, these are the messages that it covers. */
const coveredBy = (message: ChatMessage): string[] =>
  isCompactMessage(message) ? message.messageData.compactedRange.compactedMessageIds : [message.id];

/** Creates the message that contains a summary. The store then moves it to the end of the shown branch. */
export function createCompactNode(node: NewCompactNode): CompactMessage {
  const { messages, branchSelections, condensedTranscript, ...data } = node;
  const ids = messages.flatMap(coveredBy);
  const now = new Date();
  return {
    id: crypto.randomUUID(),
    format_ver: "v2",
    parent_id: messages.at(-1)?.id ?? null,
    children_id: [],
    isUser: false,
    isCompact: true,
    timestamp: now,
    messageData: {
      ...data,
      ...(condensedTranscript.length > 0 && { condensedTranscript }),
      compactedRange: {
        fromMessageId: ids[0] ?? "",
        toMessageId: ids.at(-1) ?? "",
        messageCount: ids.length,
        compactedMessageIds: ids,
      },
      branchContext: {
        activeBranchPath: computeActiveBranchPath(messages, branchSelections),
        branchSelections: { ...branchSelections },
      },
      createdAt: now.toISOString(),
    },
  };
}

export function measureCompaction(originalTokens: number, compactTokens: number): CompactionMetrics {
  return {
    originalTokens,
    compactTokens,
    tokensSaved: originalTokens - compactTokens,
    compressionRatio: originalTokens > 0 ? compactTokens / originalTokens : 0,
  };
}
