import { ROOT_PANE_ID } from "../../../contract";
import { listPaneLeafIds, type PaneLayout, rootLeaf, usePaneLayoutStore, withoutPane } from "../../core";

import { resolvePaneId } from "./tabKinds";

/**
 * The panes of one tab store. A window shows the panes of one project; the stores of the others remember
 * theirs, so that what happens to their tabs doesn't touch what the user sees.
 */
export interface StorePanes {
  layout(): PaneLayout;
  replace(layout: PaneLayout): void;
  setActivePane(paneId: string): void;
  closePane(paneId: string): void;
  activePaneId(): string;
  /** the active pane, or the first one when that isn't in the tree */
  activeLeafId(): string;
  hasLeaf(paneId: string): boolean;
  /** puts this store's panes into the window until the returned function takes them out again */
  show(): () => void;
}

const freshLayout = (): PaneLayout => ({ rootPane: rootLeaf(), activePaneId: ROOT_PANE_ID });
const visibleLayout = (): PaneLayout => {
  const { rootPane, activePaneId } = usePaneLayoutStore.getState();
  return { rootPane, activePaneId };
};

/** none before any project is shown; a store then works on the window's panes */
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
      // This comes first: otherwise those who follow the panes would fit the previous project's tabs to them.
      shown = panes;
      if (!wasShown) usePaneLayoutStore.setState(remembered);
      return () => {
        remembered = visibleLayout();
      };
    },
  };
  return panes;
}
