import type { FileTreeNode } from "../../../contract";
import { handOverFile } from "../../composer";
import { useFileBrowserStore } from "../../files";
import { openTreeFile } from "./openTreeFile";

/**
 * In manual mode, selects the entry for the model. Otherwise attaches a file to the active chat, or opens it. Returns
 * whether this has changed what is sent with the chat's message.
 */
export function clickTreeNode(
  { path, is_directory }: FileTreeNode,
  depth: number,
  isManual: boolean,
): boolean {
  const { toggleRootSelection, toggleDirectorySelection, toggleFileSelection, toggleFolder } =
    useFileBrowserStore.getState();
  if (isManual) {
    if (depth === 0) toggleRootSelection();
    else if (is_directory) toggleDirectorySelection(path);
    else toggleFileSelection(path);
    return true;
  }
  if (is_directory) toggleFolder(path);
  else if (handOverFile({ filePath: path })) return true;
  else void openTreeFile(path);
  return false;
}
