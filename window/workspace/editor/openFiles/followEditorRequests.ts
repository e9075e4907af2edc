/*
 * Routes window events and the host's file events to the open files. Requests to save, discard or
 * show go to the functions of `openFiles`, while changes on disk and the closing of the page reach
 * the files through `listOpenFiles`. Nothing here removes the listeners, so a second call would
 * add another set.
 */
import { hear, raise } from "../../../bridge";
import { isPathInside, type PlaceInText, pathSep } from "../../../files";
import { showPart } from "../previewScroll";
import { revealPlace } from "../shownEditors";
import { followRenames } from "./followRenames";
import { discardFile, listOpenFiles, saveFile, showFileAs, tellUnsaved } from "./openFiles";

/** Handles requests to save, discard or show files, and changes on disk, until the window closes. */
export function followEditorRequests(): void {
  hear("monaco-save-file", ({ filePath, until }) => {
    const saving = saveFile(filePath);
    // A sender that passes `until` gets the promise and has to deal with a failed save itself;
    // otherwise `tellUnsaved` is called for the path.
    if (until) until(saving);
    else void saving.then((isSaved) => isSaved || tellUnsaved([filePath]));
  });
  hear("monaco-discard-file", ({ filePath }) => void discardFile(filePath));
  hear("discard-unsaved-files", ({ files }) => {
    for (const path of files) void discardFile(path);
  });
  hear("file-renamed", followRenames);
  window.hostAPI.fileChangeSnapshots.onRenamed((_event, renames) => raise("file-renamed", renames));

  const goTo = (path: string, place: PlaceInText) => {
    showFileAs(path, "edit");
    revealPlace(path, place);
  };
  hear("vantre-monaco-reveal-line", ({ filePath, lineNumber }) => goTo(filePath, { line: lineNumber }));
  hear("vantre-show-monaco-editor", ({ filePath, startLine, endLine, match }) => {
    if (startLine !== undefined && endLine !== undefined) goTo(filePath, { line: startLine, match });
  });
  hear("vantre-show-file-part", ({ filePath, part }) => {
    showFileAs(filePath, "preview");
    showPart(filePath, part);
  });
  window.addEventListener("beforeunload", () => {
    for (const file of listOpenFiles()) file.flush();
  });
  window.hostAPI.onFileChange((_event, { type, path }) => {
    for (const file of listOpenFiles()) {
      const isItself = file.path === path;
      // Deleting a folder also counts for the open files inside it, while other changes matter
      // only to the file with exactly this path.
      if (type === "delete" && (isItself || isPathInside(file.path, path, pathSep))) file.noteDeletion();
      else if (isItself) void file.followDisk();
    }
  });
}
