import { ROOT_PANE_ID } from "../../../contract";
import { listPaneLeafIds, type PaneLayout, rootLeaf, usePaneLayoutStore, withoutPane } from "../../core";

import { resolvePaneId } from "./tabKinds";

/**
 * The panes of one tab store. The window shows the panes of one project. The stores of other projects keep their own,
 * so that changes to their tabs don't affect what the user sees.
 */
export interface StorePanes {
  layout(): PaneLayout;
  replace(layout: PaneLayout): void;
  setActivePane(paneId: string): void;
  closePane(paneId: string): void;
  activePaneId(): string;
  /** the active pane, or the first one if the active pane doesn't exist */
  activeLeafId(): string;
  hasLeaf(paneId: string): boolean;
  /** shows this store's panes in the window, until the returned function is called */
  show(): () => void;
}

const freshLayout = (): PaneLayout => ({ rootPane: rootLeaf(), activePaneId: ROOT_PANE_ID });
const visibleLayout = (): PaneLayout => {
  const { rootPane, activePaneId } = usePaneLayoutStore.getState();
  return { rootPane, activePaneId };
};

/** null before the first project is shown; until then, every store uses the window's panes */
let shown: StorePanes | null = null;

export function createStorePanes(): StorePanes {
  let remembered = freshLayout();
  const isShown = () => shown === null || shown === panes;

  const panes: StorePanes = {
    layout: () => (isShown() ? visibleLayout() : remembered),
    replace: (layout) => {
      if (isShown()) usePaneLayoutStore.setState(layout);
      else remembered = layout;
    },
    setActivePane: (activePaneId) => {
      if (panes.layout().activePaneId !== activePaneId) panes.replace({ ...panes.layout(), activePaneId });
    },
    closePane: (paneId) => panes.replace(withoutPane(panes.layout(), paneId)),
    activePaneId: () => resolvePaneId(panes.layout().activePaneId),
    activeLeafId: () => {
      const { rootPane, activePaneId } = panes.layout();
      const leafIds = listPaneLeafIds(rootPane);
      return leafIds.includes(activePaneId) ? activePaneId : leafIds[0];
    },
    hasLeaf: (paneId) => listPaneLeafIds(panes.layout().rootPane).includes(paneId),
    show: () => {
      const wasShown = isShown();
      // Must be set first. Otherwise, listeners would apply the new panes to the previous project's tabs.
      shown = panes;
      if (!wasShown) usePaneLayoutStore.setState(remembered);
      return () => {
        remembered = visibleLayout();
      };
    },
  };
  return panes;
}
