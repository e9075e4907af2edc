import type { AcceptedMap, RevertedFile, ReviewSnapshotEntry } from "../../../contract";
import { isSameValue } from "../../core";
import { pathBaseName } from "../../files";
import type { Review } from "./reviewChangesStore";

/** A decision on one file that was made in this window. */
export interface DecidedFile extends Pick<ReviewSnapshotEntry, "snapshotId" | "decisions" | "completed"> {
  /** time of the decision; files that were decided together have the same time */
  at: number;
  before: AcceptedMap;
}

export type UndoableFile = DecidedFile | RevertedFile;

export const isRevert = (file: UndoableFile): file is RevertedFile => "isOvertaken" in file;

const isOvertaken = (file: UndoableFile): boolean => isRevert(file) && file.isOvertaken;

/** Names the reverted files that an undo would put back. */
export const namesOfReverts = (files: readonly UndoableFile[]): string =>
  files
    .filter(isRevert)
    .filter((file) => !isOvertaken(file))
    .map(({ filePath }) => pathBaseName(filePath))
    .join(", ");

/**
 * The files of the latest action that can be undone: no other window has decided on them since. If it was a revert, the
 * chat may have changed some of them since. These are included, so that the undo tells which ones it leaves out.
 */
export function lastAction(review: Review): UndoableFile[] {
  const { entries, isLoaded, stats, decided, reverts } = review;
  const isCurrent = ({ snapshotId, decisions, completed }: DecidedFile) => {
    const entry = entries.find((known) => known.snapshotId === snapshotId);
    if (entry) return entry.completed === completed && isSameValue(entry.decisions, decisions);
    // After a reload, only the number of files is known at first.
    return !isLoaded && stats.visible > 0 && reverts.every((revert) => revert.snapshotId !== snapshotId);
  };
  const files = [...decided.filter(isCurrent), ...reverts];
  const last = Math.max(...files.filter((file) => !isOvertaken(file)).map(({ at }) => at));
  return files.filter(({ at }) => at === last);
}

/** Whether an undo would only reopen accepted files, without writing any. */
export const opensAccepted = (files: readonly UndoableFile[]): boolean =>
  files.length > 0 &&
  files.every(
    (file) =>
      !isRevert(file) &&
      Object.entries(file.decisions).every(([change, isAccepted]) => isAccepted || change in file.before),
  );
