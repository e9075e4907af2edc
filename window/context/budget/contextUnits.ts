import type {
  AssistantMessageData,
  RawContentBlock,
  ResponseContentItem,
  ToolEventContent,
} from "../../../contract";
import { jsonLength } from "../tools/jsonLength";
import { segmentText } from "../tools/replySegments";
import { CONTEXT_RECOVERY_TOOL, isContextRecoveryEvent } from "./contextRecovery";
import { tokensOfLength } from "./textEstimates";
import type { ContextUnit, ContextUnitDetails } from "./types";

/**
 * Splits a reply into units, which are texts and tool results. Stored summaries refer to units by their position, so
 * the rules for splitting must never change.
 */

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");

function estimateSegmentTokens(segment: ResponseContentItem): number {
  switch (segment.type) {
    case "raw_text":
    case "reasoning_block":
      return tokensOfLength(segmentText(segment).length);
    case "code_block":
    case "terminal_command": {
      const { content }: { content: unknown } = segment;
      return tokensOfLength((textOf(content) || textOf(segment.content?.text)).length);
    }
    case "file_edit": {
      const { filepath, editContent } = segment.content;
      return tokensOfLength(textOf(filepath).length + 1 + textOf(editContent).length);
    }
    default:
      return 0;
  }
}

const PATH_FIELDS = ["path", "file_path", "filepath", "target_notebook"];

/** Estimates a call's size in a prompt: its arguments, and its result or the short note that replaces the result. */
export function estimateToolCallTokens(
  name: string,
  args: unknown,
  result: unknown,
  isEvicted = false,
): number {
  const given = (args ?? {}) as Record<string, unknown>;
  const argsLength = jsonLength(given);
  if (isEvicted) {
    const path = PATH_FIELDS.map((field) => given[field]).find(Boolean) ?? "unknown";
    return tokensOfLength(argsLength + 1 + `[${name}: ${path}]`.length);
  }
  const resultLength = typeof result === "string" ? result.length : jsonLength(result ?? "");
  return tokensOfLength(argsLength + 1 + (resultLength || "[No result]".length));
}

/** The size of each event. Events are never changed in place, so a known size stays right. */
const eventSizes = new WeakMap<ToolEventContent, number>();

function sizeOfResult(event: ToolEventContent): number {
  const known = eventSizes.get(event);
  if (known !== undefined) return known;
  const { args = {}, result, raw, summary, output } = event.payload ?? {};
  const size = estimateToolCallTokens(
    event.toolName || "unknown",
    args,
    result ?? raw ?? summary ?? output,
    event.evicted,
  );
  eventSizes.set(event, size);
  return size;
}

/** A unit of tool results. Its size is calculated only when it's read. */
const toolUnit = (toolEvents: ToolEventContent[]): ContextUnitDetails => ({
  toolEvents,
  toolCallIds: toolEvents.map(({ toolCallId }) => toolCallId),
  endsOnToolResult: true,
  get size() {
    return Math.max(
      1,
      toolEvents.reduce((sum, event) => sum + sizeOfResult(event), 0),
    );
  },
});

const isCountedResult = (event: ToolEventContent | undefined): event is ToolEventContent =>
  event?.eventType === "result" && Boolean(event.toolCallId) && !isContextRecoveryEvent(event);

/** Creates the units one at a time, so that a caller that stops early saves the rest of the work. */
export function* iterateContextUnits(data: AssistantMessageData): Generator<ContextUnitDetails> {
  const grouped = new Set<string>();
  for (const segment of data.responseContent ?? []) {
    if (segment.type === "tool_event") {
      if (isCountedResult(segment.content)) yield toolUnit([segment.content]);
    } else if (segment.type === "tool_group") {
      const { tools } = segment.content;
      const events: ToolEventContent[] = [];
      for (const { data: event } of Array.isArray(tools) ? tools : []) {
        if (!isCountedResult(event) || grouped.has(event.toolCallId)) continue;
        grouped.add(event.toolCallId);
        events.push(event);
      }
      if (events.length > 0) yield toolUnit(events);
    } else {
      const size = estimateSegmentTokens(segment);
      if (size > 0) yield { segment, size, toolCallIds: [], endsOnToolResult: false };
    }
  }
  if (grouped.size === 0) for (const event of recordedResults(data)) yield toolUnit([event]);
}

type ToolUse = Extract<RawContentBlock, { type: "tool_use" }>;

export const toolUsesById = ({ rawContentBlocks }: AssistantMessageData): Map<string, ToolUse> =>
  new Map(
    (rawContentBlocks ?? []).flatMap((block) => (block.type === "tool_use" ? [[block.id, block]] : [])),
  );

const recordedEvents = new WeakMap<object, ToolEventContent>();

/** Turns tool results that were stored in the provider's own format into events. */
function* recordedResults(data: AssistantMessageData): Generator<ToolEventContent> {
  if (!data.toolResults?.length) return;
  const calls = toolUsesById(data);
  const seen = new Set<string>();
  for (const stored of data.toolResults) {
    const { tool_use_id: toolCallId, content, evicted } = stored;
    if (!toolCallId || seen.has(toolCallId)) continue;
    seen.add(toolCallId);
    const call = calls.get(toolCallId);
    if (call?.name === CONTEXT_RECOVERY_TOOL) continue;
    const event: ToolEventContent = recordedEvents.get(stored) ?? {
      eventType: "result",
      toolCallId,
      toolName: call?.name || "unknown",
      payload: { args: call?.input ?? {}, result: content },
      timestamp: new Date(),
      ...(evicted && { evicted: true }),
    };
    recordedEvents.set(stored, event);
    yield event;
  }
}

const unitLists = new WeakMap<AssistantMessageData, ContextUnit[]>();

export function listContextUnits(data: AssistantMessageData): ContextUnit[] {
  const known = unitLists.get(data);
  if (known) return known;
  const units = [...iterateContextUnits(data)].map(({ size, toolCallIds, endsOnToolResult }) => ({
    size,
    toolCallIds,
    endsOnToolResult,
  }));
  unitLists.set(data, units);
  return units;
}

export const countTextUnitsBefore = (data: AssistantMessageData, index: number): number =>
  listContextUnits(data)
    .slice(0, Math.max(0, index))
    .filter(({ toolCallIds }) => toolCallIds.length === 0).length;

export const toolCallIdsBeforeUnit = (data: AssistantMessageData, index: number): string[] => [
  ...new Set(
    listContextUnits(data)
      .slice(0, Math.max(0, index))
      .flatMap(({ toolCallIds }) => toolCallIds),
  ),
];

const isNonReasoningSegment = ({ type }: Pick<ResponseContentItem, "type">): boolean =>
  type !== "reasoning_block";

/** The ids of the newest tool calls, back to the last text before them. Thoughts don't count as text. */
export function latestToolRunIds(data: AssistantMessageData): string[] {
  let current: string[] = [];
  let previous: string[] = [];
  for (const unit of iterateContextUnits(data)) {
    if (unit.endsOnToolResult) current.push(...unit.toolCallIds);
    else if (current.length > 0 && isNonReasoningSegment(unit.segment)) {
      previous = current;
      current = [];
    }
  }
  return current.length > 0 ? current : previous;
}
