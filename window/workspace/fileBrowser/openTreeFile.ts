import { openClickedFile } from "../../files";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file of the tree, and gives its editor the keyboard if it has one. */
export function openTreeFile(path: string): Promise<void> {
  focusShownEditor(path);
  return openClickedFile(path);
}
