import type { AssistantMessageData, ChatMessage, UserMessageData } from "../../../contract";
import { chatStore } from "../../chat";

/** The height of a row without its text, in px. */
const LEAST_HEIGHT = 100;
/** The average height that one character adds, in px. It includes the short lines of lists and code. */
const HEIGHT_OF_CHARACTER = 0.5;
/** The height to which long messages of the user are folded, in px. */
const HIGHEST_OF_USER = 400;
const MOST_CHATS = 50;
const heightsByChat = new Map<string, Map<string, number>>();

/** Remembers the height of a drawn row, so that the chat opens again where the user left it. */
export function noteRowHeight(chatId: string, messageId: string, height: number): void {
  const heights = heightsByChat.get(chatId) ?? new Map();
  heightsByChat.delete(chatId);
  heightsByChat.set(chatId, heights.set(messageId, height));
  if (heightsByChat.size > MOST_CHATS) heightsByChat.delete([...heightsByChat.keys()][0]);
}

export const rowHeight = (chatId: string, messageId: string): number =>
  heightsByChat.get(chatId)?.get(messageId) ??
  estimateHeight(chatStore.getState().getMessage(chatId, messageId));

/** The likely height of a row that was never drawn. */
function estimateHeight(message: ChatMessage | null): number {
  if (!message) return LEAST_HEIGHT;
  const { variants, responseContent = [] } = message.messageData as Partial<
    UserMessageData & AssistantMessageData
  >;
  let length = message.isUser ? (Object.values(variants ?? {})[0]?.text.length ?? 0) : 0;
  for (const { type, content } of responseContent)
    if (type === "raw_text" && typeof content === "string") length += content.length;
  const height = length * HEIGHT_OF_CHARACTER;
  return LEAST_HEIGHT + (message.isUser ? Math.min(height, HIGHEST_OF_USER) : height);
}
