/** The scroll position at which the user left a chat. */
export interface ScrollPlace {
  isAtBottom: boolean;
  scrollTop: number;
}

const MOST_CHATS = 500;
const places = new Map<string, ScrollPlace>();

/** The scroll positions of the chats that were left last, until the window closes. */
export const chatScrollMemory = {
  get: (chatId: string): ScrollPlace | undefined => places.get(chatId),
  set(chatId: string, place: ScrollPlace): void {
    places.delete(chatId);
    places.set(chatId, place);
    if (places.size > MOST_CHATS) places.delete([...places.keys()][0]);
  },
};
