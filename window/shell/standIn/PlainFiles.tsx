/*
 * Draws the sorted directory tree from the file browser store. Folders are `details` elements, so
 * the browser itself keeps track of which are open; a click on a file hands its path to the tab
 * actions.
 */
import type { FileTreeNode } from "../../../contract";
import { useTabActions } from "../../chat";
import { useFileBrowserStore } from "../../workspace/files";
import styles from "./plain.module.css";

/** Stands for the file browser until it's built. */
export const PlainFiles = () => {
  const tree = useFileBrowserStore((state) => state.sortedDirectoryTree);
  return (
    <div className={styles.files}>
      {tree.map((node) => (
        <PlainNode key={node.path} node={node} />
      ))}
    </div>
  );
};

/**
 * Calls itself for the children of a folder, so the depth of the tree sets the depth of the
 * recursion.
 */
function PlainNode({ node }: { node: FileTreeNode }) {
  const { handleFileOpened } = useTabActions();
  if (!node.is_directory)
    return (
      <button type="button" className={styles.file} onClick={() => void handleFileOpened(node.path)}>
        {node.name}
      </button>
    );
  return (
    <details>
      <summary>{node.name}</summary>
      {node.children.map((child) => (
        <PlainNode key={child.path} node={child} />
      ))}
    </details>
  );
}
