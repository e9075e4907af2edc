import type { TabStore } from "./access";
import type { TabStoreKey } from "./mountedKey";
import { reviewTabId, reviewTabTitle } from "./tabKinds";

/**
 * The tab stores that this window keeps at hand, the one used last standing last. Projects in the
 * background keep theirs, so that their chats go on and coming back is instant.
 */
export const liveTabStores = new Map<TabStoreKey, TabStore>();

/** The stores in which the chat or its review has a tab, shown or not. */
export const tabStoresOfChat = (chatId: string) =>
  [...liveTabStores.values()]
    .map((store) => store.getState())
    .filter(({ tabs }) => tabs.some(({ id }) => id === chatId || id === reviewTabId(chatId)));

/** Closes the tabs of a chat that is gone. */
export function removeChatTabs(chatId: string, stores = tabStoresOfChat(chatId)): void {
  for (const { removeTab } of stores) for (const id of [reviewTabId(chatId), chatId]) removeTab(id);
}

/** A title comes after its turn, when the user may have gone to another project or to the studio. */
export function retitleChatTab(chatId: string, title: string): void {
  for (const { updateTab } of tabStoresOfChat(chatId)) {
    updateTab(chatId, { title });
    updateTab(reviewTabId(chatId), { title: reviewTabTitle(title) });
  }
}
