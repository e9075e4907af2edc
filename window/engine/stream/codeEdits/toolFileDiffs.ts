/*
 * Turns a tool call that edited a file into a diff in the file state store and a file block for
 * the reply. The diff is stored at once, and a missing description is asked for in the background
 * and written to the same key later.
 */
import type { ToolPayload } from "../../../../contract";
import { chatStore } from "../../../chat";
import { isAbsolutePath, LogCategory, logger } from "../../../core";
import { EDIT_DESCRIPTION_PLACEHOLDER, fileStateStore } from "../../../edits";
import { describeEdit } from "../editSummary/describeEdit";
import type { StreamProcessorContext } from "../types";
import type { NewBlock } from "./blockList";

/**
 * An absolute path in the arguments wins, then the resolved path, then the permission's path, and
 * a relative argument comes last. Separators are unified so that one file gets one key:
 * "C:\a\\b.ts" becomes "C:/a/b.ts".
 */
function changedFile({ args, meta, permissionInfo }: ToolPayload): string {
  const asked = typeof args?.file_path === "string" ? args.file_path : "";
  const told = permissionInfo?.type === "file_editing" ? permissionInfo.filepath : undefined;
  const path = isAbsolutePath(asked) ? asked : (meta?.resolvedPath ?? told ?? asked);
  return path.replaceAll("\\", "/").replace(/\/+/g, "/");
}

/**
 * Records the change that a tool call makes to a file, and returns the block that shows it. Returns undefined if the
 * call changes no file.
 */
export function recordToolFileDiff(
  { chatId, assistantMsgId: messageId }: StreamProcessorContext,
  toolCallId: string,
  payload: ToolPayload,
): NewBlock | undefined {
  const { permissionInfo: change } = payload;
  if (change?.type !== "file_editing" || !change.changed) return undefined;
  const filepath = changedFile(payload);
  if (!filepath) {
    logger.warn(
      LogCategory.CHAT,
      "[CodeEdits] Tool event missing file path - cannot create diff (toolCallId={})",
      toolCallId,
    );
    return undefined;
  }
  const key = { chatId, messageId, filepath, toolCallId };
  const { changed, editWhat, editWhy } = change;
  const { setToolCallDiff, updateToolCallDiff } = fileStateStore.getState();
  // A description of only spaces counts as missing, so it gets the placeholder and a request to
  // the model.
  const what = editWhat?.trim();
  setToolCallDiff(key, {
    changed,
    fileEditDescription: what || EDIT_DESCRIPTION_PLACEHOLDER,
    changeExplanation: editWhy,
    isNewFile: change.action === "create",
  });
  if (!what)
    void describeEdit({
      toolName: payload.name === "Write" ? "Write" : "Edit",
      filepath,
      oldContent: changed.before,
      newContent: changed.after,
      action: change.action,
      projectPath: chatStore.getState().getSessionProject(chatId) ?? "",
      sessionId: chatId,
    }).then(({ what, why }) =>
      updateToolCallDiff(key, { fileEditDescription: what, changeExplanation: why }),
    );
  // The block carries only the description that came with the call. One found later by
  // describeEdit reaches the store, not this block.
  return {
    type: "file",
    content: changed.after,
    data: { filepath, description: editWhat, changeExplanation: editWhy, toolCallId },
  };
}
