import * as hostFileSystem from "./hostFileSystem";

/** All file access of the window: through the host, or through `browser/` in a page without one. */

export { decodeHtml } from "../../bridge";
// Without a host, these functions return a neutral result.
export {
  copyFileToClipboard,
  followFile,
  forceRefreshTree,
  getEnvVar,
  highlightSyntax,
  openWithDefaultApp,
  pathSep,
  platform,
  revealInFileManager,
  revealText,
  watchFile,
} from "./hostFileSystem";

export type FileSystem = Pick<
  typeof hostFileSystem,
  | "readFileContent"
  | "readFileAsDataUrl"
  | "writeFileContent"
  | "openFolderDialog"
  | "setProjectDir"
  | "readDirectory"
  | "searchProjectText"
  | "searchProjectRegex"
  | "searchFileNames"
  | "searchContentOnly"
  | "getFileSize"
  | "getFileLastModified"
  | "createFile"
  | "createFolder"
  | "deleteFile"
  | "deleteFolder"
  | "renameNode"
  | "validateNodeName"
  | "getAllFileSummaries"
  | "onProviderLoad"
>;

/**
 * Uses the host if the page has `hostAPI`, even while the connection is lost. Otherwise edits would go to memory, and
 * the user would think that they are saved.
 */
const operation = <Name extends keyof FileSystem>(name: Name) =>
  (async (...args: unknown[]) => {
    const files: FileSystem = globalThis.window?.hostAPI
      ? hostFileSystem
      : (await import("./browser/browserFileSystem")).browserFileSystem;
    return Reflect.apply(files[name], undefined, args);
  }) as FileSystem[Name];

export const readFileContent = operation("readFileContent");
export const readFileAsDataUrl = operation("readFileAsDataUrl");
export const writeFileContent = operation("writeFileContent");
export const openFolderDialog = operation("openFolderDialog");
export const setProjectDir = operation("setProjectDir");
export const readDirectory = operation("readDirectory");
export const searchProjectText = operation("searchProjectText");
export const searchProjectRegex = operation("searchProjectRegex");
export const searchFileNames = operation("searchFileNames");
export const searchContentOnly = operation("searchContentOnly");
export const getFileSize = operation("getFileSize");
export const getFileLastModified = operation("getFileLastModified");
export const createFile = operation("createFile");
export const createFolder = operation("createFolder");
export const deleteFile = operation("deleteFile");
export const deleteFolder = operation("deleteFolder");
export const renameNode = operation("renameNode");
export const validateNodeName = operation("validateNodeName");
export const getAllFileSummaries = operation("getAllFileSummaries");
