import type { ModelPreset } from "../../../contract";
import type { ModelMessage } from "../../models/modelCall";

const MOST_CHARACTERS = 48_000;

const isTyped = ({ role, content }: ModelMessage) => role === "user" && typeof content === "string";

/**
 * Returns the newest part of a conversation that fits into a request to the model. `fixed` is the number of characters
 * that the rest of the request takes up. The first message is always the user's, since providers demand it.
 */
export function fitHistory(history: ModelMessage[], preset: ModelPreset, fixed: number): ModelMessage[] {
  // counts 2.5 characters for each token
  let room = Math.min(MOST_CHARACTERS, (preset.max_tokens ?? 8000) * 2.5 - fixed);
  let first = history.length;
  for (let at = history.length - 1; at >= 0; at--) {
    room -= JSON.stringify(history[at].content).length;
    if (room < 0 && first < history.length) return history.slice(first);
    if (isTyped(history[at])) first = at;
  }
  return first === 0 ? history : [{ role: "user", content: "(The conversation begins.)" }, ...history];
}

export const textOf = ({ content }: ModelMessage): string =>
  typeof content === "string"
    ? content
    : content.map((block) => (block.type === "text" ? block.text : "")).join("");

/**
 * Called when the user has deleted facts about themselves. Replaces the words of these facts in a message that the
 * model wrote. Messages from the user stay as they are.
 */
export function withoutWords(message: ModelMessage, words: string[]): ModelMessage {
  if (message.role !== "assistant") return message;
  const strike = (text: string) => words.reduce((left, word) => left.replaceAll(word, "…"), text);
  const strikeIn = (input: unknown) =>
    JSON.parse(JSON.stringify(input), (_key, value) => (typeof value === "string" ? strike(value) : value));
  const { content } = message;
  if (typeof content === "string") return { ...message, content: strike(content) };
  return {
    ...message,
    content: content.map((block) =>
      block.type === "text"
        ? { ...block, text: strike(block.text) }
        : block.type === "tool_use"
          ? { ...block, input: strikeIn(block.input) }
          : block,
    ),
  };
}
