import { openPathFromPill } from "../../transcript";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file of the project where it belongs: in the editor, in a page of its own, or in the system's program. */
export function openTreeFile(path: string): void {
  void openPathFromPill(path, false, null);
  focusShownEditor(path);
}
