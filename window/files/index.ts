export { reSortTree } from "./browserStore/derivedState";
export type { FileBrowserState, PendingCreate, SelectionOwner } from "./browserStore/fileBrowserState";
export { useFileBrowserStore } from "./browserStore/fileBrowserStore";
export { registerSelectionPersistence } from "./browserStore/selectionActions";
export * from "./codeReferences/codeReferences";
export { setPendingRevealLine, takePendingRevealLine } from "./codeReferences/pendingRevealLines";
export * from "./fileKinds/fileKinds";
export * from "./paths/relativePaths";
export type { SelectionState } from "./selection/fileSelectionService";
export * as FileSelectionService from "./selection/fileSelectionService";
export * as FileBrowserService from "./service/fileBrowserService";
export * as fileSystemService from "./service/fileSystemService";
export { openFolderDialog, pathSep, platform, readFileContent } from "./service/fileSystemService";
export {
  ProjectOpenError,
  type ProjectOpenErrorCode,
  parseProjectOpenErrorCode,
} from "./service/projectOpenError";
export { type SessionTokenTotals, useTokenCountStore } from "./tokenCounts/tokenCountStore";
export * as FileTreeOperations from "./tree/fileTreeOperations";
export { type SortDirection, type SortKey, sortDirectoryTree } from "./tree/sortDirectoryTree";
