export { followEditorRequests } from "./editor/openFiles/followEditorRequests";
export { FileBrowser } from "./fileBrowser/FileBrowser";
export { followProjectFiles } from "./fileBrowser/followProjectFiles";
export { PaneTreeView } from "./panes/SplitTreeView";
export { workspaceForChat } from "./servicesBelow";
export { ResizableSplitPane } from "./splitPanes/ResizableSplitPane";
export { COLLAPSED_STRIP_HEIGHT, ResizableVerticalSplitPane } from "./splitPanes/ResizableVerticalSplitPane";
export { markBackgroundChats } from "./tabs/markBackgroundChats";
export { clearTabStatus, setTabStatus, useTabStatuses } from "./tabs/tabStatusStore";
