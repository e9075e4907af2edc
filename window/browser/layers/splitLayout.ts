const LAST_LAYOUT_KEY = "vantre:browserPanelLastLayout";
const keyOf = (chatId: string) => `vantre:browserPanel:${chatId}`;

/** The width of the chat, in percent. */
export const CHAT_SHARE = { min: 30, max: 80, first: 67 };

export const clampShare = (share: number): number =>
  Math.min(CHAT_SHARE.max, Math.max(CHAT_SHARE.min, share));

function read(key: string): number | undefined {
  try {
    const { chat } = JSON.parse(localStorage.getItem(key) ?? "");
    return Number.isFinite(chat) ? clampShare(chat) : undefined;
  } catch {
    return undefined;
  }
}

/** A chat without its own value uses the one that the user last set for another chat. */
export const readChatShare = (chatId: string): number =>
  read(keyOf(chatId)) ?? read(LAST_LAYOUT_KEY) ?? CHAT_SHARE.first;

export function saveChatShare(chatId: string, chat: number): void {
  try {
    for (const key of [keyOf(chatId), LAST_LAYOUT_KEY])
      localStorage.setItem(key, JSON.stringify({ chat, browser: 100 - chat }));
  } catch {
    // If storage is full, only the width is lost.
  }
}
