/*
 * Saves a project's tab layout through the host and restores it. A restore must succeed first: it
 * sets tabsRestored, without which saveTabState writes nothing. After that, each save request
 * restarts a short timer, and the record is built from the state at the moment of writing, so a
 * burst of changes is stored once. Failed saves are logged and not repeated.
 */
import { LogCategory, logger } from "../../core";
import { hostAPI } from "../hostAPI";
import type { TabAccess } from "./access";
import { buildSavedTabState } from "./layoutRecord";
import { loadTabs } from "./loadTabs";
import type { TabActions } from "./types";

export type LayoutActions = Pick<TabActions, "saveTabState" | "loadTabs" | "_restoreTabs">;

const SAVE_DELAY_MS = 100;
/** On these events, the layout is saved at once, since the page is being closed. */
const LEAVING = ["beforeunload", "pagehide"];

/** Whether the page only runs a routine. Its tabs must not replace the saved tabs of the user's window. */
const keepsNoLayout = (): boolean => globalThis.window?.routinesAPI?.isExecutorWindow === true;

export function createLayoutActions(tabs: TabAccess): LayoutActions {
  /** set after a change until the host has stored it */
  let timer: ReturnType<typeof setTimeout> | undefined;
  let restore: { projectPath: string | null; done: Promise<void> } | undefined;

  /** Reads the saved layout. Until then, nothing is saved, since that would replace it. */
  async function restoreTabs(): Promise<void> {
    // The path is kept from before the wait. If the project has changed meanwhile, the restore
    // fails and tabsRestored isn't set.
    const { currentPath, loadTabs } = tabs.get();
    if (!(await loadTabs()) || tabs.get().currentPath !== currentPath)
      throw new Error("The tabs of the project could not be read.");
    tabs.write({ tabsRestored: true });
  }

  async function write(): Promise<void> {
    const { currentPath, workspaceMode } = tabs.get();
    if (!currentPath) return;
    const { chatSaveTabState } = hostAPI();
    if (!chatSaveTabState) {
      logger.error(LogCategory.CHAT, "TabStore: chatSaveTabState is not available");
      return;
    }
    try {
      const record = buildSavedTabState(tabs.get(), tabs.panes.layout());
      if (record.activeTabId !== null && record.activeTabId !== tabs.get().activeTabId)
        logger.warn(
          LogCategory.CHAT,
          "TabStore: Active tab not present in persisted tabs; writing a fallback but keeping UI active tab unchanged",
        );
      if (!(await chatSaveTabState(currentPath, record, workspaceMode)))
        logger.error(LogCategory.CHAT, "TabStore: Failed to save tab state - operation returned false");
    } catch (error) {
      logger.error(LogCategory.CHAT, "TabStore: Failed to save tab state {}", String(error));
    }
  }

  function writeSoon(): void {
    clearTimeout(timer);
    const own = setTimeout(async () => {
      await write();
      // If another change came while the host was storing, the timer is a newer one, and it and
      // its listeners must stay.
      if (timer === own) settle();
    }, SAVE_DELAY_MS);
    timer = own;
    for (const event of LEAVING) globalThis.addEventListener?.(event, writeNow);
  }

  function writeNow(): void {
    // Cancels the timer first, so the layout isn't written twice. The host is called before the
    // first wait in write, so the request goes out while the event is still being handled.
    settle();
    void write();
  }

  function settle(): void {
    clearTimeout(timer);
    timer = undefined;
    for (const event of LEAVING) globalThis.removeEventListener?.(event, writeNow);
  }

  return {
    saveTabState: async () => {
      if (keepsNoLayout()) return;
      const { currentPath, tabsRestored } = tabs.get();
      if (!currentPath) {
        logger.warn(LogCategory.CHAT, "TabStore: Cannot save tab state - no current path");
        return;
      }
      if (!tabsRestored) {
        logger.warn(
          LogCategory.CHAT,
          `TabStore: Refusing to persist tab state for ${currentPath} — tabs were never restored`,
        );
        return;
      }
      writeSoon();
    },
    // True lets a restore succeed in such a window without loading anything.
    loadTabs: async () => keepsNoLayout() || loadTabs(tabs),
    _restoreTabs: () => {
      const { tabsRestored, currentPath } = tabs.get();
      if (tabsRestored) return Promise.resolve();
      // Callers for the same project share one running restore.
      if (restore?.projectPath === currentPath) return restore.done;
      const started = { projectPath: currentPath, done: restoreTabs() };
      restore = started;
      const forget = () => {
        // A restore for another project may have replaced this one by now.
        if (restore === started) restore = undefined;
      };
      // Failures are forgotten too, so a later call tries again. The caller still gets the
      // rejection through the returned promise.
      started.done.then(forget, forget);
      return started.done;
    },
  };
}
