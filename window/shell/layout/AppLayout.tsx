import { useLayoutEffect, useState } from "react";
import { chatStore, promptInputStore, TabProvider } from "../../chat";
import { fileStateStore } from "../../edits";
import { ResizableSplitPane } from "../../workspace";
import { useFileBrowserStore } from "../../workspace/files";
import { BugReportModal } from "../reports/BugReportModal";
import { CheatSheetOverlay } from "../shortcuts/CheatSheetOverlay";
import { useGlobalShortcuts } from "../shortcuts/useGlobalShortcuts";
import { SidePanel } from "../sidePanel/SidePanel";
import { SidePanelColumn } from "../sidePanel/SidePanelColumn";
import { PlainPane } from "../standIn/PlainPane";
import styles from "./AppLayout.module.css";
import { MIN_LEFT_WIDTH, useIsTopCollapsed, useLayoutStore } from "./layoutStore";

/** The workspace of an open project. */
export function AppLayout({ projectPath }: { projectPath: string }) {
  const [isCheatSheetVisible, showCheatSheet] = useState(false);
  useGlobalShortcuts(showCheatSheet);
  const { leftWidth, setLeftWidth, setTopCollapsed } = useLayoutStore();
  const isTopCollapsed = useIsTopCollapsed();
  useLayoutEffect(() => {
    chatStore.getState().setCurrentPath(projectPath);
    promptInputStore.getState().setCurrentPath(projectPath);
    fileStateStore.getState().setCurrentPath(projectPath);
    void useFileBrowserStore.getState().fetchDirectoryTree(projectPath);
    window.dispatchEvent(new CustomEvent("project:path-changed", { detail: { path: projectPath } }));
  }, [projectPath]);

  return (
    <TabProvider currentPath={projectPath}>
      <div className={styles.layout}>
        <SidePanelColumn />
        <ResizableSplitPane
          left={<SidePanel />}
          right={
            <main className={styles.main}>
              <PlainPane />
            </main>
          }
          leftWidth={leftWidth}
          setLeftWidth={setLeftWidth}
          minLeftWidth={MIN_LEFT_WIDTH}
          isCollapsed={isTopCollapsed}
          setIsCollapsed={setTopCollapsed}
          handleCollapse={() => setTopCollapsed(!isTopCollapsed)}
          leftGround="var(--vantre-unifiedUi-sidebarSurface)"
        />
      </div>
      {isCheatSheetVisible && <CheatSheetOverlay onRequestClose={() => showCheatSheet(false)} />}
      <BugReportModal projectPath={projectPath} />
    </TabProvider>
  );
}
