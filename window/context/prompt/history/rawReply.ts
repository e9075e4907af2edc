/*
 * Replays a reply from its stored provider blocks instead of rebuilding it from segments. Results
 * are made first, from the reply's tool events, and the ids they answer then decide which stored
 * calls may stay. The assistant's blocks come out before the user message with the results, and
 * either is left out when empty.
 */
import type {
  AssistantMessageData,
  ContentBlock,
  ProviderMessage,
  RawContentBlock,
} from "../../../../contract";
import { coveredToolCallIdsOf } from "../../compaction/summaryText/conversationSummaryBlock";
import { reasoningField } from "../text/reasoning";
import { callsOfReply, readCall } from "./toolEvents";

/** Writes replies that were stored in the provider's own format. */

const hasText = (block: RawContentBlock): boolean => block.type === "text" && Boolean(block.text?.trim());

/**
 * Text that isn't blank is enough by itself, but calls without text count only if results were
 * stored.
 */
export const isSentRaw = ({ rawContentBlocks = [], toolResults = [] }: AssistantMessageData): boolean =>
  rawContentBlocks.some(hasText) ||
  (toolResults.length > 0 && rawContentBlocks.some(({ type }) => type === "tool_use"));

export function emitRawReply(
  data: AssistantMessageData,
  isWhole: (toolCallId: string) => boolean,
): ProviderMessage[] {
  const covered = coveredToolCallIdsOf(data);
  const failed = new Set(
    (data.toolResults ?? []).flatMap(({ is_error, tool_use_id }) => (is_error ? tool_use_id : [])),
  );
  const results = callsOfReply(data)
    .filter(({ toolCallId }) => !covered.has(toolCallId))
    .map((event): ContentBlock => {
      const { whole, short } = readCall(event);
      const id = event.toolCallId;
      // A failed result is sent whole even if it was evicted or isn't selected; others need both
      // conditions.
      return {
        type: "tool_result",
        tool_use_id: id,
        content: failed.has(id) || (isWhole(id) && !event.evicted) ? whole : short,
        ...(failed.has(id) && { is_error: true }),
      };
    });
  // Covered calls are missing from this set, so their stored blocks disappear together with their
  // results.
  const answered = new Set(results.map((result) => "tool_use_id" in result && result.tool_use_id));
  const content = (data.rawContentBlocks ?? []).filter(
    // A call without a result must be left out, or providers would reject every later request of the chat.
    (block) => block.type !== "tool_use" || answered.has(block.id),
  ) as ContentBlock[];
  return [
    ...(content.length ? [{ role: "assistant" as const, content, ...reasoningField(data) }] : []),
    ...(results.length ? [{ role: "user" as const, content: results }] : []),
  ];
}
