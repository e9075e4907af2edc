/*
 * Builds the click handlers of one row from values captured when it renders. Expanding goes
 * through the caller's setter, accepting and undoing through its optional callbacks, and opening
 * the diff view writes to the chat store directly.
 */
import { chatStore } from "../../chat";
import type { FileDiffRowProps } from "./FileDiffRow";
import type { FileStatusDisplay } from "./useFileStatusDisplay";

interface RowOf {
  setExpandedFiles: FileStatusDisplay["setExpandedFiles"];
  expansionKey: string;
  isExpanded: boolean;
  /** This and `onUnsetFile` are left out for a row without buttons that accept and undo. */
  onAcceptFile?(path: string): unknown;
  onUnsetFile?(path: string): unknown;
  filepath: string;
  messageId: string;
  toolCallId?: string | null;
  canOpenDiffView: boolean;
  /** the row's chat; if left out, the active chat */
  chatId?: string;
}

type RowHandlers = Pick<FileDiffRowProps, "onToggleExpanded" | "onAccept" | "onUndo" | "onOpenDiffView">;

export const handleFileDiffRowAction = (row: RowOf): RowHandlers => ({
  // The updater copies the map it is given, so other rows keep their entries. The new value is the
  // opposite of what was rendered: a row drawn open stores false.
  onToggleExpanded: () =>
    row.setExpandedFiles((expanded) => ({ ...expanded, [row.expansionKey]: !row.isExpanded })),
  onAccept: () => row.onAcceptFile?.(row.filepath),
  onUndo: () => row.onUnsetFile?.(row.filepath),
  onOpenDiffView: row.canOpenDiffView
    ? () =>
        chatStore.getState().updateChatState(
          {
            viewMode: "diff",
            openedFileDiff: row.filepath,
            openedFileDiffToolCallId: row.toolCallId ?? null,
            openedMessageInDiffUI: row.messageId,
          },
          row.chatId,
        )
    : undefined,
});
