import { raise } from "../../bridge";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file that was found, at the line when there is one. */
export function openSearchResult(filePath: string, line?: number): void {
  const detail = { filePath, ...(line && { startLine: line, endLine: line }) };
  raise("vantre-show-monaco-editor", detail);
  focusShownEditor(filePath);
}
