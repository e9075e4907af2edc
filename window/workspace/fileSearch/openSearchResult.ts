import { raise } from "../../bridge";
import { openClickedFile } from "../../files";
import { focusShownEditor } from "../editor/shownEditors";
import type { SearchOccurrence } from "./groupHits";

/** Opens a found file. If a match in a line is given, the editor selects it. */
export function openSearchResult(filePath: string, occurrence?: SearchOccurrence): void {
  if (occurrence) {
    const { line, content, startPos, length } = occurrence;
    const match =
      startPos < 0 ? undefined : { text: content.slice(startPos, startPos + length), column: startPos };
    raise("vantre-show-monaco-editor", { filePath, startLine: line, endLine: line, match });
  } else void openClickedFile(filePath, { wantsText: true });
  focusShownEditor(filePath);
}
