import { useRef } from "react";
import type { AcceptedMap } from "../diffParts/diffParts";
import { EmptyFileList } from "../editView/EmptyFileList";
import styles from "../editView/FileList.module.css";
import type { ReviewFileBlock } from "../editView/types";
import { useEditViewKeys } from "../editView/useEditViewKeys";
import { useRememberedScroll } from "../editView/useListScroll";
import { useUndo } from "../editView/useUndo";
import type { DiffStyle, ReviewSession } from "../review/ReviewSession";
import { isRevert, namesOfLastAction } from "../review/undoStack";
import { ReviewBlock, type ReviewCallbacks } from "./ReviewBlock";
import { ReviewHeaderControls } from "./ReviewHeaderControls";
import { ReviewHeaderUndoStats } from "./ReviewHeaderUndoStats";

export interface ReviewFileListProps extends ReviewCallbacks {
  blocks: readonly ReviewFileBlock[];
  session: ReviewSession;
  saveFileStates: Readonly<Record<string, AcceptedMap>>;
  canUndo: boolean;
  /** the review is shown and takes keys */
  isActive: boolean;
  switchToChatView(): void;
  reviewAcceptedCount?: number;
  reviewRevertedCount?: number;
  reviewDiffStyle: DiffStyle;
  reviewWordWrap: boolean;
  onReviewDiffStyleChange(style: DiffStyle): void;
  onReviewWordWrapChange(isWrapping: boolean): void;
  allCollapsed?: boolean;
  onToggleCollapseAll(): void;
  reviewLoading?: boolean;
  getInitialScrollTop?(): number;
  onScrollChange?(scrollTop: number): void;
}

/** The files that a chat changed. */
export function ReviewFileList(props: ReviewFileListProps) {
  const { blocks, session, canUndo } = props;
  const { isUndoing, undo } = useUndo(session);
  const list = useRef<HTMLDivElement>(null);
  const { onScroll } = useRememberedScroll(list, props);
  useEditViewKeys({
    isActive: props.isActive,
    isUndoing,
    onEscape: () => {
      if (session.getSelectedPath()) session.setSelectedPath(null);
      else props.switchToChatView();
    },
    onUndo: canUndo ? () => void undo() : undefined,
  });

  return (
    <div className={styles.view}>
      <div className={styles.header}>
        <span>
          <ReviewHeaderUndoStats
            accepted={props.reviewAcceptedCount ?? 0}
            reverted={props.reviewRevertedCount ?? 0}
            canUndo={canUndo}
            undoEnabled={canUndo && !isUndoing}
            putsBack={isRevert(session.undoStack.at(-1)) ? namesOfLastAction(session.undoStack) : undefined}
            onUndo={() => void undo()}
          />
        </span>
        <ReviewHeaderControls
          diffStyle={props.reviewDiffStyle}
          onDiffStyleChange={props.onReviewDiffStyleChange}
          wordWrap={props.reviewWordWrap}
          onWordWrapChange={props.onReviewWordWrapChange}
          allCollapsed={props.allCollapsed ?? false}
          onToggleCollapseAll={props.onToggleCollapseAll}
        />
      </div>
      {blocks.length ? (
        <div ref={list} className={styles.list} onScroll={onScroll}>
          <div className={styles.files}>
            {blocks.map((block) => (
              <ReviewBlock
                key={block.filename}
                {...props}
                block={block}
                diffStyle={props.reviewDiffStyle}
                wordWrap={props.reviewWordWrap}
              />
            ))}
          </div>
        </div>
      ) : (
        <EmptyFileList isLoading={props.reviewLoading} />
      )}
    </div>
  );
}
