import type { ChatMessage, ContentBlock, SentBlock } from "../../../../contract";
import { isAssistantMessage, isCompactMessage } from "../../../chat";

/**
 * The user's messages that a running reply works on: the one before it, those that were sent into its turn,
 * and those whose own reply never came to its end.
 */
export function openRequestIds(messages: readonly ChatMessage[], replyId: string): ReadonlySet<string> {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const ids = new Set<string>();
  for (let message = before(byId.get(replyId)); message && !ids.has(message.id); message = before(message)) {
    if (message.isUser) ids.add(message.id);
    else if (isAssistantMessage(message) && hasEnded(message.messageData)) break;
  }
  return ids;

  function before(message: ChatMessage | undefined): ChatMessage | undefined {
    let earlier = byId.get(message?.parent_id ?? "");
    while (earlier && isCompactMessage(earlier)) earlier = byId.get(earlier.parent_id ?? "");
    return earlier;
  }
}

const hasEnded = ({ stopReason, isContinuation }: { stopReason?: string; isContinuation?: boolean }) =>
  stopReason === "response_finish" && !isContinuation;

const marked = new WeakMap<ContentBlock, ContentBlock>();

/** The same copy for the same block, so that nothing made of it is made again. */
export function asRequest(block: ContentBlock): ContentBlock {
  const known = marked.get(block);
  if (known) return known;
  const copy = { ...(block as SentBlock), isRequest: true as const };
  marked.set(block, copy);
  return copy;
}
