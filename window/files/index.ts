// Imported for its side effects: keeps the sorted tree and the selection marks up to date.
import "./browserStore/derivedState";

export type { PendingCreate } from "./browserStore/fileBrowserState";
export { useFileBrowserStore } from "./browserStore/fileBrowserStore";
export { registerSelectionPersistence } from "./browserStore/selectionActions";
export * from "./codeReferences/codeReferences";
export { type PlaceInText, setPendingReveal, takePendingReveal } from "./codeReferences/pendingReveals";
export * from "./fileKinds/fileKinds";
export { openClickedFile, openOutside, type PlaceInFile, programFor } from "./opening/openClickedFile";
export * from "./paths/relativePaths";
export * as FileSelectionService from "./selection/fileSelectionService";
export * as FileBrowserService from "./service/fileBrowserService";
export * as fileSystemService from "./service/fileSystemService";
export {
  openFolderDialog,
  pathSep,
  platform,
  readFileContent,
  revealText,
} from "./service/fileSystemService";
export { useTokenCountStore } from "./tokenCounts/tokenCountStore";
export * as FileTreeOperations from "./tree/fileTreeOperations";
export { comparePaths } from "./tree/sortDirectoryTree";
export { findKeptTexts, KeptText, type TextInPieces } from "./unsaved/KeptText";
