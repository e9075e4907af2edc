import { useMemo } from "react";
import type { AcceptedMap, ReviewSnapshotEntry } from "../../../contract";
import { type DiffPart, diffSteps } from "../../../contract/diffParts";
import { splitLines } from "../codeView/splitLines";
import { DiffView } from "../diffView/DiffView";
import { applyHunkDecisions, diffOf, undecidedChanges } from "../review/reviewDecisions";
import { ReviewHunkToolbar } from "./ReviewHunkToolbar";

interface ReviewDiffViewerProps {
  entry: ReviewSnapshotEntry;
  /** whether the lines that `entry` doesn't change are new as well */
  isNewFile: boolean;
  /** whether each change has buttons that decide on it */
  hasButtons: boolean;
  decisions: AcceptedMap;
  onSetDecision(hunkIndex: number, accepted: boolean): void;
  diffStyle: "unified" | "split";
  wordWrap: boolean;
  onOpenFile(filePath: string, lineNumber: number): void;
}

/** The undecided changes of a reviewed file. Decided changes are shown as plain lines. */
export function ReviewDiffViewer(props: ReviewDiffViewerProps) {
  const { entry, decisions, onOpenFile } = props;
  const { filePath } = entry;
  const diff = diffOf(entry);
  const open = undecidedChanges(diff, decisions);
  const { parts } = useMemo(() => applyHunkDecisions(diff, decisions), [diff, decisions]);
  const hunks = useMemo(() => [{ oldStart: 1, newStart: 1, parts }], [parts]);
  const startLines = useMemo(() => startLinesOf(parts), [parts]);

  return (
    <DiffView
      name={diff.name}
      hunks={hunks}
      isNewFile={props.isNewFile}
      diffStyle={props.diffStyle}
      wordWrap={props.wordWrap}
      onOpenLine={(line) => onOpenFile(filePath, line)}
      renderChange={(shown, isHovered) =>
        props.hasButtons && (
          <ReviewHunkToolbar
            hunkIndex={open[shown]}
            onSetDecision={props.onSetDecision}
            isHovered={isHovered}
            onOpenFile={() => onOpenFile(filePath, startLines[shown])}
          />
        )
      }
    />
  );
}

/** The line where each change begins: in the new text, or in the old text if the change only removes lines. */
function startLinesOf(parts: readonly DiffPart[]): number[] {
  let [oldLine, newLine] = [1, 1];
  const count = (part?: DiffPart) => part?.count ?? (part?.value ? splitLines(part.value).length : 0);
  return diffSteps(parts).flatMap((step) => {
    const start = step.kind === "change" && !step.added ? oldLine : newLine;
    oldLine += count(step.kind === "change" ? step.removed : step.part);
    newLine += count(step.kind === "change" ? step.added : step.part);
    return step.kind === "change" ? [start] : [];
  });
}
