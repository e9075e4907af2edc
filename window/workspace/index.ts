export { followEditorRequests } from "./editor/openFiles/followEditorRequests";
export { FileBrowser } from "./fileBrowser/FileBrowser";
export { followProjectFiles } from "./fileBrowser/followProjectFiles";
export { FileSearch } from "./fileSearch/FileSearch";
export { hasOwnSearch } from "./fileSearch/hasOwnSearch";
export { PaneTreeView } from "./panes/SplitTreeView";
export { workspaceForChat, workspaceForTranscript } from "./servicesBelow";
export { markBackgroundChats } from "./tabs/markBackgroundChats";
export { clearTabStatus, setTabStatus, useTabStatuses } from "./tabs/tabStatusStore";
