/** Stands for the height of a row that was never drawn. */
const ESTIMATE = 200;
const MOST_CHATS = 50;
const heightsByChat = new Map<string, Map<string, number>>();

/** How high the rows of a chat were when they were last drawn, so that it opens again where it was left. */
export function noteRowHeight(chatId: string, messageId: string, height: number): void {
  const heights = heightsByChat.get(chatId) ?? new Map();
  heightsByChat.delete(chatId);
  heightsByChat.set(chatId, heights.set(messageId, height));
  if (heightsByChat.size > MOST_CHATS) heightsByChat.delete([...heightsByChat.keys()][0]);
}

export const rowHeight = (chatId: string, messageId: string): number =>
  heightsByChat.get(chatId)?.get(messageId) ?? ESTIMATE;
