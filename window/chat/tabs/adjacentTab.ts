/*
 * Steps through the tabs of all panes as if they formed one row: the panes' tab orders are joined
 * in leaf order, and the result names both the tab and its pane.
 */
import { listPaneLeafIds, type PaneLayout } from "../../core";
import { orderVisibleTabIds } from "./tabOrder";
import type { TabStoreState } from "./types";

export interface TabPlaces
  extends PaneLayout,
    Pick<TabStoreState, "activeTabIdByPane" | "getTabsForPane" | "tabGroups"> {
  dockedIds: ReadonlySet<string>;
}

interface TabPlace {
  paneId: string;
  tabId: string;
}

/** The next or previous tab in all panes, including collapsed groups. After the last tab comes the first. */
export function getAdjacentTabAcrossPanes(
  { rootPane, activePaneId, activeTabIdByPane, getTabsForPane, tabGroups, dockedIds }: TabPlaces,
  direction: "next" | "prev",
): TabPlace | null {
  const places = listPaneLeafIds(rootPane).flatMap((paneId): TabPlace[] =>
    orderVisibleTabIds(getTabsForPane(paneId), tabGroups, dockedIds).map((tabId) => ({ paneId, tabId })),
  );
  // With fewer than two tabs there is nowhere to go.
  if (places.length < 2) return null;
  const inActivePane = places.filter(({ paneId }) => paneId === activePaneId);
  // If the pane's active tab isn't in the row, its first tab is the starting point.
  const start =
    inActivePane.find(({ tabId }) => tabId === activeTabIdByPane[activePaneId]) ?? inActivePane[0];
  if (!start) return (direction === "next" ? places[0] : places.at(-1)) ?? null;
  const index = places.indexOf(start) + (direction === "next" ? 1 : -1);
  // With three places, going on from index 2 gives 3 % 3 = 0, the first. Going back from 0 gives
  // -1, which at() counts from the end.
  return places.at(index % places.length) ?? null;
}
