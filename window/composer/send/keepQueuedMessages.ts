import { chatStore, promptInputStore } from "../../chat";
import { queuedDrafts } from "../../context";

/** Messages wait for their turn only as long as their page is open: a page that goes leaves them as drafts. */
export function keepQueuedMessages(): void {
  for (const { chatId, draft } of [...queuedDrafts.values()].reverse())
    promptInputStore.getState().giveBack(chatId, draft, chatStore.getState().getSessionProject(chatId));
  queuedDrafts.clear();
}
