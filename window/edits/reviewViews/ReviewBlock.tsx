import { useEffect, useMemo, useRef, useState } from "react";
import { passFocusOn, useIsNearView, useSubscribed } from "../../kit";
import { countDiffLineChanges } from "../diffParts/countDiffLineChanges";
import type { AcceptedMap } from "../diffParts/diffParts";
import type { ReviewFileBlock } from "../editView/types";
import type { DiffStyle, ReviewSession } from "../review/ReviewSession";
import {
  countChangeBlocks,
  mergeHunkDecisions,
  parseReviewFileDiff,
  runOptimisticWrite,
  undecidedHunkIndices,
} from "../review/reviewDecisions";
import styles from "./ReviewBlock.module.css";
import { ReviewBlockHeader } from "./ReviewBlockHeader";
import { ReviewDiffViewer } from "./ReviewDiffViewer";

/** What a review's host does for its files. */
export interface ReviewCallbacks {
  onOpenFile?(path: string, line?: number): void;
  onRequestFileRevert?(path: string): unknown;
  onRequestFileAccept?(path: string): unknown;
  onRequestFileUndo?(path: string): unknown;
  /** writes the file as the decisions leave it; answers whether that worked */
  onReviewLineDecisionApplied?(path: string, content: string, mapping: AcceptedMap): Promise<boolean>;
  onReviewFileAccepted?(path: string): void;
  getInitialCollapsed?(path: string): boolean | undefined;
  onCollapseChange?(path: string, isCollapsed: boolean): void;
  subscribeToCollapseAll?(listener: (isCollapsed: boolean) => void): () => void;
  subscribeToCollapsedByPath?(listener: (path: string, isCollapsed: boolean) => void): () => void;
}

interface ReviewBlockProps extends ReviewCallbacks {
  block: ReviewFileBlock;
  session: Pick<ReviewSession, "setFileComplete" | "completeByPath" | "subscribeToCompleteByPath">;
  saveFileStates: Readonly<Record<string, AcceptedMap>>;
  diffStyle: DiffStyle;
  wordWrap: boolean;
}

/** How far around the visible part of a list its files are drawn, in px. */
const DIFF_OVERSCROLL = 4000;
/** How high a change is about: its lines, and some around it. */
const LINE_HEIGHT = 18;
const LINES_AROUND = 6;

/** One file of a review. */
export function ReviewBlock(props: ReviewBlockProps) {
  const { block, session, saveFileStates, onOpenFile, onReviewLineDecisionApplied } = props;
  const { filename, originalContent = "", result = "" } = block;
  const [isCollapsed, setCollapsed] = useCollapsed(props);
  const element = useRef<HTMLDivElement>(null);
  const isNear = useIsNearView(element, DIFF_OVERSCROLL);

  const [decisions, setDecisions] = useState<AcceptedMap>(saveFileStates[filename] ?? {});
  const [hostStates, setHostStates] = useState(saveFileStates);
  if (hostStates !== saveFileStates) {
    setHostStates(saveFileStates);
    setDecisions(saveFileStates[filename] ?? {});
  }
  const { count, height } = useMemo(() => {
    const diff = parseReviewFileDiff(originalContent, result, filename);
    const changes = countChangeBlocks(diff);
    const { added, removed } = countDiffLineChanges(diff.parts);
    return { count: changes, height: (added + removed + changes * LINES_AROUND) * LINE_HEIGHT };
  }, [originalContent, result, filename]);
  const completeByPath = useSubscribed(session.subscribeToCompleteByPath, session.completeByPath);
  // An empty new file has no changes to decide on, so it's done once the user has finished the file itself.
  const allDecisionsSet = count
    ? !undecidedHunkIndices(count, decisions).length
    : completeByPath.has(filename);
  const wasDecided = useRef(false);
  useEffect(() => {
    // Only a change of the decisions reports here: a file can be finished without any made in this window.
    if (count && allDecisionsSet !== wasDecided.current) session.setFileComplete(filename, allDecisionsSet);
    wasDecided.current = allDecisionsSet;
  }, [session, filename, count, allDecisionsSet]);

  /** Deciding removes the focused button, so the focus goes to the same one of `change`, or to the file's name. */
  const keepFocus = (change?: number, action?: string) => {
    const find = (selector: string) => element.current?.querySelector<HTMLElement>(selector);
    passFocusOn(
      element.current,
      () => find(`[data-change="${change}"] [data-action="${action}"]`) ?? find("button[aria-expanded]"),
    );
  };
  const ofFile = (act?: (path: string) => unknown) =>
    act &&
    (() => {
      keepFocus();
      void act(filename);
    });

  const isBusy = useRef(false);
  const decide = async (index: number, accept: boolean) => {
    if (isBusy.current) return;
    const next = { ...decisions, [index]: accept };
    keepFocus(
      undecidedHunkIndices(count, next).find((other) => other > index),
      accept ? "accept" : "revert",
    );
    if (!onReviewLineDecisionApplied) return setDecisions(next);
    isBusy.current = true;
    try {
      const merged = mergeHunkDecisions(originalContent, result, next, filename);
      const write = () => onReviewLineDecisionApplied(filename, merged, next);
      await runOptimisticWrite(decisions, next, setDecisions, write);
    } finally {
      isBusy.current = false;
    }
  };

  return (
    <div ref={element} className={styles.block} data-block-id={filename}>
      <ReviewBlockHeader
        block={block}
        decisions={decisions}
        isCollapsed={isCollapsed}
        allDecisionsSet={allDecisionsSet}
        onToggleCollapse={() => setCollapsed(!isCollapsed)}
        onOpenFile={onOpenFile && ((path) => onOpenFile(path))}
        onRevertFile={ofFile(props.onRequestFileRevert)}
        onUndoFile={ofFile(props.onRequestFileUndo)}
        onAcceptAll={
          props.onRequestFileAccept &&
          (() => {
            keepFocus();
            void props.onRequestFileAccept?.(filename);
            props.onReviewFileAccepted?.(filename);
            setCollapsed(true);
          })
        }
      />
      {isNear ? (
        <ReviewDiffViewer
          filePath={filename}
          oldContent={originalContent}
          newContent={result}
          acceptedMapping={decisions}
          onSetDecision={(index, accept) => void decide(index, accept)}
          collapsed={isCollapsed}
          diffStyle={props.diffStyle}
          wordWrap={props.wordWrap}
          onOpenFile={onOpenFile}
        />
      ) : (
        !isCollapsed && <div style={{ height }} />
      )}
    </div>
  );
}

/** Whether the file is folded. The view that holds it is told of each change, and can fold it too. */
function useCollapsed(props: ReviewBlockProps): [boolean, (isCollapsed: boolean) => void] {
  const { block, getInitialCollapsed, onCollapseChange } = props;
  const { subscribeToCollapseAll, subscribeToCollapsedByPath } = props;
  const { filename } = block;
  const [isCollapsed, setCollapsed] = useState(() => getInitialCollapsed?.(filename) ?? false);
  useEffect(() => subscribeToCollapseAll?.(setCollapsed), [subscribeToCollapseAll]);
  useEffect(
    () => subscribeToCollapsedByPath?.((path, collapsed) => path === filename && setCollapsed(collapsed)),
    [subscribeToCollapsedByPath, filename],
  );
  return [
    isCollapsed,
    (collapsed) => {
      setCollapsed(collapsed);
      onCollapseChange?.(filename, collapsed);
    },
  ];
}
