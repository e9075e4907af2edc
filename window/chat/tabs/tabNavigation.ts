import type { TabStore } from "./access";
import { getAdjacentTabAcrossPanes } from "./adjacentTab";
import { panesOf } from "./makeTabStore";

type Direction = "next" | "prev";

/** Goes to the next or previous tab over all panes, and unfolds its group. */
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

/** The terminal panel goes through its own panes with these keys. */
export const isInTerminalPanel = ({ target }: Event): boolean =>
  target instanceof Element && target.closest('[data-testid="terminal-panel"]') !== null;
