/**
 * The panes and their tabs, the file tree, the search and the editor.
 *
 * `editor/openFiles/` holds the text of every file that has a tab, whether an editor shows it or not. Whoever
 * saves, discards or reloads a file goes through its `OpenFile`. It has the host keep what the user types until
 * it's saved, knows which text on disk that began with, and writes over nobody's changes. An editor only shows
 * the file's text model; each pane has one, for all of its files.
 */

export { followEditorRequests } from "./editor/openFiles/followEditorRequests";
export { closeFilesOf } from "./editor/openFiles/openFiles";
export { FileBrowser } from "./fileBrowser/FileBrowser";
export { followProjectFiles } from "./fileBrowser/followProjectFiles";
export { FileSearch } from "./fileSearch/FileSearch";
export { workspaceForChat, workspaceForTranscript } from "./forRoomsBelow";
export { focusActivePane } from "./panes/focusActivePane";
export { PaneHeaderContext } from "./panes/PaneView";
export { PaneTreeView } from "./panes/SplitTreeView";
export type { StayingTabViewProps, TabKinds } from "./panes/tabKinds";
export { ChatTab, FileTab, ReviewTab } from "./panes/tabViews";
export { useCloseTabConfirmStore } from "./tabs/closing/closeTabConfirmStore";
export { UnsavedFileList } from "./tabs/closing/UnsavedFileList";
export { useTabClosing } from "./tabs/closing/useTabClosing";
export { dockBesideChat, dockTargetOf } from "./tabs/docking";
export { Favicon } from "./tabs/faces/TabIcon";
export { markBackgroundChats } from "./tabs/markBackgroundChats";
export { useChatStatus, useChatsInNeed } from "./tabs/useChatStatus";
