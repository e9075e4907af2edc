import type { TabStore } from "./access";
import type { TabStoreKey } from "./mountedKey";

/**
 * The tab stores that this window keeps at hand, the one used last standing last. Projects in the
 * background keep theirs, so that their chats go on and coming back is instant.
 */
export const liveTabStores = new Map<TabStoreKey, TabStore>();

/** A title comes after its turn, when the user may have gone to another project or to the studio. */
export function retitleChatTab(chatId: string, title: string): void {
  for (const store of liveTabStores.values()) {
    const { tabs, updateTab, saveTabState } = store.getState();
    if (!tabs.some(({ id }) => id === chatId)) continue;
    updateTab(chatId, { title });
    void saveTabState();
  }
}
