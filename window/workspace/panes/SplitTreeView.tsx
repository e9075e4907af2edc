/*
 * Shows the tree of splits as one flat list of positioned panes and dividers. `layoutSplitTree`
 * turns the tree into rectangles within the area, and the dividers get the area's ref to convert
 * pixels into ratios. A resize changes the tree in the store, which leads to a new layout here.
 */
import { useMemo, useRef } from "react";
import { type PaneNode, usePaneLayoutStore } from "../../core";
import { useFilesOfTabs } from "../editor/useFilesOfTabs";
import { CloseTabConfirmHost } from "../tabs/closing/CloseTabConfirmHost";
import { FlatDivider } from "./FlatDivider";
import { LeafPane } from "./LeafPane";
import styles from "./SplitTreeView.module.css";
import { layoutSplitTree, rectStyle } from "./splitTreeLayout";
import type { TabKinds } from "./tabKinds";

export function PaneTreeView({ tabKinds }: { tabKinds: TabKinds }) {
  useFilesOfTabs();
  const rootPane = usePaneLayoutStore((panes) => panes.rootPane);
  return (
    <>
      <SplitTreeView node={rootPane} tabKinds={tabKinds} />
      <CloseTabConfirmHost />
    </>
  );
}

function SplitTreeView({ node, tabKinds }: { node: PaneNode; tabKinds: TabKinds }) {
  const area = useRef<HTMLDivElement>(null);
  // Computed again only for a new `node` object, so a tree that was changed in place would keep
  // its old rectangles.
  const { leaves, dividers } = useMemo(() => layoutSplitTree(node), [node]);
  return (
    <div ref={area} className={styles.area}>
      {[...leaves].map(([paneId, rect]) => (
        <div key={paneId} className={styles.leaf} style={rectStyle(rect)}>
          <LeafPane paneId={paneId} tabKinds={tabKinds} />
        </div>
      ))}
      {dividers.map((divider) => (
        <FlatDivider key={divider.splitId} {...divider} containerRef={area} />
      ))}
    </div>
  );
}
