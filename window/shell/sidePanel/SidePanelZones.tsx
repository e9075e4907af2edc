/*
 * Stacks the side panel above source control in a split pane, or gives source control the whole
 * column when the top is collapsed. The layout store holds which zones are open and how high the
 * lower one is, and closing the lower zone writes back to it.
 */
import { useTranslation } from "../../i18n";
import { ResizableVerticalSplitPane } from "../../kit";
import { SourceControlFollower, SourceControlPanel } from "../../panels";
import {
  DEFAULT_SCM_HEIGHT,
  MIN_ZONE_HEIGHT,
  useIsTopCollapsed,
  useLayoutStore,
} from "../layout/layoutStore";
import { SidePanel } from "./SidePanel";
import styles from "./SidePanel.module.css";

/** The left column, which shows the side panel, source control or both. */
export function SidePanelZones({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const { scmOpen, scmUsed, setScmOpen, scmHeight, setScmHeight } = useLayoutStore();
  // In this case the split pane is hidden but stays mounted, so the panels in it keep their state.
  const isScmAlone = useIsTopCollapsed() && scmOpen;
  // The element is placed either in the split pane or in the full zone, not in both, so one panel
  // is mounted at a time. Moving between the two places mounts it anew, and state held inside it
  // starts over.
  const sourceControl = scmOpen ? <SourceControlPanel /> : undefined;
  return (
    <aside aria-label={t("fileBrowser:sidePanel.sidebarAlt")} className={styles.panel}>
      {/* It keeps updating while source control is closed, because the button shows the number of changes. */}
      {scmUsed && <SourceControlFollower projectPath={projectPath} />}
      <div hidden={isScmAlone} className={styles.panel}>
        <ResizableVerticalSplitPane
          top={<SidePanel />}
          bottom={isScmAlone ? undefined : sourceControl}
          bottomHeight={scmHeight}
          setBottomHeight={setScmHeight}
          minBottomHeight={MIN_ZONE_HEIGHT}
          minTopHeight={MIN_ZONE_HEIGHT}
          defaultExpandedHeight={DEFAULT_SCM_HEIGHT}
          isCollapsed={false}
          setIsCollapsed={() => setScmOpen(false)}
          handleCollapse={() => setScmOpen(false)}
          enableKeyboardShortcut={false}
        />
      </div>
      {isScmAlone && (
        <div className={styles.panel} data-testid="scm-zone-full">
          {sourceControl}
        </div>
      )}
    </aside>
  );
}
