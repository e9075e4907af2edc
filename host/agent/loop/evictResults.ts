import { buildEvictionStubIfShorter, isEvictableToolResult } from "../../../contract";
import { blocksOf, type Conversation, type ToolResultBlock, type ToolUse } from "./conversation";
import { blockTokens, shownText } from "./tokenSize";

interface Candidate {
  message: number;
  block: ToolResultBlock;
  stub: string;
  tokens: number;
}

/**
 * Makes a conversation shorter: replaces the results of tools with short notes, the oldest first, until the
 * conversation has at most `target` tokens. Returns the ids of the replaced results' calls.
 *
 * The newest results stay: as many as fit into `spared` tokens. Results with fewer than `least` tokens stay too.
 */
export function evictResults(
  conversation: Conversation,
  target: number,
  spared: number,
  least: number,
): string[] {
  const candidates = findCandidates(conversation, spared).filter(({ tokens }) => tokens >= least);
  const evicted: string[] = [];
  for (const { message, block, stub } of candidates) {
    if (conversation.tokens <= target) break;
    const now = conversation.messages[message];
    conversation.replace(message, {
      ...now,
      content: blocksOf(now).map((other) => (other === block ? { ...block, content: stub } : other)),
    });
    conversation.putAside.set(block.tool_use_id, block.content);
    evicted.push(block.tool_use_id);
  }
  return evicted;
}

function findCandidates({ messages, unreadFrom }: Conversation, spared: number): Candidate[] {
  const calls = new Map<string, ToolUse>();
  const candidates: Candidate[] = [];
  for (const [message, one] of messages.slice(0, unreadFrom).entries())
    for (const block of blocksOf(one)) {
      if (block.type === "tool_use") calls.set(block.id, block);
      if (block.type !== "tool_result" || block.is_error) continue;
      const call = calls.get(block.tool_use_id);
      const { content, outputFile } = block;
      if (
        !call ||
        !isEvictableToolResult({ toolName: call.name, args: call.input, resultPayload: content, outputFile })
      )
        continue;
      const stub = buildEvictionStubIfShorter(call.name, call.input, shownText(content), { outputFile });
      if (stub) candidates.push({ message, block, stub, tokens: blockTokens(block) });
    }
  let kept = 0;
  while (candidates.length && kept + (candidates.at(-1) as Candidate).tokens <= spared)
    kept += (candidates.pop() as Candidate).tokens;
  return candidates;
}
