/**
 * The panes and their tabs, the file tree, the file search and the editor.
 *
 * `editor/openFiles/` holds the texts of files that were shown or have unsaved changes. To save, discard or
 * reload a file, use its `OpenFile`. It has the host store unsaved text, and never overwrites changes by other
 * programs unasked. Each pane has one editor, which shows the text model of the current file.
 */

export { followEditorRequests } from "./editor/openFiles/followEditorRequests";
export { closeFilesOf, saveFilesOf, saveUnasked } from "./editor/openFiles/openFiles";
export { FolderView } from "./fileBrowser/FolderView";
export { followProjectFiles } from "./fileBrowser/followProjectFiles";
export { workspaceForChat, workspaceForComposer, workspaceForTranscript } from "./forRoomsBelow";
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
