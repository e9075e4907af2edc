import type { WorkspaceMode } from "../../../contract";
import { copySharing } from "../history/values";
import type { SelectorStore } from "../selectorStore";
import type { StorePanes } from "./panesOfStore";
import { shownTabOf } from "./shownTab";
import { paneOf } from "./tabKinds";
import type { Tab, TabStoreFields, TabStoreState } from "./types";

/** Functions with which the actions of a tab store read and change it. */
export interface TabAccess {
  get(): TabStoreState;
  /**
   * Changes fields of the store. Listeners are only called for real changes. The active tab is always the one that
   * the active pane shows, so setting another active tab also changes the active pane.
   */
  write(fields: Partial<Omit<TabStoreFields, "unsavedFiles">>): void;
  findTab(tabId: string | null | undefined): Tab | undefined;
  panes: StorePanes;
  projectPath: string | null;
  workspaceMode: WorkspaceMode;
  /** whether the window shows this store's project; other stores never change the active chat */
  isMounted(): boolean;
}

export function createWrite(
  get: () => TabStoreState,
  set: (fields: Partial<TabStoreState>) => void,
  panes: StorePanes,
): TabAccess["write"] {
  function change(fields: Partial<TabStoreFields>): void {
    const held = get() as unknown as Record<string, unknown>;
    const changed = Object.entries(fields).flatMap(([name, value]) => {
      const shared = copySharing(value, held[name]);
      return shared === held[name] ? [] : [[name, shared]];
    });
    if (changed.length > 0) set(Object.fromEntries(changed));
  }

  /** If a browser page is shown beside its chat, both move to another pane together. */
  function withPagesBesideChats(fields: Partial<TabStoreFields>): Partial<TabStoreFields> {
    const { tabs, dockedBrowserTabs } = { ...get(), ...fields };
    const moved = Object.entries(dockedBrowserTabs).flatMap(([chatId, pageId]): [string, string][] => {
      const [chat, page] = [chatId, pageId].map((id) => tabs.find((tab) => tab.id === id));
      return chat && page && paneOf(chat) !== paneOf(page) ? [[pageId, paneOf(chat)]] : [];
    });
    if (moved.length === 0) return fields;
    const paneIds = new Map(moved);
    const follow = (tab: Tab) => (paneIds.has(tab.id) ? { ...tab, paneId: paneIds.get(tab.id) } : tab);
    return { ...fields, tabs: tabs.map(follow) };
  }

  return (given) => {
    const fields = withPagesBesideChats(given);
    const next = { ...get(), ...fields };
    const named = next.tabs.find(({ id }) => id === fields.activeTabId);
    const paneId = named ? paneOf(named) : panes.activeLeafId();
    const activeTabIdByPane = { ...next.activeTabIdByPane, ...(named && { [paneId]: named.id }) };
    const activeTabId = shownTabOf({ ...next, activeTabIdByPane }, paneId)?.id ?? null;
    activeTabIdByPane[paneId] = activeTabId;
    change({ ...fields, activeTabId, activeTabIdByPane });
    if (named && panes.hasLeaf(paneId)) panes.setActivePane(paneId);
  };
}

export type TabStore = SelectorStore<TabStoreState>;
