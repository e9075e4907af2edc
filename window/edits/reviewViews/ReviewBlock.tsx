import { useRef, useState } from "react";
import { type AcceptedMap, lastReplyOf, type ReviewSnapshotEntry } from "../../../contract";
import { passFocusOn, useIsNearView } from "../../kit";
import { decideChange, revertFile, undoFile } from "../review/decide";
import { fold } from "../review/reviewChangesStore";
import { decisionOn, diffOf, undecidedChanges } from "../review/reviewDecisions";
import { FileInBrief } from "./FileInBrief";
import styles from "./ReviewBlock.module.css";
import { ReviewBlockHeader } from "./ReviewBlockHeader";
import { ReviewDiffViewer } from "./ReviewDiffViewer";
import { acceptAndGoOn } from "./showFile";

interface ReviewBlockProps {
  chatId: string;
  entry: ReviewSnapshotEntry;
  /** what the last reply has changed in this file, which the chat itself has made (`useChangesInNewFiles`) */
  inNewFile?: ReviewSnapshotEntry;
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
  const { chatId, entry, inNewFile, isFolded, onOpenFile } = props;
  const { filePath } = entry;
  const [review, shown] = inNewFile ? [lastReplyOf(chatId), inNewFile] : [chatId, entry];
  // Once these changes are decided, buttons in the same place would revert or accept the whole file, which could surprise
  // the user. Those in the header do that too.
  const wasInNewFile = useRef(false);
  wasInNewFile.current ||= inNewFile !== undefined;
  const element = useRef<HTMLDivElement>(null);
  const isNear = useIsNearView(element, DIFF_OVERSCROLL);
  /** decisions that are shown while the host still writes the file */
  const [wanted, setWanted] = useState<AcceptedMap>();
  const decisions = wanted ?? shown.decisions;
  /** the latest decision, for which the next one waits */
  const saving = useRef<Promise<void>>(Promise.resolve());
  const isDecided = wanted && !inNewFile ? !undecidedChanges(diffOf(entry), wanted).length : entry.completed;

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
    const decision = decisionOn(diffOf(shown), index, accept);
    const next = { ...decisions, ...decision };
    keepFocus(
      undecidedChanges(diffOf(shown), next).find((other) => other > index),
      accept ? "accept" : "revert",
    );
    setWanted(next);
    const saved = saving.current.then(() => decideChange(review, shown, decision));
    saving.current = saved;
    await saved;
    if (saving.current === saved) setWanted(undefined);
  };

  return (
    <div ref={element} className={styles.block} data-block-id={filePath}>
      <ReviewBlockHeader
        entry={entry}
        decisions={inNewFile ? entry.decisions : decisions}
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
          entry={shown}
          isNewFile={inNewFile !== undefined}
          hasButtons={inNewFile !== undefined || !wasInNewFile.current}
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
