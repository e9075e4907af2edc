import type { ContentBlock, ProviderMessage } from "../../../../contract";

export type ToolUseBlock = Extract<ContentBlock, { type: "tool_use" }>;
export type ToolResultBlock = Extract<ContentBlock, { type: "tool_result" }>;

/** None for a message that is one text. */
export const blocksOf = ({ content }: ProviderMessage): readonly ContentBlock[] =>
  typeof content === "string" ? [] : content;

export const isFilledText = (block: ContentBlock): boolean =>
  block.type === "text" && block.text.trim() !== "";

/** Some providers refuse an assistant's calls without any text. */
export function withTextBeforeCalls(blocks: ContentBlock[]): ContentBlock[] {
  const isReady = blocks[0]?.type === "text" || blocks.some(isFilledText);
  return isReady || blocks.every(({ type }) => type !== "tool_use")
    ? blocks
    : [{ type: "text", text: " " }, ...blocks];
}

const carriesMeaning = (block: ContentBlock): boolean => block.type !== "text" || isFilledText(block);

/** The message with these blocks in place of its own, or nothing when they say nothing. */
export function rebuildMessage(
  message: ProviderMessage,
  blocks: ContentBlock[],
): ProviderMessage | undefined {
  if (!blocks.some((block) => message.role === "system" || carriesMeaning(block))) return undefined;
  return { ...message, content: message.role === "assistant" ? withTextBeforeCalls(blocks) : blocks };
}
