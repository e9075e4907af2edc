import type { ContentBlock, ProviderMessage } from "../../../contract";
import { jsonLength } from "../tools/jsonLength";
import { tokensOfLength } from "./textEstimates";

/** The rough size of an image or a document, since the length of its data doesn't tell how many tokens it takes. */
const MEDIA_TOKENS = 1500;

/** The size of each message. Messages never change once they are built, so a known size stays right. */
const sizes = new WeakMap<ProviderMessage, number>();

export const estimateMessagesTokens = (messages: readonly ProviderMessage[]): number =>
  messages.reduce((sum, message) => sum + estimateMessage(message), 0);

function estimateMessage(message: ProviderMessage): number {
  const known = sizes.get(message);
  if (known !== undefined) return known;
  const { content, reasoning_content } = message;
  const size =
    (typeof content === "string"
      ? tokensOfLength(content.length)
      : content.reduce((sum, block) => sum + estimateBlock(block), 0)) +
    tokensOfLength(reasoning_content?.length ?? 0);
  sizes.set(message, size);
  return size;
}

function estimateBlock(block: ContentBlock): number {
  switch (block.type) {
    case "text":
      return tokensOfLength(block.text.length);
    case "tool_use":
      return tokensOfLength(block.name.length + jsonLength(block.input));
    case "tool_result":
      return estimateResult(block.content);
    default:
      return MEDIA_TOKENS;
  }
}

function estimateResult(content: unknown): number {
  if (typeof content === "string") return tokensOfLength(content.length);
  const isBlockList = Array.isArray(content) && content.every((block) => typeof block?.type === "string");
  return isBlockList
    ? (content as ContentBlock[]).reduce((sum, block) => sum + estimateBlock(block), 0)
    : tokensOfLength(jsonLength(content ?? ""));
}
