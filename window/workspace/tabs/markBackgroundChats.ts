import { raise } from "../../bridge";
import { chatStore, getCurrentTabStoreActions } from "../../chat";
import { isDagChildChat } from "../../taskgraph";
import { setTabStatus, type TabStatus } from "./tabStatusStore";

const isInFront = (chatId: string): boolean => chatId === getCurrentTabStoreActions()?.getActiveTabId();

/** Remembers what happened in a chat, unless the user is looking at it. A plan's chat speaks for its agents. */
function mark(chatId: string | undefined, status: TabStatus): void {
  if (chatId && !isInFront(chatId) && !isDagChildChat(chatId)) setTabStatus(chatId, status);
}

/** Has the tabs tell what their chats did unseen: finished or failed. */
export function markBackgroundChats(): void {
  chatStore.getState().subscribeToGeneratingChanges((chatId, wasGenerating, isGenerating) => {
    if (!wasGenerating || isGenerating) return;
    mark(chatId, "done");
    raise("CHAT_RESPONSE_RECEIVED", { chatId });
  });
  chatStore.subscribe(
    ({ errorSessionIds }) => errorSessionIds,
    (ids, before) => {
      for (const id of ids) if (!before.includes(id)) mark(id, "error");
    },
  );
}
