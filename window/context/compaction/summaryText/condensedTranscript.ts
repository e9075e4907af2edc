/*
 * Turns the tool calls in assistant messages into short entries with the tool's name, its
 * summarised arguments and a brief result. The entries of a message are computed once and cached,
 * then buildCondensedTranscript joins them across messages and removes repeated calls. Entries
 * stored in earlier summaries can be read with priorTranscript and joined with new ones by
 * mergeTranscriptEntries. The order of the calls is kept throughout.
 */
import {
  type ChatMessage,
  type CondensedTranscriptEntry,
  splitNews,
  type ToolEventContent,
} from "../../../../contract";
import { type AssistantMessage, isAssistantMessage, isCompactMessage } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { iterateContextUnits } from "../../budget/contextUnits";
import { readCall } from "../../prompt/history/toolEvents";
import { isExplorationTool } from "../../tools/explorationTools";
import { isFileWriteToolName } from "../../tools/touchedPaths";
import { summarizeToolInput } from "./toolCallSummaries";

/** Records the tool calls that a summary replaces. */

interface RecordedCall {
  entry: CondensedTranscriptEntry;
  /** whether prompts already show the call in a short form */
  isCondensed: boolean;
}

/**
 * The message object itself is the key, so entries disappear along with their message. A message
 * changed in place would keep its old entries, so new content needs a new object.
 */
const transcripts = new WeakMap<AssistantMessage, RecordedCall[]>();

function callsOf(message: AssistantMessage): RecordedCall[] {
  const known = transcripts.get(message);
  if (known) return known;
  // Only units that end on a tool result count, so a call that is still waiting for its result
  // isn't recorded or cached from such a unit.
  const calls = [...iterateContextUnits(message.messageData)]
    .flatMap((unit) => (unit.endsOnToolResult ? unit.toolEvents : []))
    .map((event) => ({
      entry: toEntry(event),
      isCondensed: isExplorationTool(event.toolName, event.evicted),
    }));
  transcripts.set(message, calls);
  return calls;
}

function toEntry(event: ToolEventContent): CondensedTranscriptEntry {
  const { toolName: name = "unknown", toolCallId, payload } = event;
  const { short, whole, isError } = readCall(event);
  const [brief] = splitNews(short);
  // A write that worked is recorded only as "created" or "edited". A failed write is treated like
  // other failures and keeps its brief error.
  const isWrite = isFileWriteToolName(name) && !isError;
  const result = whole.includes("successfully created") ? "created" : "edited";
  return {
    toolName: name,
    toolCallId,
    args: summarizeToolInput(name, payload?.args ?? {}),
    result: isWrite ? result : isError ? `failed: ${brief}` : brief,
  };
}

export function buildCondensedTranscript(
  messages: readonly ChatMessage[],
  { skipAlreadyCondensed = false }: { skipAlreadyCondensed?: boolean } = {},
): CondensedTranscriptEntry[] {
  const calls = messages.flatMap((message) => (isAssistantMessage(message) ? callsOf(message) : []));
  // A Map keeps the last value for a key, so reversing the list makes the earliest call win. For
  // calls A1, B, A2, where A1 and A2 share an id, the map holds A1 and B, and the filter below
  // drops A2 without changing the order.
  const first = new Map(
    calls.map((call) => [call.entry.toolCallId, call]).reverse() as [string, RecordedCall][],
  );
  const distinct = calls.filter((call) => first.get(call.entry.toolCallId) === call);
  if (!skipAlreadyCondensed) return distinct.map(({ entry }) => entry);
  const retained = distinct.filter(({ isCondensed }) => !isCondensed);
  logger.info(
    LogCategory.CHAT,
    `[CondensedTranscript] retained=${retained.length} skippedAlreadyCondensed=${distinct.length - retained.length}`,
  );
  return retained.map(({ entry }) => entry);
}

/** Joins two records. If both contain a call, the first entry is kept. */
export const mergeTranscriptEntries = (
  first: readonly CondensedTranscriptEntry[] = [],
  second: readonly CondensedTranscriptEntry[] = [],
): CondensedTranscriptEntry[] => {
  const ids = new Set<string>();
  return [...first, ...second].filter(({ toolCallId }) => {
    // An entry without an id is dropped, since it can't be told apart from others. Repeats within
    // one list are removed as well.
    const isNew = Boolean(toolCallId) && !ids.has(toolCallId);
    ids.add(toolCallId);
    return isNew;
  });
};

/** The records in the summaries among these messages. */
export const priorTranscript = (messages: readonly ChatMessage[]): CondensedTranscriptEntry[] =>
  messages.filter(isCompactMessage).flatMap(({ messageData }) => messageData.condensedTranscript ?? []);
