/*
 * Holds the window's pane tree and active pane, and offers the actions that change them. The
 * actions leave the tree work to the pure functions in `paneTree`, which return the same object
 * when nothing changed. Splitting and closing compare references to see whether there is anything
 * to store.
 */
import { create } from "zustand";
import { subscribeWithSelector } from "zustand/middleware";
import { ROOT_PANE_ID } from "../../../contract";
import {
  countPaneLeaves,
  listPaneLeafIds,
  mapPaneTree,
  newPaneId,
  type PaneLayout,
  replacePaneNode,
  rootLeaf,
  type SplitDirection,
  withoutPane,
} from "./paneTree";

const MAX_PANES = 8;
const MIN_PANE_RATIO = 0.15;
const MAX_PANE_RATIO = 0.85;

export interface PaneLayoutState extends PaneLayout {
  /** Adds a pane beside this one or below it. Returns the new pane's id, or null if there's no room. */
  splitPane(paneId: string, direction: SplitDirection): string | null;
  closePane(paneId: string): void;
  resizePane(splitId: string, ratio: number): void;
  setActivePane(paneId: string): void;
  getPaneCount(): number;
  getLeafIds(): string[];
  resetPanes(): void;
}

/**
 * Keeps either side of a split from getting too narrow: 0.05 becomes 0.15, and 0.95 becomes 0.85.
 */
const clampPaneRatio = (ratio: number): number => Math.min(MAX_PANE_RATIO, Math.max(MIN_PANE_RATIO, ratio));

/** The layout of this window's panes. The tree and the active pane always change together. */
export const usePaneLayoutStore = create<PaneLayoutState>()(
  subscribeWithSelector((set, get) => ({
    rootPane: rootLeaf(),
    activePaneId: ROOT_PANE_ID,

    splitPane: (paneId, direction) => {
      const { rootPane } = get();
      // Counts leaves only, so the split nodes between them don't use up room.
      if (countPaneLeaves(rootPane) >= MAX_PANES) return null;
      const leafId = newPaneId();
      const splitId = newPaneId();
      // The old node moves unchanged into `first`, below a new split that takes its place in the
      // tree.
      const tree = replacePaneNode(rootPane, paneId, (node) => ({
        type: "split",
        id: splitId,
        direction,
        ratio: 0.5,
        first: node,
        second: { type: "leaf", id: leafId },
      }));
      // The same tree means that no node has this id, so the state and the focus stay as they
      // were.
      if (tree === rootPane) return null;
      set({ rootPane: tree, activePaneId: leafId });
      return leafId;
    },

    closePane: (paneId) => {
      const { rootPane, activePaneId } = get();
      const layout = withoutPane({ rootPane, activePaneId }, paneId);
      // For an unknown id or the last pane, `withoutPane` hands back the same tree, and skipping
      // `set` spares the subscribers a notification.
      if (layout.rootPane !== rootPane) set(layout);
    },

    resizePane: (splitId, ratio) =>
      set(({ rootPane }) => ({
        rootPane: mapPaneTree(rootPane, (node) =>
          node.type === "split" && node.id === splitId ? { ...node, ratio: clampPaneRatio(ratio) } : node,
        ),
      })),

    setActivePane: (paneId) => set({ activePaneId: paneId }),
    getPaneCount: () => countPaneLeaves(get().rootPane),
    getLeafIds: () => listPaneLeafIds(get().rootPane),
    resetPanes: () => set({ rootPane: rootLeaf(), activePaneId: ROOT_PANE_ID }),
  })),
);
