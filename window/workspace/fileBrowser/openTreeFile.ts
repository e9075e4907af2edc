import { openClickedFile } from "../../files";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file of the tree, and moves the focus into its editor if it has one. */
export function openTreeFile(path: string): Promise<void> {
  focusShownEditor(path);
  return openClickedFile(path);
}
