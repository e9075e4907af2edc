import { raise } from "../../bridge";
import { chatStore, getCurrentTabStoreActions } from "../../chat";
import { isDagChildChat } from "../../taskgraph";
import { setTabStatus, type TabStatus } from "./tabStatusStore";

const isInFront = (chatId: string): boolean => chatId === getCurrentTabStoreActions()?.getActiveTabId();

/** Marks the chat's tab, unless the user is looking at it. The child chats of a plan are never marked. */
function mark(chatId: string | undefined, status: TabStatus): void {
  if (chatId && !isInFront(chatId) && !isDagChildChat(chatId)) setTabStatus(chatId, status);
}

/** Marks the tabs of chats that finish, fail or break off while the user isn't looking at them. */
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
  // A reply breaks off when its window reloads or closes.
  window.addEventListener("pagehide", () => {
    for (const id of chatStore.getState().generatingSessionIds) mark(id, "error");
  });
}
