import { FolderView } from "../../edits";
import { type SidePanelId, useLayoutStore } from "../layout/layoutStore";
import styles from "./SidePanel.module.css";

const PANELS: { id: SidePanelId; Panel: () => React.ReactNode }[] = [{ id: "folder", Panel: FolderView }];

/** The column beside the rail. Hidden panels stay as they are: scrolled, filled in and loaded. */
export function SidePanel() {
  const activePanel = useLayoutStore((layout) => layout.activePanel);
  return PANELS.map(({ id, Panel }) => (
    <div key={id} hidden={id !== activePanel} className={`side-panel-content-wrapper ${styles.panel}`}>
      <Panel />
    </div>
  ));
}
