import type { ChatMessage, ContentBlock, SentBlock } from "../../../../contract";
import { isAssistantMessage, isCompactMessage, isUserMessage, type UserMessage } from "../../../chat";
import { wordsThatStay } from "./readBranch";

/**
 * The user's messages that no summary may replace while a reply is running. These are the messages that the
 * reply works on: the one before it, those sent into its turn, and those whose own reply was never finished.
 * The earlier messages that are always sent along with a summary are included too.
 */
export function openRequestIds(messages: readonly ChatMessage[], replyId: string): ReadonlySet<string> {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const seen = new Set<ChatMessage>();
  const newestFirst: UserMessage[] = [];
  let open: UserMessage[] | undefined;
  for (let message = before(byId.get(replyId)); message && !seen.has(message); message = before(message)) {
    seen.add(message);
    if (isUserMessage(message)) newestFirst.push(message);
    else if (isAssistantMessage(message) && hasEnded(message.messageData)) open ??= [...newestFirst];
  }
  return new Set([...(open ?? newestFirst), ...wordsThatStay(newestFirst.toReversed())].map(({ id }) => id));

  function before(message: ChatMessage | undefined): ChatMessage | undefined {
    let earlier = byId.get(message?.parent_id ?? "");
    while (earlier && isCompactMessage(earlier)) earlier = byId.get(earlier.parent_id ?? "");
    return earlier;
  }
}

const hasEnded = ({ stopReason, isContinuation }: { stopReason?: string; isContinuation?: boolean }) =>
  stopReason === "response_finish" && !isContinuation;

const marked = new WeakMap<ContentBlock, ContentBlock>();

/**
 * Marks a block as part of the user's request. The same block always gives the same copy, so that results
 * stored for the copy can be used again.
 */
export function asRequest(block: ContentBlock): ContentBlock {
  const known = marked.get(block);
  if (known) return known;
  const copy = { ...(block as SentBlock), isRequest: true as const };
  marked.set(block, copy);
  return copy;
}
