/*
 * Converts one reply into provider messages, choosing among three writers by the form in which the
 * reply was stored. The outcome is kept for the message object under a key made of the outside
 * facts that change the text.
 */
import type { ProviderMessage } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import { intraTurnSummaryBlock } from "../../compaction/summaryText/conversationSummaryBlock";
import { needs } from "../../needs";
import type { FullParts } from "./keptResults";
import { emitLegacyToolHistory } from "./legacyReply";
import { createMemo } from "./memoized";
import { emitNativeToolHistory } from "./nativeReply";
import { proposalsIn } from "./proposals";
import { emitRawReply, isSentRaw } from "./rawReply";
import { callsOfReply, hasCallsWithoutIds } from "./toolEvents";

const memo = createMemo<AssistantMessage, ProviderMessage[]>();

/** Writes a reply for the model. The result is stored, and rebuilt only after a change. */
export function writeReply(message: AssistantMessage, { results, thoughts }: FullParts): ProviderMessage[] {
  const { id, messageData: data } = message;
  const hasThoughts = thoughts.has(message);
  // Calls a and b with just b in full and no thoughts give "false,,b". Edit outcomes belong in the
  // key because they can change while the message object stays the same.
  const key = [
    hasThoughts,
    ...callsOfReply(data).map(({ toolCallId }) => (results.has(toolCallId) ? toolCallId : "")),
    ...proposalsIn(data.responseContent).map(({ filepath }) => needs.editOutcome(id, filepath)),
  ].join();
  return memo(message, key, () => {
    const written = writeParts(message, (toolCallId) => results.has(toolCallId));
    const summary = intraTurnSummaryBlock(data);
    // The summary stands for the reply's older part, so it comes first. Thoughts are taken off the
    // written messages and put back just if this reply may send them.
    return [
      ...(summary ? [{ role: "user" as const, content: summary }] : []),
      ...written.map(({ reasoning_content: thought, ...one }) => ({
        ...one,
        ...(hasThoughts && thought && { reasoning_content: thought }),
        messageId: id,
      })),
    ];
  });
}

function writeParts(message: AssistantMessage, isWhole: (toolCallId: string) => boolean): ProviderMessage[] {
  const { messageData: data } = message;
  // The raw form is tested first. The writer for calls without ids gets no isWhole, since that
  // check looks results up by id.
  if (isSentRaw(data)) return emitRawReply(data, isWhole);
  return hasCallsWithoutIds(data.responseContent)
    ? emitLegacyToolHistory(message)
    : emitNativeToolHistory(message, isWhole);
}
