/*
 * Passes decisions from the edit view on to the store, adding the chat, message and tool call that
 * the view's actions, which name just a file, don't carry.
 */
import type { SaveManager } from "../editView/types";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import type { FileDiffId } from "../fileDiffs/types";

type MessageEdits = Pick<FileDiffId, "chatId" | "messageId"> & { toolCallId?: string | null };

/** Connects the edit view's decisions with the store of a reply's edits. */
export function createMessageSaveManager({ chatId, messageId, toolCallId }: MessageEdits): SaveManager {
  const store = fileStateStore.getState;
  // Leaves the `toolCallId` key out when there is none, instead of setting it to null.
  const editOf = (filepath: string): FileDiffId => ({
    chatId,
    messageId,
    filepath,
    ...(toolCallId && { toolCallId }),
  });
  return {
    decideChange: (action) => store().applyDiffChunkAction(action, editOf(action.filename)),
    decideFile: (action) => store().applyFileAction(action, editOf(action.filename)),
    undoLastAction: () => store().undoLastAction(chatId, messageId),
  };
}
