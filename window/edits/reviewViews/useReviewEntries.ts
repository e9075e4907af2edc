/*
 * Merges the files that a review began with and those that the host reports now into one list, and
 * counts the lines still open. The live entry supplies a file's general fields, while the frozen
 * texts, where there are any, are compared using the decisions made so far. The totals leave out
 * finished files.
 */
import { useMemo } from "react";
import type { ReviewSnapshotEntry } from "../../../contract";
import { useSubscribed } from "../../kit";
import type { ReviewSession } from "../review/ReviewSession";
import { useReviewSnapshotEntries } from "../review/reviewChangesStore";
import { reviewDiffStats } from "../review/reviewDecisions";
import { getReviewSession } from "../review/reviewSessions";

interface ReviewEntries {
  /** the files with the lines that are still to be decided */
  entries: ReviewSnapshotEntry[];
  totalAdded: number;
  totalRemoved: number;
  frozenReviewMap: ReviewSession["frozen"];
  liveReviewEntries: readonly ReviewSnapshotEntry[];
}

/**
 * These fallbacks are constants because a new object on each render would make the memo below run
 * each time.
 */
const NO_FILES: ReviewSession["frozen"] = new Map();
const NO_DECISIONS: ReviewSession["saveFileStates"] = {};

const unknownFile = (filePath: string): ReviewSnapshotEntry => ({
  filePath,
  baselineContent: "",
  baselineExisted: true,
  currentContent: null,
  added: 0,
  removed: 0,
  completed: false,
});

/** The files of a chat's review: those that it began with, then what the host has found since. */
export function useReviewEntries(chatId: string | null): ReviewEntries {
  const session = chatId ? getReviewSession(chatId) : undefined;
  const liveReviewEntries = useReviewSnapshotEntries(chatId ?? "");
  const frozenReviewMap = useSubscribed(session?.subscribeToFrozen, NO_FILES);
  const decisions = useSubscribed(session?.subscribeToSaveFileStates, NO_DECISIONS);

  return useMemo(() => {
    const live = new Map(liveReviewEntries.map((entry) => [entry.filePath, entry]));
    // A set keeps the order of insertion and drops repeats. With a and b frozen and b and c live,
    // the list is a, b, c.
    const paths = new Set([...frozenReviewMap.keys(), ...live.keys()]);
    const entries = [...paths].map((path) => {
      const entry = live.get(path) ?? frozenReviewMap.get(path) ?? unknownFile(path);
      // The counts must be made on the frozen texts if they exist, even when the live entry has
      // newer ones. A deleted file is compared as empty text.
      const { baselineContent, currentContent } = frozenReviewMap.get(path) ?? entry;
      return {
        ...entry,
        ...reviewDiffStats(baselineContent, currentContent ?? "", decisions[path] ?? {}, path),
      };
    });
    const pending = entries.filter(({ completed }) => !completed);
    return {
      entries,
      totalAdded: pending.reduce((sum, { added }) => sum + added, 0),
      totalRemoved: pending.reduce((sum, { removed }) => sum + removed, 0),
      frozenReviewMap,
      liveReviewEntries,
    };
  }, [liveReviewEntries, frozenReviewMap, decisions]);
}
