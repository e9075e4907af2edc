import type { ReviewFileBlock, SaveManager } from "../editView/types";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import type { ChunkAction, FileAction, FileDiffId } from "../fileDiffs/types";
import { BulkActionType, FileActionType, LineActionType, type SaveAction } from "../saving/saveActions";

type MessageEdits = Pick<FileDiffId, "chatId" | "messageId"> & { toolCallId?: string | null };

const CHUNK_ACTIONS: Record<string, ChunkAction["type"]> = {
  [LineActionType.ACCEPT_LINE]: "accept",
  [LineActionType.REJECT_LINE]: "reject",
  [LineActionType.UNDO_LINE]: "undo",
};
const FILE_ACTIONS: Record<string, FileAction["type"]> = {
  [FileActionType.ACCEPT_FILE]: "accept",
  [FileActionType.ACCEPT_FILE_REMAINING]: "acceptRemaining",
  [FileActionType.UNDO_FILE]: "undo",
};

/** Connects the edit view's decisions with the store of a reply's edits. */
export function createMessageSaveManager({ chatId, messageId, toolCallId }: MessageEdits): SaveManager {
  const store = fileStateStore.getState;
  const editOf = (filepath: string): FileDiffId => ({
    chatId,
    messageId,
    filepath,
    ...(toolCallId && { toolCallId }),
  });
  return {
    applySaveAction: ({ action }: SaveAction) => {
      if (!("filename" in action))
        return store().applyMessageAction(
          { type: action.type === BulkActionType.ACCEPT_ALL ? "accept" : "undo" },
          chatId,
          messageId,
        );
      const { filename } = action;
      return "diffInteractiveIndex" in action
        ? store().applyDiffChunkAction({ ...action, type: CHUNK_ACTIONS[action.type] }, editOf(filename))
        : store().applyFileAction({ filename, type: FILE_ACTIONS[action.type] }, editOf(filename));
    },
    undoLastAction: () => store().undoLastAction(chatId, messageId),
    computeExpectedFileSaveContents: ({ originalContent }: ReviewFileBlock) => originalContent ?? null,
  };
}
