import { useEffect } from "react";
import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import {
  type FileDiffId,
  lastReplyOf,
  type RevertedFile,
  type ReviewSnapshotEntry,
  type ReviewStats,
} from "../../../contract";
import { getErrorMessage, isSameValue, keepOverReload } from "../../core";
import { comparePaths } from "../../files";
import type { DecidedFile } from "./lastAction";
import { logReview, snapshotHost } from "./snapshotHost";

/** The review of the files that a chat, or its last reply, has changed. */
export interface Review {
  entries: readonly ReviewSnapshotEntry[];
  /** whether the entries were loaded, or failed to load, and nothing has changed since */
  isLoaded: boolean;
  stats: ReviewStats;
  /** the reverted files, also those that another window has reverted */
  reverts: readonly RevertedFile[];
  /** the decisions made in this window, oldest first */
  decided: readonly DecidedFile[];
  selectedPath: string | null;
  folded: ReadonlySet<string>;
}

const NOTHING: Review = {
  entries: [],
  isLoaded: false,
  stats: { rows: 0, visible: 0, pendingVisible: 0, totalAdded: 0, totalRemoved: 0 },
  reverts: [],
  decided: [],
  selectedPath: null,
  folded: new Set(),
};

/** This window's decisions, which can be undone even after a reload. */
const kept: [string, Review["decided"]][] =
  keepOverReload("reviewDecided", () =>
    [...useReviewChangesStore.getState().reviews].flatMap(([chatId, { decided }]) =>
      decided.length ? [[chatId, decided]] : [],
    ),
  ) ?? [];

/** The reviews that this window has requested from the host, by chat. */
export const useReviewChangesStore = create<{ reviews: ReadonlyMap<string, Review> }>()(() => ({
  reviews: new Map(kept.map(([chatId, decided]) => [chatId, { ...NOTHING, decided }])),
}));

export const reviewOf = (chatId: string): Review =>
  useReviewChangesStore.getState().reviews.get(chatId) ?? NOTHING;

export const useReview = <Value>(chatId: string, select: (review: Review) => Value): Value =>
  useReviewChangesStore(({ reviews }) => select(reviews.get(chatId) ?? NOTHING));

export const changeReview = (chatId: string, change: Partial<Review>): void =>
  useReviewChangesStore.setState(({ reviews }) => ({
    reviews: new Map(reviews).set(chatId, { ...(reviews.get(chatId) ?? NOTHING), ...change }),
  }));

export function changeEntries(
  chatId: string,
  changes: ReadonlyMap<string, Partial<ReviewSnapshotEntry>>,
): void {
  const entries = reviewOf(chatId).entries.map((entry) => {
    const change = changes.get(entry.filePath);
    return change ? { ...entry, ...change } : entry;
  });
  changeReview(chatId, { entries });
}

export function fold(chatId: string, paths: readonly string[], isFolded: boolean): void {
  const folded = new Set(reviewOf(chatId).folded);
  for (const path of paths) isFolded ? folded.add(path) : folded.delete(path);
  changeReview(chatId, { folded });
}

/** running requests, by chat */
const lists = new Map<string, Promise<void>>();
const totals = new Map<string, Promise<void>>();
/** how many views show each chat's files */
const watches = new Map<string, number>();
/** chats that were closed while a view still showed their review */
const closed = new Set<string>();

/** Starts a request, or returns the one that is already running for the chat. */
function share(
  requests: Map<string, Promise<void>>,
  chatId: string,
  ask: () => Promise<void>,
): Promise<void> {
  changeReview(chatId, {});
  const request = requests.get(chatId) ?? ask().finally(() => requests.delete(chatId));
  requests.set(chatId, request);
  return request;
}

export const loadReview = (chatId: string): Promise<void> =>
  share(lists, chatId, async () => {
    logReview("info", `store loadForChat chat=${chatId}`);
    try {
      const [{ entries: listed, knownPaths }, reverts] = await Promise.all([
        snapshotHost().list({ chatId }),
        snapshotHost().reverts({ chatId }),
      ]);
      const { entries: shown, decided, folded, selectedPath } = reviewOf(chatId);
      const known = new Map(shown.map((entry) => [entry.filePath, entry]));
      // Unchanged files keep their object, so that views don't compare the texts again.
      const entries = listed.map((entry) => {
        const before = known.get(entry.filePath);
        return before && isSameValue(before, entry) ? before : entry;
      });
      entries.sort((a, b) => comparePaths(a.filePath, b.filePath));
      const kept = new Set([...entries, ...reverts].map(({ snapshotId }) => snapshotId));
      const paths = new Set(entries.map(({ filePath }) => filePath));
      changeReview(chatId, {
        entries,
        isLoaded: true,
        stats: sumUp(entries, knownPaths),
        reverts,
        decided: decided.filter(({ snapshotId }) => kept.has(snapshotId)),
        folded: new Set([...folded].filter((path) => paths.has(path))),
        selectedPath: selectedPath !== null && paths.has(selectedPath) ? selectedPath : null,
      });
    } catch (error) {
      logReview("warn", `store loadForChat failed chat=${chatId} err=${getErrorMessage(error)}`);
      changeReview(chatId, { isLoaded: true });
    }
  });

const loadStats = (chatId: string): Promise<void> =>
  share(totals, chatId, async () => {
    logReview("info", `store loadStatsForChat chat=${chatId}`);
    try {
      const [stats, reverts] = await Promise.all([
        snapshotHost().stats({ chatId }),
        snapshotHost().reverts({ chatId }),
      ]);
      changeReview(chatId, { stats, reverts });
    } catch (error) {
      logReview("warn", `store loadStatsForChat failed chat=${chatId} err=${getErrorMessage(error)}`);
    }
  });

const sumUp = (entries: readonly ReviewSnapshotEntry[], knownPaths: readonly string[]): ReviewStats => {
  const pending = entries.filter(({ completed }) => !completed);
  return {
    rows: knownPaths.length,
    visible: entries.length,
    pendingVisible: pending.length,
    totalAdded: pending.reduce((sum, { added }) => sum + added, 0),
    totalRemoved: pending.reduce((sum, { removed }) => sum + removed, 0),
  };
};

/** Makes the host report changes and commits of the chat's files until the returned function is called. */
function watchFiles(chatId: string): () => void {
  const ignore = () => {};
  snapshotHost().startWatch({ chatId }).catch(ignore);
  return () => void snapshotHost().stopWatch({ chatId }).catch(ignore);
}

/** Keeps the totals up to date until the returned function is called. */
export function watchStats(chatId: string): () => void {
  // A closed chat that is open again keeps its review.
  closed.delete(chatId);
  void loadStats(chatId);
  return watchFiles(chatId);
}

/** Keeps the texts of the chat's files up to date until the returned function is called. */
export function watchReview(chatId: string): () => void {
  watches.set(chatId, (watches.get(chatId) ?? 0) + 1);
  const stopWatch = watchFiles(chatId);
  void loadReview(chatId);
  return () => {
    stopWatch();
    const left = (watches.get(chatId) ?? 0) - 1;
    if (left > 0) return void watches.set(chatId, left);
    watches.delete(chatId);
    if (closed.delete(chatId)) drop(chatId);
  };
}

/** The files that the chat has changed and that the user hasn't finished reviewing. */
export function useUndecidedFiles(chatId: string): ReviewSnapshotEntry[] {
  useEffect(() => watchReview(chatId), [chatId]);
  return useReview(
    chatId,
    useShallow(({ entries }) => entries.filter(({ completed }) => !completed)),
  );
}

const drop = (chatId: string) =>
  useReviewChangesStore.setState(({ reviews }) => ({
    reviews: new Map([...reviews].filter(([id]) => id !== chatId)),
  }));

/** Drops the reviews of a closed chat and of its last reply, as soon as no view shows them. */
export function forgetReview(chatId: string): void {
  for (const id of [chatId, lastReplyOf(chatId)])
    if (watches.has(id)) closed.add(id);
    else drop(id);
}

/** Whether the user has reverted what the tool call wrote. */
export const useIsReverted = ({ chatId, toolCallId }: FileDiffId): boolean =>
  useReviewChangesStore(({ reviews }) =>
    [chatId, lastReplyOf(chatId)].some((id) =>
      reviews.get(id)?.reverts.some(({ calls }) => toolCallId && calls.includes(toolCallId)),
    ),
  );

/** Makes the host and this window forget the files that the user has reviewed. */
export async function clearCompletedReviewSnapshots(chatId: string): Promise<void> {
  try {
    await snapshotHost().clearCompleted({ chatId });
    await loadReview(chatId);
  } catch (error) {
    logReview("warn", `clearCompletedReviewSnapshots failed chat=${chatId} err=${getErrorMessage(error)}`);
  }
}

/**
 * Loads the review again after a change. A request that is already running may return older data, so it's awaited
 * first.
 */
export async function reload(chatId: string): Promise<void> {
  await lists.get(chatId);
  if (watches.has(chatId)) return loadReview(chatId);
  changeReview(chatId, { isLoaded: false });
  await totals.get(chatId);
  await loadStats(chatId);
}

const host = globalThis.window?.hostAPI?.fileChangeSnapshots;
const isKnown = (chatId: string) => useReviewChangesStore.getState().reviews.has(chatId);
host?.onUpdated((_event, { chatId }) => {
  if (isKnown(chatId)) void reload(chatId);
});
// The file was written again, so its decisions no longer apply.
host?.onCaptured((_event, { chatId, filePath }) => {
  if (isKnown(chatId)) changeEntries(chatId, new Map([[filePath, { decisions: {}, completed: false }]]));
});
