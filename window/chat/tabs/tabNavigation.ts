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
  panes.setActivePane(place.paneId);
  const groupId = state.tabs.find(({ id }) => id === place.tabId)?.groupId;
  if (groupId && state.tabGroups.some(({ id, isCollapsed }) => id === groupId && isCollapsed))
    state.toggleGroupCollapsed(groupId);
  state.handleSelectTab(place.tabId);
}

const DIRECTIONS: Record<string, Direction> = { ArrowRight: "next", ArrowLeft: "prev" };

/** Alt with an arrow, on a Mac Command and Option with one. The terminal panel uses those keys itself. */
export function directionOfShortcut(event: KeyboardEvent): Direction | undefined {
  const isMac = navigator.platform.toUpperCase().includes("MAC");
  const holdsKeys = event.altKey && event.metaKey === isMac && !event.shiftKey && !event.ctrlKey;
  const isInTerminal =
    event.target instanceof Element && event.target.closest('[data-testid="terminal-panel"]') !== null;
  return holdsKeys && !isInTerminal ? DIRECTIONS[event.key] : undefined;
}
