import type { DeletedSnapshotRow } from "../../../contract";
import type { AcceptedMap } from "../diffParts/diffParts";

/** What an action on one file of the review replaced. */
export interface ReviewUndoItem {
  filePath: string;
  /** null when there was no file; nothing where the host alone still has it */
  previousOnDiskContent?: string | null;
  previousMapping: AcceptedMap;
  /** the snapshot that went with a revert */
  deletedSnapshot?: Pick<DeletedSnapshotRow, "snapshotId">;
  /** how many changes the revert took back */
  hunkCount?: number;
}

export type ReviewUndoEntry =
  | ({ kind: "single" } & ReviewUndoItem)
  | { kind: "bulk"; action: "acceptAll" | "revertAll"; items: ReviewUndoItem[] };

export const itemsOf = (entry: ReviewUndoEntry): ReviewUndoItem[] =>
  entry.kind === "bulk" ? entry.items : [entry];

/** Oldest first. */
export const itemsOfFile = (stack: readonly ReviewUndoEntry[], filePath: string): ReviewUndoItem[] =>
  stack.flatMap(itemsOf).filter((item) => item.filePath === filePath);

export const withoutFile = (stack: readonly ReviewUndoEntry[], filePath: string): ReviewUndoEntry[] =>
  stack.flatMap((entry): ReviewUndoEntry[] => {
    if (entry.kind === "single") return entry.filePath === filePath ? [] : [entry];
    const items = entry.items.filter((item) => item.filePath !== filePath);
    return items.length ? [{ ...entry, items }] : [];
  });

/** The changes that reverts on the stack took back. */
export const countRevertedHunks = (stack: readonly ReviewUndoEntry[]): number =>
  stack
    .flatMap(itemsOf)
    .reduce((sum, { deletedSnapshot, hunkCount = 0 }) => sum + (deletedSnapshot ? hunkCount : 0), 0);
