import { isPathInside, pathSep } from "../../../files";
import { showPart } from "../previewScroll";
import { revealLine } from "../shownEditors";
import { followRename } from "./followRename";
import { discardFile, listOpenFiles, saveFile, showFileAs } from "./openFiles";

interface FileDetail {
  filePath?: string;
  startLine?: number;
  endLine?: number;
  lineNumber?: number;
  /** takes the work that whoever asks waits for */
  until?(work: Promise<unknown>): void;
}

const listen = <Detail>(name: string, handle: (detail: Detail) => void) =>
  window.addEventListener(name, (event) =>
    handle((event as CustomEvent<Detail | null>).detail ?? ({} as Detail)),
  );

/** Has the files' texts answer the window's requests and the changes on disk, for as long as the window is open. */
export function followEditorRequests(): void {
  listen<FileDetail>("monaco-save-file", ({ filePath, until }) => {
    const saving = filePath && saveFile(filePath);
    if (saving) until?.(saving);
  });
  listen<FileDetail>("monaco-discard-file", ({ filePath }) => filePath && void discardFile(filePath));
  listen<{ files?: string[] }>("discard-unsaved-files", ({ files = [] }) => {
    for (const path of files) void discardFile(path);
  });
  listen("file-renamed", followRename);

  const goTo = (path: string, line: number) => {
    showFileAs(path, "edit");
    revealLine(path, line);
  };
  listen<FileDetail>("vantre-monaco-reveal-line", ({ filePath, lineNumber }) => {
    if (filePath && lineNumber) goTo(filePath, lineNumber);
  });
  listen<FileDetail>("vantre-show-monaco-editor", ({ filePath, startLine, endLine }) => {
    if (filePath && typeof startLine === "number" && typeof endLine === "number") goTo(filePath, startLine);
  });
  listen<{ filePath: string; part: string }>("vantre-show-file-part", ({ filePath, part }) => {
    showFileAs(filePath, "preview");
    showPart(filePath, part);
  });
  window.addEventListener("beforeunload", () => {
    for (const file of listOpenFiles()) file.flush();
  });
  window.hostAPI.onFileChange((_event, { type, path }) => {
    for (const file of listOpenFiles()) {
      const isItself = file.path === path;
      if (type === "delete" && (isItself || isPathInside(file.path, path, pathSep))) file.noteDeletion();
      else if (isItself) void file.followDisk();
    }
  });
}
