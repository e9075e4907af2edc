/*
 * Connects a reply's content with the file edits recorded for it. It follows the version of the
 * edit store, reads the reply's diff state and works out which diffs the content already shows.
 * The parts inside get the state and these keys through ReplyEditsContext, and the diffs left over
 * are listed below them, followed by the bar for bulk actions. Since the records change in place,
 * the version has to be part of each dependency list that relies on them.
 */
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

/** Gives the parts of a reply access to its file edits, and lists the edits that no part shows. */
export function ReplyFileEdits({ items, children }: ReplyFileEditsProps) {
  const { chatId, messageId, isLatest, isLive, projectPath } = useReply();
  // This subscription is what causes a new drawing when a record changes. A reply without edits
  // gets a constant 0, so changes to the edits of other replies don't redraw it.
  const version = fileStateStore((store) =>
    store.getDiffStateByMessage(chatId, messageId) ? store._version : 0,
  );
  // Read without a subscription, since the same object would hide changes made inside it. The
  // version above makes sure that it's read again in time.
  const state = fileStateStore.getState().getDiffStateByMessage(chatId, messageId);
  const status = useFileStatusDisplay({
    chatId,
    messageId,
    messageDiffState: state,
    isLatestMessage: isLatest,
    isGenerating: isLive,
  });
  // Taken out of the status so that the memo below can depend on the single values instead of the
  // status object.
  const { diffSummaries, fileActionStates, expandedFiles, pendingFiles, isBulkOperationRunning } = status;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the records change in place, and `version` changes with them
  const keys = useMemo(() => collectInlineDiffKeys(items, state), [items, state, version]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the handlers only change with these values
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
  // Asked beforehand so that no empty wrapper is drawn when the content shows all the diffs.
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
