import type { TabStore } from "./access";
import type { TabStoreKey } from "./mountedKey";
import { reviewTabId, reviewTabTitle } from "./tabKinds";

/**
 * The tab stores in memory, the most recently used last. Projects that aren't shown keep their stores, so that their
 * chats continue and switching back is instant.
 */
export const liveTabStores = new Map<TabStoreKey, TabStore>();

/** The stores in which the chat or its review has a tab, including those of projects that aren't shown. */
export const tabStoresOfChat = (chatId: string) =>
  [...liveTabStores.values()]
    .map((store) => store.getState())
    .filter(({ tabs }) => tabs.some(({ id }) => id === chatId || id === reviewTabId(chatId)));

export function removeChatTabs(chatId: string, stores = tabStoresOfChat(chatId)): void {
  for (const { removeTab } of stores) for (const id of [reviewTabId(chatId), chatId]) removeTab(id);
}

/** Changes the chat's title in all stores, since the window may show another project by now. */
export function retitleChatTab(chatId: string, title: string): void {
  for (const { updateTab } of tabStoresOfChat(chatId)) {
    updateTab(chatId, { title });
    updateTab(reviewTabId(chatId), { title: reviewTabTitle(title) });
  }
}
