/*
 * Shows one edited file as a collapsible block and connects everything that acts on it. The parent
 * holds the active tab, while the collapsed state lives here. Row controls and shortcuts end in
 * the same decision functions of `useBlockDecisions`, which in turn gets `switchTab` and
 * `scrollToChange` to move the view. The diff hands its row elements to `setRows`, and both the
 * scrolling and the scroll markers take their positions from them.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { type AcceptedMap, diffSteps } from "../../../contract/diffParts";
import { useShortcut } from "../../keyboard";
import { WarningIcon } from "../../kit";
import { diffBlockExtension } from "../codeView/languages";
import { parseSearchReplaceBlocks } from "../searchReplace/parsePairs";
import type { BlockTab } from "./blockTabs";
import { MergedText } from "./MergedText";
import { MergeErrorPanel } from "./MergeErrorPanel";
import { RawPairDeck } from "./RawPairDeck";
import { type ScrollMarker, ScrollMarkers } from "./ScrollMarkers";
import { SideBySideDiff } from "./SideBySideDiff";
import styles from "./StreamBlockComponent.module.css";
import { StreamBlockHeader } from "./StreamBlockHeader";
import type { ReviewFileBlock, SaveManager } from "./types";
import { useBlockDecisions } from "./useBlockDecisions";
import { useChangeExplanations } from "./useChangeExplanations";

export interface StreamBlockProps {
  block: ReviewFileBlock;
  activeTab: BlockTab;
  setActiveTab(filename: string, tab: BlockTab): void;
  handleRetryPrompt(): void;
  /** called when the file is finished */
  onCollapse(): void;
  focusHandler(block: ReviewFileBlock): void;
  /** whether the keyboard shortcuts for blocks act on this one */
  isSelectedForKeypress: boolean;
  isActive: boolean;
  fileSaveManager: SaveManager;
  /** the decisions for each file; a new object replaces those that the block holds */
  saveFileStates: Readonly<Record<string, AcceptedMap>>;
  /** opens the block and brings it into view */
  forceExpand: boolean;
  applyForceExpandScroll(element: HTMLElement, block: ReviewFileBlock): void;
}

/** px that stay free above a change after scrolling to it */
const ROOM_ABOVE = 35;

/**
 * One file of a reply's edits, with three tabs: the text that the model wrote, the changes to decide on, and the
 * current file.
 */
export function StreamBlockComponent(props: StreamBlockProps) {
  const { block, activeTab, isSelectedForKeypress, isActive, forceExpand, applyForceExpandScroll } = props;
  const { filename, state, content, parts } = block;
  const element = useRef<HTMLDivElement>(null);
  const [isCollapsed, setCollapsed] = useState(false);
  // Remembers that the merged tab was opened once. From then on `MergedText` stays mounted while
  // other tabs show and is only told that it is hidden. Collapsing the block still unmounts it.
  const [wasMergedShown, setMergedShown] = useState(activeTab === "merged");
  // Setting state during render is fine here because the condition turns false as soon as the flag
  // is set, so it can't loop.
  if (activeTab === "merged" && !wasMergedShown) setMergedShown(true);

  const switchTab = (tab: BlockTab, isFinished = false) => {
    // While the text still streams in, a switch is dropped as a whole: neither the tab nor the
    // collapsed state changes, and `onCollapse` isn't called.
    if (state === "streaming") return;
    // Only a caller that passes `isFinished` closes the block. The header passes the tab alone, so
    // choosing a tab there never collapses the file.
    if (isFinished) {
      setCollapsed(true);
      props.onCollapse();
    }
    props.setActiveTab(filename, tab);
  };

  const { diffArea, rows, setRows, scrollToOffset, scrollToChange } = useChangeRows();
  const decisions = useBlockDecisions({ ...props, switchTab, scrollToChange });
  const explanations = useChangeExplanations();
  const pairs = useMemo(() => parseSearchReplaceBlocks(content), [content]);
  // Depends on `rows` as well as `parts` because the positions are read from the elements. The
  // diff passes a new array at each report, so the markers are measured again after colouring has
  // changed row heights.
  const markers = useMemo(() => markChanges(parts, rows), [parts, rows]);

  // Both conditions are needed, as several blocks can be on screen. When either fails,
  // `useShortcut` gets false in place of a handler.
  const takesKeys = isActive && isSelectedForKeypress;
  useShortcut("acceptHighlighted", takesKeys && (() => decisions.setDecision(decisions.selected, true)));
  useShortcut("revertHighlighted", takesKeys && (() => decisions.setDecision(decisions.selected, false)));
  useShortcut("scrollToPrevious", takesKeys && (() => decisions.selectPending("up")));
  useShortcut("scrollToNext", takesKeys && (() => decisions.selectPending("down")));

  // biome-ignore lint/correctness/useExhaustiveDependencies: only `forceExpand` opens the block
  useEffect(() => {
    // When `forceExpand` goes back to false the block stays as it is. Only a timer that is still
    // pending gets cancelled, by the cleanup below.
    if (!forceExpand) return;
    setCollapsed(false);
    // The content is mounted by the render that follows `setCollapsed(false)`, so scrolling at
    // once would work with the height of the closed block.
    const timer = setTimeout(() => {
      if (!element.current) return;
      applyForceExpandScroll(element.current, block);
      // The scroll position has just been set by the handler. Without `preventScroll` the browser
      // could move it again to show the focused element.
      element.current.focus({ preventScroll: true });
    }, 50);
    return () => clearTimeout(timer);
  }, [forceExpand]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a click only selects the file for keyboard shortcuts
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      ref={element}
      className={styles.block}
      data-block-id={filename}
      data-selected={isSelectedForKeypress || undefined}
      tabIndex={-1}
      onClick={() => props.focusHandler(block)}
    >
      <StreamBlockHeader
        block={block}
        isCollapsed={isCollapsed}
        activeTab={activeTab}
        allDecisionsSet={decisions.allDecisionsSet}
        handleBlockCollapse={() => setCollapsed(!isCollapsed)}
        setActiveTab={(tab) => switchTab(tab)}
        handleAcceptChanges={decisions.handleAcceptChanges}
        handleRetryPrompt={props.handleRetryPrompt}
      />
      {!isCollapsed && (
        <div className={styles.content}>
          {block.problem && (
            <p className={styles.note} role="status">
              <WarningIcon size={12} /> {block.problem}
            </p>
          )}
          {activeTab === "raw" && (
            <div className={styles.tabContent}>
              {state === "error" && <MergeErrorPanel errors={block.errors} pairs={pairs} />}
              {pairs.length > 0 && <RawPairDeck pairs={pairs} filename={filename} />}
            </div>
          )}
          {wasMergedShown && (
            <MergedText block={block} text={block.originalContent} isShown={activeTab === "merged"} />
          )}
          {activeTab === "diff" && (
            <>
              <div ref={diffArea} className={styles.tabContent}>
                <SideBySideDiff
                  {...explanations}
                  parts={parts}
                  acceptedMapping={decisions.decisions}
                  setDiffRowRefs={setRows}
                  onSetDecision={decisions.setDecision}
                  onUnsetDecision={decisions.unsetDecision}
                  selectedRow={decisions.selected}
                  extension={diffBlockExtension(filename)}
                  onAllSyntaxReady={() => scrollToChange(decisions.selected)}
                />
              </div>
              <ScrollMarkers
                markers={markers}
                totalLines={diffArea.current?.scrollHeight ?? 0}
                onMarkerClick={scrollToOffset}
              />
            </>
          )}
        </div>
      )}
    </div>
  );
}

type Rows = readonly (HTMLElement | undefined)[];

/** The elements of a diff's changes, and functions that scroll to them. */
function useChangeRows() {
  // Null while the diff tab isn't shown or the block is collapsed. Scrolling then does nothing.
  const diffArea = useRef<HTMLDivElement>(null);
  const [rows, setRows] = useState<Rows>([]);
  // The same rows as the state above, but readable at once and from callbacks that never change.
  // The diff reports its rows and may call `onAllSyntaxReady` directly afterwards, before a new
  // render. `scrollToChange` would still see the old rows if it read the state.
  const latest = useRef<Rows>([]);
  // The result is kept at 0 or above: an offset of 100 scrolls to 65, an offset of 20 to 0.
  const scrollToOffset = useCallback(
    (offset: number) =>
      diffArea.current?.scrollTo({ top: Math.max(0, offset - ROOM_ABOVE), behavior: "smooth" }),
    [],
  );
  return {
    diffArea,
    rows,
    setRows: useCallback((next: Rows) => {
      latest.current = next;
      setRows(next);
    }, []),
    scrollToOffset,
    scrollToChange: useCallback(
      (index: number) => {
        // An index without an element is ignored, for example before the diff has reported its
        // rows.
        const row = latest.current[index];
        if (row) scrollToOffset(row.offsetTop);
      },
      [scrollToOffset],
    ),
  };
}

/**
 * Gives one marker for each change that has an element. `rows` starts empty, so the first render
 * has no markers, and they appear once the diff has reported. The type tells what the change does
 * to the text, not what the user decided: a change at 240 px that only removes lines becomes `{
 * line: 240, type: "rejected" }` even after it was accepted.
 */
function markChanges(parts: Parameters<typeof diffSteps>[0], rows: Rows): ScrollMarker[] {
  return diffSteps(parts).flatMap((step): ScrollMarker[] => {
    const row = step.kind === "change" ? rows[step.index] : undefined;
    if (step.kind === "unchanged" || !row) return [];
    return [{ line: row.offsetTop, type: step.added ? "accepted" : "rejected" }];
  });
}
