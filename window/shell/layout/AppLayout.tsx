import { useState } from "react";
import { TabProvider } from "../../chat";
import { ResizableSplitPane } from "../../kit";
import { PaneTreeView } from "../../workspace";
import { PROJECT_OVERLAYS } from "../features/overlays";
import { TAB_KINDS } from "../features/tabKinds";
import { CheatSheetOverlay } from "../shortcuts/CheatSheetOverlay";
import { useGlobalShortcuts } from "../shortcuts/useGlobalShortcuts";
import { SidePanelColumn } from "../sidePanel/SidePanelColumn";
import { SidePanelZones } from "../sidePanel/SidePanelZones";
import styles from "./AppLayout.module.css";
import { MIN_LEFT_WIDTH, useIsTopCollapsed, useLayoutStore } from "./layoutStore";
import { TerminalSlot } from "./TerminalSlot";
import { useOpenProject } from "./useOpenProject";

/** The workspace of an open project. */
export function AppLayout({ projectPath }: { projectPath: string }) {
  const [isCheatSheetVisible, showCheatSheet] = useState(false);
  const { leftWidth, setLeftWidth, setTopCollapsed, scmOpen, setScmOpen } = useLayoutStore();
  const isTopCollapsed = useIsTopCollapsed();
  useOpenProject(projectPath);
  useGlobalShortcuts(showCheatSheet);

  return (
    <TabProvider currentPath={projectPath}>
      <div className={styles.layout}>
        <SidePanelColumn />
        <ResizableSplitPane
          left={<SidePanelZones projectPath={projectPath} />}
          right={
            <TerminalSlot projectPath={projectPath}>
              <main className={styles.main}>
                <PaneTreeView tabKinds={TAB_KINDS} />
              </main>
            </TerminalSlot>
          }
          leftWidth={leftWidth}
          setLeftWidth={setLeftWidth}
          minLeftWidth={MIN_LEFT_WIDTH}
          isCollapsed={isTopCollapsed && !scmOpen}
          setIsCollapsed={(isCollapsed) => {
            setTopCollapsed(isCollapsed);
            if (isCollapsed) setScmOpen(false);
          }}
          handleCollapse={() => setTopCollapsed(!isTopCollapsed)}
          leftGround="var(--vantre-unifiedUi-sidebarSurface)"
        />
      </div>
      {isCheatSheetVisible && <CheatSheetOverlay onRequestClose={() => showCheatSheet(false)} />}
      {Object.entries(PROJECT_OVERLAYS).map(([name, Overlay]) => (
        <Overlay key={name} projectPath={projectPath} />
      ))}
    </TabProvider>
  );
}
