import type { FileTreeNode } from "../../../contract";
import { handOverFile } from "../../composer";
import { useFileBrowserStore } from "../../files";
import { openTreeFile } from "./openTreeFile";

/** In manual mode, selects the entry for the model. Otherwise attaches a file to the active chat, or opens it. */
export function clickTreeNode({ path, is_directory }: FileTreeNode, depth: number, isManual: boolean): void {
  const { toggleRootSelection, toggleDirectorySelection, toggleFileSelection, toggleFolder } =
    useFileBrowserStore.getState();
  if (isManual) {
    if (depth === 0) toggleRootSelection();
    else if (is_directory) toggleDirectorySelection(path);
    else toggleFileSelection(path);
  } else if (is_directory) toggleFolder(path);
  else if (!handOverFile({ filePath: path })) void openTreeFile(path);
}
