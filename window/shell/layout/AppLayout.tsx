import { useLayoutEffect, useState } from "react";
import { chatStore, promptInputStore, TabProvider } from "../../chat";
import { fileStateStore } from "../../edits";
import { useFileBrowserStore } from "../../workspace/files";
import { BugReportModal } from "../reports/BugReportModal";
import { CheatSheetOverlay } from "../shortcuts/CheatSheetOverlay";
import { useGlobalShortcuts } from "../shortcuts/useGlobalShortcuts";
import { SidePanelColumn } from "../sidePanel/SidePanelColumn";
import { PlainPane } from "../standIn/PlainPane";
import styles from "./AppLayout.module.css";

/** The workspace of an open project. */
export function AppLayout({ projectPath }: { projectPath: string }) {
  const [isCheatSheetVisible, showCheatSheet] = useState(false);
  useGlobalShortcuts(showCheatSheet);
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
        <main className={styles.main}>
          <PlainPane />
        </main>
      </div>
      {isCheatSheetVisible && <CheatSheetOverlay onRequestClose={() => showCheatSheet(false)} />}
      <BugReportModal projectPath={projectPath} />
    </TabProvider>
  );
}
