/*
 * Joins the project's path and its sorted entries into one root node and shows it as a tree, or
 * the empty state if there is nothing to list. Rows and free space share one context menu: each
 * writes its node and position to the store, and the menu is there while that value isn't null.
 * Manual mode adds the toolbar and is passed on to the tree and the token counting.
 */
import { useEffect, useMemo } from "react";
import type { FileTreeNode } from "../../../contract";
import { usePromptInputStore } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { pathBaseName, useFileBrowserStore } from "../../files";
import { lazyView } from "../../kit";
import { EmptyFileBrowser } from "./EmptyFileBrowser";
import styles from "./FileBrowser.module.css";
import { FileBrowserToolbar } from "./FileBrowserToolbar";
import { FileContextMenu } from "./FileContextMenu";
import { useTokenCounting } from "./useTokenCounting";

const FileTree = lazyView(async () => (await import("./FileTree")).FileTree);

/** The files of the open project. In manual mode, the user selects files for the model here. */
export function FileBrowser() {
  const projectPath = useCurrentProjectPath();
  const isManual = usePromptInputStore(({ promptInput }) => promptInput.workflowMode === "manual");
  const entries = useFileBrowserStore((files) => files.sortedDirectoryTree);
  // An empty project needs the tree too in this case, since the name field for a new entry is one
  // of its rows.
  const isCreatingAtRoot = useFileBrowserStore((files) => files.pendingCreate?.parentPath === projectPath);
  const hasMenu = useFileBrowserStore((files) => files.contextMenu !== null);
  useTokenCounting(projectPath, isManual);
  useFoldersOfProject(projectPath);
  // Memoized because the tree lists its rows again whenever `root` is another object.
  const root = useMemo(() => rootNode(projectPath ?? "", entries), [projectPath, entries]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a right click in the free space below the tree opens the project's menu
    <div
      className={styles.browser}
      onContextMenu={(event) => {
        event.preventDefault();
        if (!projectPath) return;
        const position = { x: event.clientX, y: event.clientY };
        // The menu uses only the node's own fields, so the children are left out.
        useFileBrowserStore.getState().setContextMenu({ node: rootNode(projectPath, []), position });
      }}
    >
      {projectPath && (entries.length > 0 || isCreatingAtRoot) ? (
        <>
          {isManual && <FileBrowserToolbar projectPath={projectPath} />}
          <FileTree root={root} isManual={isManual} />
        </>
      ) : (
        <EmptyFileBrowser projectPath={projectPath} />
      )}
      {hasMenu && <FileContextMenu />}
    </div>
  );
}

const rootNode = (path: string, children: FileTreeNode[]): FileTreeNode => ({
  path,
  name: pathBaseName(path) || path,
  is_directory: true,
  children,
});

/** When another project opens, only its root folder is expanded. */
function useFoldersOfProject(projectPath: string | null): void {
  useEffect(() => {
    const { expandedFolders, setExpandedFolders, cancelCreate } = useFileBrowserStore.getState();
    // If the root is already expanded, the set belongs to this project. Mounting the panel again
    // then keeps the user's expanded folders.
    if (projectPath && expandedFolders.has(projectPath)) return;
    setExpandedFolders(new Set(projectPath ? [projectPath] : []));
    // A pending name field would still point to a folder of the previous project.
    cancelCreate();
  }, [projectPath]);
}
