/*
 * Shows the changed files of a chat's review as foldable blocks, below a header with undo and
 * layout controls. Entries, folding and selection come from the review store, and the diff layout
 * comes from the user's diff settings. The header's button and the undo key share one undo, which
 * acts on either the chat's review or the last reply's, whichever had the later action. Keys are
 * only handled while the list is active.
 */
import { useRef } from "react";
import { useShallow } from "zustand/react/shallow";
import { lastReplyOf } from "../../../contract";
import { useDiffConfig } from "../../core";
import { EmptyFileList } from "../editView/EmptyFileList";
import styles from "../editView/FileList.module.css";
import { useEditViewKeys } from "../editView/useEditViewKeys";
import { useRememberedScroll } from "../editView/useListScroll";
import { useUndo } from "../editView/useUndo";
import { undoLastAction } from "../review/decide";
import { lastAction } from "../review/lastAction";
import { changeReview, fold, reviewOf, useReview } from "../review/reviewChangesStore";
import { ReviewBlock } from "./ReviewBlock";
import { ReviewHeaderControls } from "./ReviewHeaderControls";
import { ReviewHeaderUndo } from "./ReviewHeaderUndo";
import { useChangesInNewFiles } from "./useChangesInNewFiles";
import { useReviewKeys } from "./useReviewKeys";

interface ReviewFileListProps {
  chatId: string;
  /** whether the review is visible and handles keys */
  isActive: boolean;
  onExit(): void;
  onOpenFile(path: string, line?: number): void;
}

export function ReviewFileList({ chatId, isActive, onExit, onOpenFile }: ReviewFileListProps) {
  const entries = useReview(chatId, (review) => review.entries);
  const isLoaded = useReview(chatId, (review) => review.isLoaded);
  const inNewFiles = useChangesInNewFiles(chatId);
  const undoableOfChat = useReview(chatId, useShallow(lastAction));
  const undoableOfReply = useReview(lastReplyOf(chatId), useShallow(lastAction));
  // What the user decides in a new file can belong to the review of the last reply.
  const isOfReply = (undoableOfReply[0]?.at ?? 0) > (undoableOfChat[0]?.at ?? 0);
  // The later action wins: the reply's at 20 beats the chat's at 10. An empty list counts as 0, so
  // with equal times or nothing to undo, the chat's list is used.
  const undoable = isOfReply ? undoableOfReply : undoableOfChat;
  const folded = useReview(chatId, (review) => review.folded);
  // Until there is a config, or if it lacks a value, the diff is unified and lines aren't wrapped.
  const { diffType = "unified", enableWrap = false } = useDiffConfig() ?? {};
  // Chooses the review by the same flag as `undoable`, so that the files named in the header are
  // the ones undone.
  const { isUndoing, undo } = useUndo(() => undoLastAction(isOfReply ? lastReplyOf(chatId) : chatId));
  const list = useRef<HTMLDivElement>(null);
  // The position is remembered under the chat's id.
  const { onScroll } = useRememberedScroll(list, chatId);
  useReviewKeys(chatId, isActive);
  useEditViewKeys({
    isActive,
    isUndoing,
    // The first Escape only clears the selection, and the next one leaves the review. The
    // selection is read from the store at the key press, not from the last render.
    onEscape: () => {
      if (reviewOf(chatId).selectedPath) changeReview(chatId, { selectedPath: null });
      else onExit();
    },
    onUndo: undoable.length ? () => void undo() : undefined,
  });

  const paths = entries.map(({ filePath }) => filePath);
  // Also true for an empty list, where `every` has nothing to check. The header's button folds all
  // files unless all are folded already, so one unfolded file among five makes it fold all.
  const areAllFolded = paths.every((path) => folded.has(path));
  return (
    <div className={styles.view}>
      <div className={styles.header}>
        {undoable.length > 0 && (
          <ReviewHeaderUndo files={undoable} isUndoing={isUndoing} onUndo={() => void undo()} />
        )}
        <ReviewHeaderControls
          diffType={diffType}
          enableWrap={enableWrap}
          allCollapsed={areAllFolded}
          onToggleCollapseAll={() => fold(chatId, paths, !areAllFolded)}
        />
      </div>
      {entries.length ? (
        <div ref={list} className={styles.list} onScroll={onScroll}>
          <div className={styles.files}>
            {entries.map((entry) => (
              <ReviewBlock
                key={entry.filePath}
                chatId={chatId}
                entry={entry}
                inNewFile={inNewFiles.get(entry.filePath)}
                isFolded={folded.has(entry.filePath)}
                diffStyle={diffType}
                wordWrap={enableWrap}
                onOpenFile={onOpenFile}
              />
            ))}
          </div>
        </div>
      ) : (
        <EmptyFileList isLoading={!isLoaded} />
      )}
    </div>
  );
}
