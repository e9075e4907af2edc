/*
 * Builds the messages that ask a model to explain a code change or a piece of selected code. One
 * of the two prompt builders words the question, and explanationMessages puts it after the text of
 * the latest chat messages. Nothing here reads the chat store or sends a request; the caller does
 * both.
 */
import type { ChatMessage, ProviderMessage } from "../../../contract";

/** The messages for a model that explains code of a chat: the chat's last messages, and the question. */

const MOST_MESSAGES = 10;

const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``;

/**
 * An empty string means that a side has no text: ("", "x") is worded as an addition and ("x", "")
 * as a removal.
 */
function describeChange(oldText: string, newText: string): string {
  if (oldText && newText) return `The code changed from:\n${fenced(oldText)}\nto:\n${fenced(newText)}`;
  return newText ? `This code was added:\n${fenced(newText)}` : `This code was removed:\n${fenced(oldText)}`;
}

export const changePrompt = (oldText: string, newText: string): string =>
  [
    "Based on the conversation context, explain this code change:",
    describeChange(oldText, newText),
    "Provide only an explanation of what this change does and why it might have been made in the context of higher level plan. No preamble or restating the code. Explain it at the level a novice developer would understand. Keep it to under 100 words. Do not use markdown formatting.",
  ].join("\r\n\r\n");

export const selectionPrompt = (selectedText: string): string =>
  [
    "Based on the conversation context, explain what this selected code does:",
    selectedText,
    "Provide a clear explanation of what this code snippet does and its purpose. Focus on functionality and intent. Explain it at the level a novice developer would understand. Keep it concise (under 100 words). Do not use markdown formatting.",
  ].join("\r\n\r\n");

function textOf({ messageData }: ChatMessage): string {
  if ("variants" in messageData) {
    const variants = Object.values(messageData.variants ?? {});
    // With || a default variant whose text is still empty is passed over too, and the first
    // variant is used.
    return variants.find(({ isDefault }) => isDefault)?.text || variants[0]?.text || "";
  }
  if (!("responseContent" in messageData)) return "";
  return messageData.responseContent
    .map((item) => {
      if (item.type === "raw_text") return item.content;
      return item.type === "code_block" ? item.content.text : "";
    })
    .join("\n");
}

/**
 * The slice runs before the filters, so messages without data or text count towards the limit and
 * fewer may be sent. The prompt comes last, even when the chat is empty.
 */
export const explanationMessages = (messages: readonly ChatMessage[], prompt: string): ProviderMessage[] => [
  ...messages
    .slice(-MOST_MESSAGES)
    .filter(({ messageData }) => messageData)
    .map((message) => ({
      role: message.isUser ? ("user" as const) : ("assistant" as const),
      content: textOf(message),
    }))
    .filter(({ content }) => content),
  { role: "user", content: prompt },
];
