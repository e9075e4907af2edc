import type { FileTreeNode } from "../../../contract";
import { handOverFile, mimeTypeFromFileName } from "../../composer";
import { useFileBrowserStore } from "../../files";

/** Picks the entry, or what a click means while nothing is picked by hand. */
export function clickTreeNode(node: FileTreeNode, depth: number, isManual: boolean): void {
  const {
    toggleRootSelection,
    toggleDirectorySelection,
    toggleFileSelection,
    toggleFolder,
    selectSingleFile,
  } = useFileBrowserStore.getState();
  const { path, name, is_directory } = node;
  if (isManual) {
    if (depth === 0) toggleRootSelection();
    else if (is_directory) toggleDirectorySelection(path);
    else toggleFileSelection(path);
  } else if (is_directory) toggleFolder(path);
  else if (mimeTypeFromFileName(name)) handOverFile({ filePath: path });
  else selectSingleFile(path);
}
