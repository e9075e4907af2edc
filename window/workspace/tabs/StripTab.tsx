/*
 * Collects the state of one tab from several stores and hands it to the item that draws it. The
 * parent's props pass through unchanged; added are the icon status and the mark for unsaved
 * changes. For a chat it also restores a pending permission request.
 */
import { type MouseEvent, useEffect } from "react";
import { type Tab, useChatStore, useUnsavedFiles } from "../../chat";
import { useCurrentProjectPath, withSlashes } from "../../core";
import { restorePermission } from "../../transcript";
import type { DragProps } from "./dragAndDrop/useTabDragDrop";
import { TabItem } from "./faces/TabItem";
import { tabIconStatus } from "./tabIconStatus";
import { useTabStatuses } from "./tabStatusStore";
import { useBackgroundAgentSessionIds } from "./useBackgroundAgentSessionIds";

interface StripTabProps {
  tab: Tab;
  /**
   * True for the tab that its pane shows, whether or not that pane has the focus.
   */
  isShown: boolean;
  /**
   * Narrower than isShown: the pane must also be the active one.
   */
  isActive: boolean;
  dockedFavicon?: string | null;
  groupColor?: string;
  isDragging: boolean;
  getTabDragProps: (tabId: string) => DragProps;
  onSelect: (tabId: string) => void;
  onClose: (tabId: string) => void;
  onContextMenu: (event: MouseEvent, tabId: string) => void;
}

export function StripTab(props: StripTabProps) {
  const { id, type, filePath } = props.tab;
  const isChat = type === "chat";
  const isAgentAtWork = useBackgroundAgentSessionIds().has(id);
  // Selecting a boolean instead of the list spares this tab a redraw when only other chats start
  // or stop.
  const isGenerating = useChatStore(({ generatingSessionIds }) => generatingSessionIds.includes(id));
  const hasError = useChatStore(({ errorSessionIds }) => errorSessionIds.includes(id));
  const backgroundStatus = useTabStatuses().get(id);
  const unsavedFiles = useUnsavedFiles();
  const projectPath = useCurrentProjectPath();
  // Runs again when the project path becomes known, as nothing can be restored before that.
  useEffect(() => {
    // The chat may have asked a question before the window was loaded.
    if (isChat && projectPath) void restorePermission(projectPath, id);
  }, [isChat, projectPath, id]);
  return (
    <TabItem
      {...props}
      status={tabIconStatus({
        isChat,
        hasError,
        isGenerating: isGenerating || isAgentAtWork,
        backgroundStatus,
      })}
      hasUnsavedChanges={
        type === "file" && Boolean(filePath) && unsavedFiles.has(withSlashes(filePath ?? ""))
      }
    />
  );
}
