/*
 * Turns the blocks of a streamed reply into the segments that are stored. One pass over the blocks
 * finds which one counts for a file edit or tool call, and a second drops those it replaces and
 * builds segments for the rest. Segments are remembered by block object, so an update must come as
 * a new block: one changed in place would keep its old segment. toolEventSegment builds a single
 * segment without this memory.
 */
import type { ResponseContentItem, ToolEventContent } from "../../../contract";
import { cloneHistoryValue } from "../history/values";
import { fileDiffKey } from "./fileDiffs";
import type { StreamBlock, ToolBlock, ToolBlockData, ToolEvent } from "./streamBlocks";
import { payloadToolCallId } from "./toolNames";

/**
 * The stored form (segment) of each part of a streamed reply (block). Each is built only once, so that
 * updating a long reply stays fast.
 */
const segmentsByBlock = new WeakMap<StreamBlock, ResponseContentItem>();

function segmentOf(block: StreamBlock): ResponseContentItem | undefined {
  const known = segmentsByBlock.get(block);
  if (known) return known;
  const segment = cloneHistoryValue(toSegment(block));
  // A block that gives no segment isn't remembered, so it is tried again on the next call.
  if (segment) segmentsByBlock.set(block, segment);
  return segment;
}

/** Converts the blocks of a streamed reply into segments. The same block always gives the same segment. */
export function convertBlocksToSegments(blocks: readonly StreamBlock[]): ResponseContentItem[] {
  const lastFileBlocks = new Map<string, StreamBlock>();
  const furthestToolBlocks = new Map<string, ToolBlock>();
  for (const block of blocks) {
    // A later edit with the same key overwrites the earlier one, so the last stays.
    if (block.type === "file") lastFileBlocks.set(keyOfFileBlock(block), block);
    if (block.type !== "tool") continue;
    const id = toolBlockCallId(block);
    const known = id && furthestToolBlocks.get(id);
    // The comparison is strict, so among events of equal rank the first stays: a delta after a
    // start doesn't replace it.
    if (id && (!known || rankOf(block) > rankOf(known))) furthestToolBlocks.set(id, block);
  }
  const isReplaced = (block: StreamBlock): boolean => {
    if (block.type === "file") return lastFileBlocks.get(keyOfFileBlock(block)) !== block;
    const id = block.type === "tool" && ownCallId(block.data);
    return Boolean(id) && furthestToolBlocks.get(id as string) !== block;
  };
  // A block that stays keeps its place, so the last edit of a file appears where it came, not
  // where the first one stood.
  return blocks.flatMap((block) => (isReplaced(block) ? [] : (segmentOf(block) ?? [])));
}

/**
 * Spellings of one path get one key: src\a.ts and src//a.ts both become src/a.ts. The call id is
 * part of the key, so edits of one file by two calls both stay.
 */
const keyOfFileBlock = ({ data }: Extract<StreamBlock, { type: "file" }>): string =>
  fileDiffKey((data.filepath ?? "").trim().replaceAll("\\", "/").replace(/\/+/g, "/"), data.toolCallId);

const ownCallId = (data: ToolBlockData): string | undefined =>
  data.toolCallId || data.meta?.call_id || data.callId;

export const toolBlockCallId = ({ data }: ToolBlock): string | undefined =>
  data.toolCallId || payloadToolCallId(data.payload);

/**
 * An event without a type counts as a call, just as toToolEventContent stores it.
 */
const rankOf = ({ data }: ToolBlock): number => {
  if (data.eventType === "result") return 3;
  return data.eventType === "call" || !data.eventType ? 2 : 1;
};

function toSegment(block: StreamBlock): ResponseContentItem | undefined {
  switch (block.type) {
    case "raw":
      // Empty text gives no segment, so the block is left out of the reply.
      if (!block.content) return undefined;
      return {
        type: "raw_text",
        content: block.content,
        ...(block.data?.turnStart && { turnStart: true }),
      };
    case "code":
      return { type: "code_block", content: { language: block.data.language, text: block.content } };
    case "terminal":
      return { type: "terminal_command", content: { hasRun: false, text: block.content } };
    case "file": {
      // Either kind of slash separates the file name, so src\a.ts gives a.ts. Without a path the
      // name is empty.
      const { filepath, description, toolCallId } = block.data;
      return {
        type: "file_edit",
        content: {
          filepath,
          filename: filepath?.split(/[\\/]/).at(-1) ?? "",
          editDescription: description ?? "",
          editContent: block.content,
          toolCallId,
        },
      };
    }
    case "reasoning": {
      const { reasoningTime = 0, isStreaming = false, modelUsed, modelType } = block.data ?? {};
      return {
        type: "reasoning_block",
        content: {
          reasoningText: [{ body: block.content }],
          reasoningTime,
          isStreaming,
          modelUsed,
          modelType,
        },
      };
    }
    case "tool":
      return { type: "tool_event", content: toToolEventContent(block.data) };
    case "tool_group": {
      const tools = block.data.tools.map((tool) => ({ ...tool, data: withEvictionMark(tool.data) }));
      return {
        type: "tool_group",
        content: { tools, toolCount: block.data.toolCount ?? tools.length },
      } as ResponseContentItem;
    }
    default:
      return undefined;
  }
}

/**
 * Without a payload, the whole data takes its place. A result gets an explicit true or false as
 * its mark, and other events get no mark at all.
 */
function toToolEventContent(data: ToolBlockData): ToolEventContent {
  const eventType = data.eventType ?? "call";
  return {
    eventType,
    toolName: data.toolName ?? data.name ?? "",
    toolCallId: ownCallId(data) as string,
    payload: data.payload ?? (data as ToolEventContent["payload"]),
    timestamp: data.timestamp ?? new Date(),
    ...(eventType === "result" && { evicted: data.evicted === true }),
  };
}

/**
 * Writes the mark as false on results that aren't evicted, and returns the same object if there is
 * nothing to add.
 */
const withEvictionMark = (data: ToolBlockData): ToolBlockData =>
  data.eventType === "result" && data.evicted !== true ? { ...data, evicted: false } : data;

const STORED_EVENT_TYPES: Partial<Record<ToolEvent["type"], ToolEventContent["eventType"]>> = {
  start: "start",
  call: "call",
  result: "result",
};

/** The stored form of a tool event that didn't come from a stream. */
export function toolEventSegment({ type, payload, synthetic }: ToolEvent): ResponseContentItem {
  // A type outside the table is stored as a delta.
  const eventType = STORED_EVENT_TYPES[type] ?? "delta";
  return {
    type: "tool_event",
    content: {
      eventType,
      toolName: payload.name ?? payload.toolName ?? "",
      toolCallId: (payload.toolCallId ?? payload.meta?.call_id) as string,
      payload,
      timestamp: new Date(),
      ...(synthetic && { synthetic: true }),
      ...(eventType === "result" && { evicted: false }),
    },
  };
}
