/*
 * Shortens a history by taking out older tool calls with long arguments, along with their results,
 * and leaving a text note instead. The calls are first gathered by id, so that the newest can be
 * exempted and the rest measured. Their results are then collected, and a last walk rebuilds the
 * messages and places the notes. File writes are passed over here, and the input array comes back
 * as it is when no call qualifies.
 */
import { isRecord, type ProviderMessage, summarizeToolArgs } from "../../../../contract";
import { describeCallAndResult, summarizeToolResult } from "../../compaction/summaryText/toolCallSummaries";
import { jsonLength } from "../../tools/jsonLength";
import { jsonText } from "../../tools/jsonText";
import { isFileWriteToolName } from "../../tools/touchedPaths";
import { blocksOf, rebuildMessage, type ToolResultBlock, type ToolUseBlock } from "./messageBlocks";

const KEPT_CALLS = 4;
const LARGE_INPUT = 1024;

interface CondensedHistory {
  messages: ProviderMessage[];
  condensedToolCallIds: string[];
  charsReclaimed: number;
}

/** Puts one line in the place of old calls with long arguments, such as scripts that ran long ago. */
export function condenseLargeToolInputs(messages: ProviderMessage[]): CondensedHistory {
  const calls = new Map<string, ToolUseBlock>();
  for (const message of messages)
    for (const block of blocksOf(message)) if (block.type === "tool_use") calls.set(block.id, block);
  // The four newest calls stay whatever their size: of six calls, the first two are candidates,
  // and with four or fewer the slice is empty.
  const large = [...calls.values()]
    .slice(0, -KEPT_CALLS)
    .filter(({ name, input }) => !isFileWriteToolName(name) && jsonLength(input) > LARGE_INPUT);
  if (large.length === 0) return { messages, condensedToolCallIds: [], charsReclaimed: 0 };
  return {
    messages: withNotes(messages, new Map(large.map((call) => [call.id, call]))),
    condensedToolCallIds: large.map(({ id }) => id),
    charsReclaimed: large.reduce((sum, { input }) => sum + jsonLength(input), 0),
  };
}

/** The calls go with their results; the next message of the user tells what they were. */
function withNotes(
  messages: ProviderMessage[],
  condensed: ReadonlyMap<string, ToolUseBlock>,
): ProviderMessage[] {
  // Collected before the walk below filters the results out, since the note summarizes them.
  const results = new Map<string, string>();
  for (const message of messages)
    for (const block of blocksOf(message))
      if (block.type === "tool_result" && condensed.has(block.tool_use_id))
        results.set(block.tool_use_id, resultText(block));

  // Removed calls wait here across messages until a user message made of blocks can carry the
  // note. One that is plain text passes unchanged.
  let untold: ToolUseBlock[] = [];
  return messages.flatMap((message) => {
    const blocks = blocksOf(message);
    const kept = blocks.filter((block) => {
      if (block.type === "tool_use" && condensed.has(block.id)) untold.push(block);
      return (
        !(block.type === "tool_use" && condensed.has(block.id)) &&
        !(block.type === "tool_result" && condensed.has(block.tool_use_id))
      );
    });
    // If one answer made calls A and B and only A goes, the next message keeps B's result first
    // and then gets the note on A.
    if (message.role === "user" && typeof message.content !== "string" && untold.length > 0) {
      kept.push({ type: "text", text: describeCalls(untold, results) });
      untold = [];
    } else if (kept.length === blocks.length) return message;
    // A message left without meaningful blocks is dropped, because flatMap flattens the empty
    // array away.
    return rebuildMessage(message, kept) ?? [];
  });
}

function describeCalls(calls: readonly ToolUseBlock[], results: ReadonlyMap<string, string>): string {
  const lines = calls.map(({ id, name, input }) =>
    describeCallAndResult(
      name,
      summarizeToolArgs(name, input),
      summarizeToolResult(name, input, results.get(id) ?? ""),
    ),
  );
  const what = calls.length === 1 ? "tool call" : "tool calls";
  return `[Vantre removed ${calls.length} earlier ${what} and their results to save context:\n${lines.join("\n")}]`;
}

/**
 * Array items without text, such as images, add nothing, and the texts are joined without a
 * separator.
 */
function resultText({ content }: ToolResultBlock): string {
  if (typeof content === "string") return content;
  if (content === undefined || content === null) return "";
  if (!Array.isArray(content)) return jsonText(content);
  return content
    .map((item) =>
      typeof item === "string" ? item : isRecord(item) && typeof item.text === "string" ? item.text : "",
    )
    .join("");
}
