import {
  type AssistantMessageData,
  type ContentBlock,
  isRecord,
  type ProviderMessage,
  type RawContentBlock,
  type StoredToolResult,
} from "../../../../contract";
import { iterateContextUnits } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex } from "../../budget/intraTurnCut";
import { estimateTextTokens } from "../../budget/textEstimates";
import { condenseCoveredToolResult, truncateToolResultForHistory } from "../../tools/historyResult";
import { truncateMiddle } from "../../tools/truncateMiddle";
import { reasoningField } from "../text/reasoning";
import { withTextBeforeCalls } from "./messageBlocks";
import { RETAINED_PROSE } from "./nativeReply";
import type { ReplyHistory } from "./replyHistory";

/** Replies that were stored as the provider returned them. */

const hasText = (block: RawContentBlock): boolean => block.type === "text" && Boolean(block.text?.trim());

export const isSentRaw = ({ rawContentBlocks = [], toolResults = [] }: AssistantMessageData): boolean =>
  rawContentBlocks.some(hasText) ||
  (toolResults.length > 0 && rawContentBlocks.some(({ type }) => type === "tool_use"));

export function emitRawReply(reply: ReplyHistory): ProviderMessage[] {
  const { messageData: data } = reply.message;
  const results = data.toolResults ?? [];
  const answered = new Set(results.map(({ tool_use_id }) => tool_use_id));
  const blocks = condenseRawContentBlocks(data.rawContentBlocks ?? [], data).filter(
    // A call that never got its result would make providers refuse the whole chat, for ever.
    (block) => block.type !== "tool_use" || answered.has(block.id),
  ) as ContentBlock[];
  const content: ContentBlock[] = [
    ...(reply.summaryBlock ? [{ type: "text" as const, text: reply.summaryBlock }] : []),
    ...blocks,
  ];
  return [
    ...(content.length > 0
      ? [{ role: "assistant" as const, content: withTextBeforeCalls(content), ...reasoningField(data) }]
      : []),
    ...(results.length > 0
      ? [{ role: "user" as const, content: results.map((result) => shortenResult(result, reply)) }]
      : []),
  ];
}

export function findRawToolUse(
  blocks: readonly RawContentBlock[] | undefined,
  id: string,
): { name: string; input: Record<string, unknown> } | undefined {
  const use = blocks?.find((block) => block.type === "tool_use" && block.id === id);
  if (use?.type !== "tool_use") return undefined;
  return { name: use.name, input: isRecord(use.input) ? use.input : {} };
}

function shortenResult(stored: StoredToolResult, reply: ReplyHistory): ContentBlock {
  const { evicted, ...result } = stored;
  const isCovered = reply.coveredIds.has(result.tool_use_id);
  if (result.is_error === true || (!isCovered && reply.keepFullToolCallIds.has(result.tool_use_id)))
    return result;
  const { name = "unknown", input = {} } =
    findRawToolUse(reply.message.messageData.rawContentBlocks, result.tool_use_id) ?? {};
  const call = { toolName: name, args: input, resultPayload: result.content, evicted };
  return {
    ...result,
    content: isCovered || evicted ? condenseCoveredToolResult(call) : truncateToolResultForHistory(call),
  };
}

/** Leaves out the text that the reply's summary stands for, as far as it can be found, and shortens the rest. */
export function condenseRawContentBlocks(
  blocks: readonly RawContentBlock[],
  data: AssistantMessageData,
): readonly RawContentBlock[] {
  const summary = data.intraTurnSummary;
  if (!summary?.coveredToolCallIds?.length) return blocks;
  const cut = resolveIntraTurnCutIndex(data, summary);
  const covered = [...iterateContextUnits(data)]
    .slice(0, cut)
    .reduce((sum, unit) => sum + (unit.endsOnToolResult ? 0 : unit.size), 0);
  if (covered === 0) return blocks;

  const firstKept = blocks.findIndex(
    (block) => block.type === "tool_use" && !summary.coveredToolCallIds.includes(block.id),
  );
  const boundary = firstKept < 0 ? blocks.length : firstKept;
  let left = covered;
  return blocks.flatMap((block, index) => {
    if (block.type !== "text") return block;
    if (index < boundary && left > 0) {
      const size = estimateTextTokens(block.text);
      const isCovered = 2 * left >= size;
      left = isCovered ? left - size : 0;
      if (isCovered) return [];
    }
    return block.text.length > RETAINED_PROSE
      ? { ...block, text: truncateMiddle(block.text, RETAINED_PROSE) }
      : block;
  });
}
