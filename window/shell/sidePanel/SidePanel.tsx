import { useLayoutEffect, useState } from "react";
import { RAIL } from "../features/rail";
import { useLayoutStore } from "../layout/layoutStore";
import type { PanelEntry } from "./railEntry";
import styles from "./SidePanel.module.css";

/** The panels that the buttons at the window's left edge open. */
export const SidePanel = () =>
  RAIL.map((entry) => "Panel" in entry && <PanelSlot key={entry.id} {...entry} />);

/** A panel is mounted when it's first selected, and then stays mounted while hidden, so that it keeps its state. */
function PanelSlot({ id, Panel, useIsOffered = () => true }: PanelEntry) {
  const isActive = useLayoutStore(({ activePanel }) => activePanel === id);
  const isOffered = useIsOffered();
  useLayoutEffect(() => {
    if (isActive && !isOffered) useLayoutStore.setState({ activePanel: "folder" });
  }, [isActive, isOffered]);
  const [wasActive, setWasActive] = useState(isActive);
  if (isActive && !wasActive) setWasActive(true);
  return (
    wasActive && (
      <div hidden={!isActive} className={`side-panel-content-wrapper ${styles.panel}`}>
        <Panel />
      </div>
    )
  );
}
