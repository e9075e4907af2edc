import { memo, useMemo } from "react";
import { splitLines } from "../codeView/splitLines";
import { type AcceptedMap, type DiffPart, diffSteps } from "../diffParts/diffParts";
import { DiffView } from "../diffView/DiffView";
import {
  applyHunkDecisions,
  countChangeBlocks,
  parseReviewFileDiff,
  undecidedHunkIndices,
} from "../review/reviewDecisions";
import { ReviewHunkToolbar } from "./ReviewHunkToolbar";

export interface ReviewDiffViewerProps {
  filePath: string;
  oldContent: string;
  newContent: string;
  acceptedMapping: AcceptedMap;
  onSetDecision(hunkIndex: number, accepted: boolean): void;
  collapsed: boolean;
  diffStyle?: "unified" | "split";
  wordWrap?: boolean;
  onReady?(): void;
  onOpenFile?(filePath: string, lineNumber: number): void;
}

/** The changes of a reviewed file. Those that are decided have become plain lines. */
export const ReviewDiffViewer = memo((props: ReviewDiffViewerProps) => {
  const { filePath, oldContent, newContent, acceptedMapping, onOpenFile } = props;
  const diff = parseReviewFileDiff(oldContent, newContent, filePath);
  const open = undecidedHunkIndices(countChangeBlocks(diff), acceptedMapping);
  const { parts } = useMemo(() => applyHunkDecisions(diff, acceptedMapping), [diff, acceptedMapping]);
  const hunks = useMemo(() => [{ oldStart: 1, newStart: 1, parts }], [parts]);
  const startLines = useMemo(() => startLinesOf(parts), [parts]);

  if (props.collapsed) return null;
  return (
    <DiffView
      name={diff.name}
      hunks={hunks}
      diffStyle={props.diffStyle}
      wordWrap={props.wordWrap}
      onReady={props.onReady}
      onOpenLine={(line) => onOpenFile?.(filePath, line)}
      renderChange={(shown, isHovered) => (
        <ReviewHunkToolbar
          hunkIndex={open[shown]}
          acceptedMapping={acceptedMapping}
          onSetDecision={props.onSetDecision}
          isHovered={isHovered}
          startLine={startLines[shown]}
          filePath={filePath}
          onOpenFile={onOpenFile}
        />
      )}
    />
  );
});

/** Where each change begins: in the new text, or in the old one when it only removes lines. */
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
