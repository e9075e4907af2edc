/*
 * Copies a chat message field by field, with new lists and objects in place of the original's.
 * copyMessage takes the fields that all messages share, and copyData then hands the data to one of
 * three copiers, chosen by the message's kind. Flat objects are spread, while deeper values go
 * through jsonCopy or cloneHistoryValue. Most fields are listed by name, so a field added to the
 * contract is missing from copies until it is listed here too.
 */
import type {
  AssistantMessageData,
  ChatMessage,
  CompactMessageData,
  CondensedTranscriptEntry,
  UserMessageData,
  UserMessageVariant,
} from "../../../contract";
import { cloneHistoryValue } from "../history/values";
import { isCompactMessage, isUserMessage } from "./messageKinds";

/** Copies a message for code that may change it. Only fields for prompts and views are copied. */
export function copyMessage(message: ChatMessage): ChatMessage {
  // A message without workflow state gets no such key. Otherwise the state is copied one level
  // deep, and just its snapshot and approved plan go deeper. A missing snapshot becomes null,
  // while a missing plan stays undefined.
  const { workflowState } = message;
  return {
    id: message.id,
    format_ver: message.format_ver,
    parent_id: message.parent_id,
    children_id: [...message.children_id],
    isUser: message.isUser,
    isCompact: message.isCompact,
    timestamp: new Date(message.timestamp),
    messageData: copyData(message),
    ...(workflowState && {
      workflowState: {
        ...workflowState,
        snapshot: jsonCopy(workflowState.snapshot) ?? null,
        approvedPlan: jsonCopy(workflowState.approvedPlan),
      },
    }),
  };
}

/**
 * The compact check comes first because the user check looks at isUser alone, so a message with
 * both flags is copied as compact. What passes neither check is taken as a reply.
 */
function copyData(message: ChatMessage): ChatMessage["messageData"] {
  if (isCompactMessage(message)) return copyCompactData(message.messageData);
  if (isUserMessage(message)) return copyUserData(message.messageData);
  return copyAssistantData(message.messageData as AssistantMessageData);
}

/**
 * Undefined stays undefined, so a missing transcript isn't turned into an empty one.
 */
const copyEntries = (entries: CondensedTranscriptEntry[] | undefined) =>
  entries?.map((entry) => ({ ...entry }));

/**
 * The range and the branch context must be present, as their fields are read without a check.
 */
function copyCompactData(data: CompactMessageData): CompactMessageData {
  const { compactedRange, branchContext } = data;
  return {
    compactText: data.compactText,
    condensedTranscript: copyEntries(data.condensedTranscript),
    compactedRange: {
      fromMessageId: compactedRange.fromMessageId,
      toMessageId: compactedRange.toMessageId,
      messageCount: compactedRange.messageCount,
      compactedMessageIds: [...compactedRange.compactedMessageIds],
    },
    branchContext: {
      activeBranchPath: [...branchContext.activeBranchPath],
      branchSelections: { ...branchContext.branchSelections },
    },
    metrics: { ...data.metrics },
    modelUsed: data.modelUsed,
    createdAt: data.createdAt,
  };
}

/**
 * The spread keeps fields that aren't named here, and the lines after it replace the lists and the
 * date it would share. A variant without a creation time gets the current time.
 */
const copyVariant = (variant: UserMessageVariant): UserMessageVariant => ({
  ...variant,
  ...(variant.images && { images: [...variant.images] }),
  ...(variant.fileAttachments && { fileAttachments: cloneHistoryValue(variant.fileAttachments) }),
  createdAt: variant.createdAt ? new Date(variant.createdAt) : new Date(),
});

/**
 * Missing variants become an empty record and missing images an empty list, but missing
 * attachments leave the key out.
 */
function copyUserData(data: UserMessageData): UserMessageData {
  return {
    variants: Object.fromEntries(
      Object.entries(data.variants ?? {}).map(([key, variant]) => [key, copyVariant(variant)]),
    ),
    images: [...(data.images ?? [])],
    ...(data.fileAttachments && { fileAttachments: data.fileAttachments.map((file) => ({ ...file })) }),
    isHidden: data.isHidden,
    toolResultForCallId: data.toolResultForCallId,
    modelLabel: data.modelLabel,
    messageSummary: data.messageSummary,
  };
}

/**
 * The && before a spread keeps a missing value missing, where a bare spread would turn undefined
 * into an empty object.
 */
function copyAssistantData(data: AssistantMessageData): AssistantMessageData {
  const { intraTurnSummary } = data;
  return {
    processingTime: data.processingTime,
    cost: data.cost && { ...data.cost },
    responseContent: jsonCopy(data.responseContent),
    fileSelectData: jsonCopy(data.fileSelectData),
    reasoningData: jsonCopy(data.reasoningData),
    rawContentBlocks: jsonCopy(data.rawContentBlocks),
    toolResults: jsonCopy(data.toolResults),
    stopReason: data.stopReason,
    errorMessage: data.errorMessage,
    retryMessage: data.retryMessage,
    explanationCost: data.explanationCost,
    discardedCost: data.discardedCost,
    discardedTokens: data.discardedTokens && { ...data.discardedTokens },
    isContinuation: data.isContinuation,
    modelType: data.modelType,
    modelLabel: data.modelLabel,
    isStreaming: data.isStreaming,
    cacheMetrics: data.cacheMetrics && { ...data.cacheMetrics },
    usage: data.usage && { ...data.usage },
    messageSummary: data.messageSummary && { ...data.messageSummary },
    rateLimitSnapshot: data.rateLimitSnapshot && { ...data.rateLimitSnapshot },
    intraTurnSummary: intraTurnSummary && {
      text: intraTurnSummary.text,
      ...(intraTurnSummary.coversEarlier && { coversEarlier: true as const }),
      coveredToolCallIds: [...intraTurnSummary.coveredToolCallIds],
      cutSegmentIndex: intraTurnSummary.cutSegmentIndex,
      cutTextSegmentCount: intraTurnSummary.cutTextSegmentCount,
      condensedTranscript: copyEntries(intraTurnSummary.condensedTranscript),
      createdAt: intraTurnSummary.createdAt,
    },
  };
}

/** Equals JSON.parse(JSON.stringify(value)), but doesn't copy the texts. */
function jsonCopy<T>(value: T): T {
  if (typeof value === "string" || typeof value === "boolean" || value === null) return value;
  // As in JSON, NaN and the infinities become null.
  if (typeof value === "number") return Number.isFinite(value) ? value : (null as T);
  if (typeof value !== "object") return undefined as T;
  // An item without a JSON form becomes null, so that later items keep their index: [1, undefined,
  // 2] gives [1, null, 2].
  if (Array.isArray(value)) return value.map((item) => jsonCopy(item) ?? null) as T;
  // A date becomes its ISO string here. In the loop below it would have no keys to copy and end as
  // an empty object.
  if ("toJSON" in value && typeof value.toJSON === "function") return jsonCopy(value.toJSON());
  const record: Record<string, unknown> = {};
  for (const key in value) {
    const copy = jsonCopy(value[key]);
    // The key is left out, as in JSON: {a: 1, b: undefined} gives {a: 1}.
    if (copy !== undefined) record[key] = copy;
  }
  return record as T;
}
