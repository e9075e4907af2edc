/*
 * Lists the successful tool calls of assistant messages by joining three records: the tool events,
 * the model's own tool uses, and results that were stored outside the events. Events are read
 * first and in order, and calls known only from a tool use follow them. The list is stored for
 * each message data object, so callers share one array that they must not change.
 */
import { type AssistantMessageData, type ChatMessage, isRecord } from "../../../../contract";
import { isAssistantMessage } from "../../../chat";
import { iterateContextUnits, toolUsesById } from "../../budget/contextUnits";
import { jsonText } from "../../tools/jsonText";
import { isToolResultError } from "../../tools/toolErrors";
import { toolInputFilePath } from "../../tools/touchedPaths";

/** A tool call that succeeded. */
export interface CollectedToolCall {
  name: string;
  args: Record<string, unknown>;
  resultText?: string;
  toolCallId: string;
}

export const collectToolCallsFromMessages = (messages: readonly ChatMessage[]): CollectedToolCall[] =>
  messages.flatMap((message) => (isAssistantMessage(message) ? callsOf(message.messageData) : []));

/**
 * The key is the data object itself, so a change made in place would go unnoticed. Weak keys let a
 * list go together with its message.
 */
const callLists = new WeakMap<AssistantMessageData, CollectedToolCall[]>();

function callsOf(data: AssistantMessageData): CollectedToolCall[] {
  const known = callLists.get(data);
  if (known) return known;
  const calls = readCalls(data);
  callLists.set(data, calls);
  return calls;
}

const asText = (value: unknown): string => (typeof value === "string" ? value : jsonText(value ?? ""));

/** Reads results that were stored outside the events, by the id of their call. */
function readStoredResults(data: AssistantMessageData) {
  const texts = new Map<string, string>();
  const failed = new Set<string>();
  // Some providers return results among the other blocks of their answer.
  const rawResults = (data.rawContentBlocks ?? []).filter(
    (block) => (block.type as string) === "tool_result",
  );
  for (const stored of [...(data.toolResults ?? []), ...rawResults] as Record<string, unknown>[]) {
    const id = String(stored.tool_use_id);
    // The first text for an id wins, so toolResults take precedence over the raw blocks. For a
    // failure, one mark in either list is enough.
    if (!texts.has(id)) texts.set(id, asText(stored.content));
    if (stored.is_error === true) failed.add(id);
  }
  return { texts, failed };
}

function readCalls(data: AssistantMessageData): CollectedToolCall[] {
  const uses = toolUsesById(data);
  const { texts, failed } = readStoredResults(data);
  const calls: CollectedToolCall[] = [];
  const seen = new Set<string>();
  for (const unit of iterateContextUnits(data))
    for (const { toolCallId, toolName, payload } of unit.endsOnToolResult ? unit.toolEvents : []) {
      if (seen.has(toolCallId)) continue;
      // The id is noted before the check for failure. Otherwise the loop over the tool uses below
      // could add a call whose event says that it failed.
      seen.add(toolCallId);
      if (isToolResultError(payload) || failed.has(toolCallId)) continue;
      const use = uses.get(toolCallId);
      // The stored text is used only if both fields are null or undefined. An empty result still
      // counts as a result.
      const result = payload?.result ?? payload?.raw;
      calls.push({
        name: toolName || use?.name || "unknown",
        args: chooseArgs(payload?.args, use?.input),
        resultText: result === undefined || result === null ? texts.get(toolCallId) : asText(result),
        toolCallId,
      });
    }
  // These calls have no result event, so their arguments and text come from the tool use and the
  // stored results alone.
  for (const { id, name, input } of uses.values())
    if (!seen.has(id) && !failed.has(id))
      calls.push({ name, args: input ?? {}, resultText: texts.get(id), toolCallId: id });
  return calls;
}

const namesFile = (args: Record<string, unknown>): boolean =>
  toolInputFilePath(args) !== undefined ||
  [args.files, args.operations].some((list) => Array.isArray(list) && list.length > 0);

/** The event may have only some of the arguments. If it names no file, the model's own call is used too. */
function chooseArgs(ofEvent: unknown, ofUse: unknown): Record<string, unknown> {
  const own = isRecord(ofEvent) ? ofEvent : {};
  const raw = isRecord(ofUse) ? ofUse : {};
  if (namesFile(own)) return own;
  // The event's values win where both have a key: {limit: 5} and {files: ["a.ts"], limit: 9} give
  // {files: ["a.ts"], limit: 5}.
  if (namesFile(raw)) return { ...raw, ...own };
  return Object.keys(own).length > 0 ? own : raw;
}
