import type {
  LanguageModelV3Message,
  LanguageModelV3Prompt,
  SharedV3ProviderOptions,
} from "@ai-sdk/provider";
import type { ModelMessage } from "../modelCall";
import { type MessagePart, messageParts } from "./messageParts";
import type { Reader } from "./reader";
import type { MediaFolder } from "./readMedia";
import { isResult, orderTurns, type Turn } from "./turns";

export type BuildPrompt = (messages: ModelMessage[], reader: Reader) => Promise<LanguageModelV3Prompt>;

/**
 * Converts a chat's messages into the form that the AI SDK expects. The converted messages are kept, since each request
 * of a long run contains them again.
 */
export function createBuildPrompt(mediaFolder: MediaFolder): BuildPrompt {
  const made = new WeakMap<ModelMessage, { reader: string; parts: MessagePart[] }>();

  return async (messages, reader) => {
    const readerKey = JSON.stringify(reader);
    const partsOf = async (message: ModelMessage): Promise<MessagePart[]> => {
      const known = made.get(message);
      if (known?.reader === readerKey) return known.parts;
      const parts = await messageParts(message, reader, mediaFolder);
      made.set(message, { reader: readerKey, parts });
      return parts;
    };

    const firstOther = messages.findIndex(({ role }) => role !== "system");
    const system = messages.slice(0, firstOther < 0 ? messages.length : firstOther);
    const turns: Turn[] = [];
    for (const message of messages.slice(system.length))
      turns.push({
        role: message.role === "assistant" ? "assistant" : "user",
        parts: await partsOf(message),
      });

    const prompt: LanguageModelV3Prompt = orderTurns(turns, reader).flatMap((turn) =>
      toMessages(turn, reader),
    );
    if (reader.thinkingOff) prompt.forEach(turnThinkingOff);
    const instructions = (await Promise.all(system.map(partsOf)))
      .flat()
      .map((part) => (part.type === "text" ? part.text : ""))
      .join("\n\n");
    if (instructions) prompt.unshift({ role: "system", content: instructions });
    if (reader.protocol === "anthropic-messages") markForCache(prompt);
    return prompt;
  };
}

function toMessages({ role, parts }: Turn, reader: Reader): LanguageModelV3Message[] {
  if (role === "assistant")
    return [{ role, content: withBreaks(parts, reader), providerOptions: reasoningFields(parts, reader) }];
  const results = parts.filter(isResult);
  const others = parts.filter((part) => part.type === "text" || part.type === "file");
  return [
    ...(results.length ? [{ role: "tool" as const, content: results }] : []),
    ...(others.length ? [{ role: "user" as const, content: others }] : []),
  ];
}

/** Puts blank lines between an answer's texts, since the AI SDK would join them without a break. */
function withBreaks<Part extends { type: string }>(parts: Part[], { protocol }: Reader): Part[] {
  if (protocol !== "openai-chat-completions") return parts;
  const last = parts.findLastIndex(({ type }) => type === "text");
  return parts.map((part, index) =>
    part.type === "text" && "text" in part && index < last
      ? { ...part, text: `${String(part.text).trimEnd()}\n\n` }
      : part,
  );
}

/**
 * Returns the reasoning that is sent back to the server with an earlier answer. Some servers refuse an answer
 * without reasoning, so they get dots if there is none.
 */
function reasoningFields(parts: MessagePart[], { reasoning }: Reader): SharedV3ProviderOptions | undefined {
  if (reasoning === "none") return undefined;
  const fields = Object.assign(
    reasoning === "always" ? { reasoning_content: "..." } : {},
    ...parts.map((part) => part.type === "reasoning" && part.providerOptions?.openaiCompatible),
  );
  return Object.keys(fields).length ? { openaiCompatible: fields } : undefined;
}

/**
 * Adds "/no_think" to a user's message, which tells the model not to reason. Every message of the user gets
 * this ending. If only the last one had it, the earlier messages would differ from those in the server's
 * cache.
 */
function turnThinkingOff(message: LanguageModelV3Message): void {
  const last = message.role === "user" && message.content.at(-1);
  if (last && last.type === "text" && !last.text.endsWith("/no_think"))
    message.content.splice(-1, 1, { ...last, text: `${last.text} /no_think` });
}

const CACHED: SharedV3ProviderOptions = { anthropic: { cacheControl: { type: "ephemeral" } } };

/**
 * Marks the places up to which the provider should cache the prompt. Anthropic accepts four marks. Only three are set
 * here, since the messages may already contain one.
 */
function markForCache(prompt: LanguageModelV3Prompt): void {
  const answer = prompt.findLastIndex(({ role }) => role === "assistant");
  const ends = [prompt.findIndex(({ role }) => role === "system"), answer - 1, prompt.length - 1];
  for (const index of new Set(ends))
    if (prompt[index]) prompt[index] = { ...prompt[index], providerOptions: CACHED };
}
