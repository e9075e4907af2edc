import type { ContentBlock } from "../../../contract";
import type { ModelMessage } from "../../models/modelCall";

const CHARACTERS_A_TOKEN = 3.5;
/** About how many tokens a picture or a document takes, whatever its size in bytes. */
export const MEDIA_TOKENS = 1500;

const sizes = new WeakMap<ModelMessage, number>();

/** Chinese, Japanese and Korean characters, which take about one token each. */
const DENSE = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef]/g;
const SAMPLE = 2000;

export function textTokens(text: string): number {
  // Only a sample of a long text is counted, since counting all of it would take too long.
  const sample = text.length > 2 * SAMPLE ? text.slice(0, SAMPLE) + text.slice(-SAMPLE) : text;
  const share = sample ? (sample.match(DENSE)?.length ?? 0) / sample.length : 0;
  return Math.ceil(text.length * (share + (1 - share) / CHARACTERS_A_TOKEN));
}

/** How many characters from the start of `text` fit into `tokens` tokens. */
export function lengthOf(text: string, tokens: number): number {
  let length = Math.max(0, Math.min(text.length, Math.floor(tokens * CHARACTERS_A_TOKEN)));
  for (let size = 0; length > 0; length = Math.floor((length * tokens) / size)) {
    size = textTokens(text.slice(0, length));
    if (size <= tokens) break;
  }
  return length;
}

/** A quick estimate of a message's tokens, calculated only once for each message. */
export function messageTokens(message: ModelMessage): number {
  const known = sizes.get(message);
  if (known !== undefined) return known;
  const { content, reasoning_content } = message;
  const size =
    textTokens(reasoning_content ?? "") +
    (typeof content === "string"
      ? textTokens(content)
      : content.reduce((sum, one) => sum + blockTokens(one), 0));
  sizes.set(message, size);
  return size;
}

export function blockTokens(block: ContentBlock): number {
  switch (block.type) {
    case "text":
      return textTokens(block.text);
    case "tool_use":
      return textTokens(JSON.stringify(block.input) ?? "") + 20;
    case "tool_result":
      return Array.isArray(block.content)
        ? block.content.reduce((sum: number, one: ContentBlock) => sum + blockTokens(one), 20)
        : textTokens(resultText(block.content)) + 20;
    default:
      return MEDIA_TOKENS;
  }
}

export function mediaCount(content: unknown): number {
  if (!Array.isArray(content)) return 0;
  return (content as ContentBlock[]).reduce(
    (sum, block) =>
      sum + (block.type === "tool_result" ? mediaCount(block.content) : Number("source" in block)),
    0,
  );
}

export const resultText = (content: unknown): string =>
  typeof content === "string" ? content : (JSON.stringify(content) ?? "");

/** The text in a tool's result, without its pictures and documents. */
export const shownText = (content: unknown): string =>
  Array.isArray(content)
    ? content.map((part: ContentBlock) => (part.type === "text" ? part.text : "")).join("\n")
    : resultText(content);
