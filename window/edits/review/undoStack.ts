import type { DeletedSnapshotRow, RevertedFile } from "../../../contract";
import { pathBaseName } from "../../files";
import type { AcceptedMap } from "../diffParts/diffParts";

/** What an action on one file of the review replaced. */
export interface ReviewUndoItem {
  filePath: string;
  /** the file's text before the action; null if there was no file, undefined if only the host has the text */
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

export const namesOfLastAction = (stack: readonly ReviewUndoEntry[]): string =>
  stack
    .slice(-1)
    .flatMap(itemsOf)
    .map(({ filePath }) => pathBaseName(filePath))
    .join(", ");

export const isRevert = (entry: ReviewUndoEntry | undefined): boolean =>
  entry !== undefined && itemsOf(entry).every(({ deletedSnapshot }) => deletedSnapshot);

/** Oldest first. */
export const itemsOfFile = (stack: readonly ReviewUndoEntry[], filePath: string): ReviewUndoItem[] =>
  stack.flatMap(itemsOf).filter((item) => item.filePath === filePath);

const keepItems = (
  stack: readonly ReviewUndoEntry[],
  isKept: (item: ReviewUndoItem) => boolean,
): ReviewUndoEntry[] =>
  stack.flatMap((entry): ReviewUndoEntry[] => {
    if (itemsOf(entry).every(isKept)) return [entry];
    const items = itemsOf(entry).filter(isKept);
    return entry.kind === "bulk" && items.length ? [{ ...entry, items }] : [];
  });

export const withoutFile = (stack: readonly ReviewUndoEntry[], filePath: string): ReviewUndoEntry[] =>
  keepItems(stack, (item) => item.filePath !== filePath);

/** The stack with the reverts that the host can undo, and without those that were undone elsewhere. */
export function joinReverts(
  stack: readonly ReviewUndoEntry[],
  reverts: readonly RevertedFile[],
): readonly ReviewUndoEntry[] {
  const listed = new Set(reverts.map(({ snapshotId }) => snapshotId));
  const held = stack.flatMap(itemsOf).flatMap(({ deletedSnapshot }) => deletedSnapshot?.snapshotId ?? []);
  const missing = reverts.filter(({ snapshotId, isUntouched }) => isUntouched && !held.includes(snapshotId));
  if (!missing.length && held.every((id) => listed.has(id))) return stack;
  const times = [...new Set(missing.map(({ at }) => at))].sort((a, b) => a - b);
  return [
    ...keepItems(stack, ({ deletedSnapshot }) => !deletedSnapshot || listed.has(deletedSnapshot.snapshotId)),
    ...times.map(
      (time): ReviewUndoEntry => ({
        kind: "bulk",
        action: "revertAll",
        items: missing
          .filter(({ at }) => at === time)
          .map(({ filePath, snapshotId, decisions }) => ({
            filePath,
            previousMapping: decisions,
            deletedSnapshot: { snapshotId },
          })),
      }),
    ),
  ];
}

/** The changes that reverts on the stack took back. */
export const countRevertedHunks = (stack: readonly ReviewUndoEntry[]): number =>
  stack
    .flatMap(itemsOf)
    .reduce((sum, { deletedSnapshot, hunkCount = 0 }) => sum + (deletedSnapshot ? hunkCount : 0), 0);
