import type { TabStore } from "./access";
import { getAdjacentTabAcrossPanes } from "./adjacentTab";
import { panesOf } from "./makeTabStore";

type Direction = "next" | "prev";

/** Shows the next or previous tab in all panes, and expands its group. */
export function goToAdjacentTab(store: TabStore, direction: Direction): void {
  const panes = panesOf(store);
  const state = store.getState();
  const place = getAdjacentTabAcrossPanes(
    { ...panes.layout(), ...state, dockedIds: new Set(Object.values(state.dockedBrowserTabs)) },
    direction,
  );
  if (!place) return;
  const groupId = state.tabs.find(({ id }) => id === place.tabId)?.groupId;
  if (groupId && state.tabGroups.some(({ id, isCollapsed }) => id === groupId && isCollapsed))
    state.toggleGroupCollapsed(groupId);
  state.handleSelectTab(place.tabId);
}

/** Whether the event comes from the terminal panel, which uses the same keys for its own panes. */
export const isInTerminalPanel = ({ target }: Event): boolean =>
  target instanceof Element && target.closest('[data-testid="terminal-panel"]') !== null;
