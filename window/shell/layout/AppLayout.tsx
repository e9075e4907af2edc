import { useLayoutEffect } from "react";
import { chatStore, promptInputStore, TabProvider } from "../../chat";
import { fileStateStore } from "../../edits";
import { useFileBrowserStore } from "../../workspace/files";
import { BugReportModal } from "../reports/BugReportModal";
import { SidePanelColumn } from "../sidePanel/SidePanelColumn";
import { PlainPane } from "../standIn/PlainPane";
import styles from "./AppLayout.module.css";

/** The workspace of an open project. */
export function AppLayout({ projectPath }: { projectPath: string }) {
  useLayoutEffect(() => {
    chatStore.getState().setCurrentPath(projectPath);
    promptInputStore.getState().setCurrentPath(projectPath);
    fileStateStore.getState().setCurrentPath(projectPath);
    const { directoryTree, isLoading, fetchDirectoryTree } = useFileBrowserStore.getState();
    if (directoryTree.length === 0 && !isLoading) void fetchDirectoryTree(projectPath);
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
      <BugReportModal projectPath={projectPath} />
    </TabProvider>
  );
}
