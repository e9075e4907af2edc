import { type ReactNode, useEffect, useMemo } from "react";
import type { ResponseContentItem } from "../../../contract";
import {
  BulkFileActionsBar,
  fileStateStore,
  UnshownFileDiffRows,
  unshownFileDiffs,
  useFileStatusDisplay,
} from "../../edits";
import { collectInlineDiffKeys } from "./editCalls";
import { mergeStreamingEdits } from "./mergeStreamingEdits";
import styles from "./ResponseContentDisplay.module.css";
import { ReplyEditsContext, useReply } from "./replyContext";

interface ReplyFileEditsProps {
  items: readonly ResponseContentItem[];
  children: ReactNode;
}

/** Lets the parts of a reply show its file edits, and lists those that none of them shows. */
export function ReplyFileEdits({ items, children }: ReplyFileEditsProps) {
  const { chatId, messageId, isLatest, isLive, projectPath } = useReply();
  const version = fileStateStore((store) =>
    store.getDiffStateByMessage(chatId, messageId) ? store._version : 0,
  );
  const state = fileStateStore.getState().getDiffStateByMessage(chatId, messageId);
  const status = useFileStatusDisplay({
    chatId,
    messageId,
    messageDiffState: state,
    isLatestMessage: isLatest,
    isGenerating: isLive,
  });
  const { diffSummaries, fileActionStates, expandedFiles, pendingFiles, isBulkOperationRunning } = status;

  // biome-ignore lint/correctness/useExhaustiveDependencies: records change in place; the version tells
  const keys = useMemo(() => collectInlineDiffKeys(items, state), [items, state, version]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the handlers change with these values only
  const edits = useMemo(
    () => ({ state, fileStatus: status, toolClaimedDiffKeys: keys.toolClaimedDiffKeys }),
    [
      state,
      version,
      keys,
      diffSummaries,
      fileActionStates,
      expandedFiles,
      pendingFiles,
      isBulkOperationRunning,
    ],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => void mergeStreamingEdits(state), [state, version]);

  const fileDiffs = state?.fileDiffs ?? [];
  const hasUnshown =
    fileDiffs.length > 0 && unshownFileDiffs({ ...keys, fileDiffs, isLatestMessage: isLatest }).length > 0;
  return (
    <ReplyEditsContext value={edits}>
      {children}
      {hasUnshown && (
        <div className={styles.files}>
          <UnshownFileDiffRows
            {...status}
            {...keys}
            fileDiffs={fileDiffs}
            sessionId={chatId}
            messageId={messageId}
            isLatestMessage={isLatest}
            currentPath={projectPath}
          />
        </div>
      )}
      {status.showBulkActions && status.showBulkActionsNoErrors && (
        <BulkFileActionsBar {...status} fileCount={fileDiffs.length} />
      )}
    </ReplyEditsContext>
  );
}
