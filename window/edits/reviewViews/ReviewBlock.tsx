import { useRef, useState } from "react";
import type { AcceptedMap, ReviewSnapshotEntry } from "../../../contract";
import { passFocusOn, useIsNearView } from "../../kit";
import { decideChange, revertFile, undoFile } from "../review/decide";
import { fold } from "../review/reviewChangesStore";
import { diffOf, undecidedChanges } from "../review/reviewDecisions";
import { FileInBrief } from "./FileInBrief";
import styles from "./ReviewBlock.module.css";
import { ReviewBlockHeader } from "./ReviewBlockHeader";
import { ReviewDiffViewer } from "./ReviewDiffViewer";
import { acceptAndGoOn } from "./showFile";

interface ReviewBlockProps {
  chatId: string;
  entry: ReviewSnapshotEntry;
  isFolded: boolean;
  diffStyle: "unified" | "split";
  wordWrap: boolean;
  onOpenFile(path: string, line?: number): void;
}

/** Files within this distance from the visible part of the list are drawn, in px. */
const DIFF_OVERSCROLL = 4000;
/** The estimated height of a file that isn't drawn: its changed lines and some around them. */
const LINE_HEIGHT = 18;
const LINES_AROUND = 12;

export function ReviewBlock(props: ReviewBlockProps) {
  const { chatId, entry, isFolded, onOpenFile } = props;
  const { filePath } = entry;
  const element = useRef<HTMLDivElement>(null);
  const isNear = useIsNearView(element, DIFF_OVERSCROLL);
  /** decisions that are shown while the host still writes the file */
  const [wanted, setWanted] = useState<AcceptedMap>();
  const decisions = wanted ?? entry.decisions;
  /** the latest decision, for which the next one waits */
  const saving = useRef<Promise<void>>(Promise.resolve());
  const isDecided = wanted ? !undecidedChanges(diffOf(entry), wanted).length : entry.completed;

  /**
   * A decision removes the focused button. The focus then moves to the same button beside the change with the number
   * `change`, or else to the file's name.
   */
  const keepFocus = (change?: number, action?: string) => {
    const find = (selector: string) => element.current?.querySelector<HTMLElement>(selector);
    passFocusOn(
      element.current,
      () => find(`[data-change="${change}"] [data-action="${action}"]`) ?? find("button[aria-expanded]"),
    );
  };
  const ofFile = (act: (chatId: string, path: string) => unknown) => () => {
    keepFocus();
    void act(chatId, filePath);
  };
  const decide = async (index: number, accept: boolean) => {
    const next = { ...decisions, [index]: accept };
    keepFocus(
      undecidedChanges(diffOf(entry), next).find((other) => other > index),
      accept ? "accept" : "revert",
    );
    setWanted(next);
    const saved = saving.current.then(() => decideChange(chatId, entry, { [index]: accept }));
    saving.current = saved;
    await saved;
    if (saving.current === saved) setWanted(undefined);
  };

  return (
    <div ref={element} className={styles.block} data-block-id={filePath}>
      <ReviewBlockHeader
        entry={entry}
        decisions={decisions}
        isCollapsed={isFolded}
        isDecided={isDecided}
        onToggleCollapse={() => fold(chatId, [filePath], !isFolded)}
        onOpenFile={() => onOpenFile(filePath)}
        onRevertFile={ofFile(revertFile)}
        onUndoFile={ofFile(undoFile)}
        onAcceptFile={ofFile(acceptAndGoOn)}
      />
      {isNear && !isFolded && entry.size !== undefined && <FileInBrief entry={entry} size={entry.size} />}
      {isNear && !isFolded && entry.size === undefined && (
        <ReviewDiffViewer
          entry={entry}
          decisions={decisions}
          onSetDecision={(index, accept) => void decide(index, accept)}
          diffStyle={props.diffStyle}
          wordWrap={props.wordWrap}
          onOpenFile={onOpenFile}
        />
      )}
      {!isNear && !isFolded && (
        <div style={{ height: (entry.added + entry.removed + LINES_AROUND) * LINE_HEIGHT }} />
      )}
    </div>
  );
}
