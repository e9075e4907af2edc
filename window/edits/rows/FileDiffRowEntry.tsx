/*
 * Binds one edit of a message to its row. The maps and callbacks arrive shared by the message's
 * edits, and the component narrows them down: values are looked up by path or by key, and
 * `handleFileDiffRowAction` turns the setter and callbacks into handlers for this edit. The lookup
 * and the toggle use the same key, so a click changes the entry that the row reads.
 */
import { fileDiffKey } from "../../chat";
import { LogCategory, logger } from "../../core";
import type { FileDiff } from "../fileDiffs/types";
import { FileDiffRow } from "./FileDiffRow";
import { handleFileDiffRowAction } from "./fileDiffRowActions";
import type { FileStatusDisplay } from "./useFileStatusDisplay";

export interface FileDiffRowsProps
  extends Pick<
    FileStatusDisplay,
    | "diffSummaries"
    | "fileActionStates"
    | "expandedFiles"
    | "setExpandedFiles"
    | "onAcceptFile"
    | "onUnsetFile"
    | "isFileOperationPending"
  > {
  messageId: string;
  isLatestMessage: boolean;
  currentPath?: string | null;
}

/** The row of one edit. It picks its own values from the props, which hold those of all the message's edits. */
export function FileDiffRowEntry({ diff, ...props }: FileDiffRowsProps & { diff: FileDiff }) {
  const { messageId, isLatestMessage } = props;
  const { chatId, filepath, toolCallId } = diff.diffId;
  const key = fileDiffKey(filepath, toolCallId);
  // Keyed by path alone, so two edits of one file share their outcome and pending state. Expansion
  // and summary use `key`, which is made from the tool call as well.
  const outcome = props.fileActionStates[filepath];
  // A row without an entry counts as closed.
  const isExpanded = props.expandedFiles[key] ?? false;
  logger.debug(
    LogCategory.RENDERER,
    "[ResponseContentDisplay] {}: {} {}",
    filepath,
    diff.fileEditDescription,
    diff.diffMergeResults?.changeExplanation ?? "",
  );
  return (
    <FileDiffRow
      diff={diff}
      actionState={outcome}
      diffSummary={props.diffSummaries[key]}
      isExpanded={isExpanded}
      isOperationPending={props.isFileOperationPending(filepath)}
      isHistorical={!isLatestMessage}
      currentPath={props.currentPath}
      {...handleFileDiffRowAction({
        setExpandedFiles: props.setExpandedFiles,
        expansionKey: key,
        isExpanded,
        onAcceptFile: props.onAcceptFile,
        onUnsetFile: props.onUnsetFile,
        filepath,
        messageId,
        toolCallId,
        chatId,
        canOpenDiffView: isLatestMessage,
      })}
    />
  );
}
