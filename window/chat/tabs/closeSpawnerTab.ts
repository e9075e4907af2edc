/*
 * Links a new chat's tab to the tab it was started from and, on request, closes that source tab.
 * The question to the user waits until the source chat has stopped generating, and the store's
 * normal close action does the rest.
 */
import { LogCategory, logger } from "../../core";
import { needs } from "../needs";
import { chatStore } from "../store/chatStore";
import type { TabStore } from "./access";

/** Closes the tab from which a new chat was started, if the agent requested that and the user agrees. */
export function armSpawnerCloseOnTabCreated(
  store: TabStore,
  newTabId: string,
  sourceId: string | null | undefined,
  isCloseRequested: boolean | undefined,
): void {
  if (!sourceId) return;
  // The link is stored even if no close was requested.
  store.getState().setSpawnedByTabId(newTabId, sourceId);
  if (newTabId && isCloseRequested) closeSpawnerTabWhenIdle(store, sourceId);
}

/** Asks the user after the chat's turn has ended. */
function closeSpawnerTabWhenIdle(store: TabStore, tabId: string): void {
  const isGenerating = (ids: string[]) => ids.includes(tabId);
  if (!isGenerating(chatStore.getState().generatingSessionIds)) return void askAndClose(store, tabId);
  logger.info(
    LogCategory.CHAT,
    `[StartNewChat] closeCurrentTab — source tab ${tabId} still generating; deferring close until its turn finishes`,
  );
  const unsubscribe = chatStore.subscribe(
    ({ generatingSessionIds }) => generatingSessionIds,
    (ids) => {
      if (isGenerating(ids)) return;
      // Unsubscribes before asking, so that later turns of the chat don't raise the question
      // again.
      unsubscribe();
      void askAndClose(store, tabId);
    },
  );
}

async function askAndClose(store: TabStore, tabId: string): Promise<void> {
  const tab = store.getState().tabs.find(({ id }) => id === tabId);
  // The tab may have been closed while its turn was finishing.
  if (!tab) return;
  const tabTitle = tab.title || "this chat";
  const log = (text: string) => logger.info(LogCategory.CHAT, `[StartNewChat] closeCurrentTab — ${text}`);
  let decision: "keep" | "close" | "always";
  try {
    decision = await needs.confirmClose({ tabId, tabTitle });
  } catch {
    // Without an answer the tab stays open, whatever made the confirmation fail.
    return log(`confirmation queue full; keeping source tab ${tabId} open`);
  }
  // Both "close" and "always" go on to close the tab; they differ here only in the log.
  if (decision === "keep") return log(`user kept source tab ${tabId} open`);
  log(`closing source tab ${tabId} (decision=${decision})`);
  try {
    await store.getState().handleCloseTab(tabId);
  } catch (error) {
    logger.warn(LogCategory.CHAT, `[StartNewChat] Failed to close source tab ${tabId} {}`, String(error));
  }
}
