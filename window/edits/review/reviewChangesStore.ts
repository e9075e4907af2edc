import { create } from "zustand";
import { type FileDiffId, lastReplyOf, type ReviewSnapshotEntry, type ReviewStats } from "../../../contract";
import { chatStore } from "../../chat";
import { findReviewSession } from "./reviewSessions";
import { errorText, logReview, snapshotHost } from "./snapshotHost";

interface ReviewChangesStore {
  /** each chat's changed files */
  byChatId: ReadonlyMap<string, readonly ReviewSnapshotEntry[]>;
  /** every file that the host keeps a snapshot of */
  knownPathsByChatId: ReadonlyMap<string, readonly string[]>;
  statsByChatId: ReadonlyMap<string, ReviewStats>;
  /** whose list was asked for last; null once any list has come */
  loadingChatId: string | null;
  /** whose list has come, or failed to, and nothing has changed since */
  loadedChatIds: ReadonlySet<string>;
  /** the agent's calls whose changes were taken back */
  revertedCallsByChatId: ReadonlyMap<string, readonly string[]>;

  /** Asks for the chat's files; callers share one request. */
  loadForChat(chatId: string): Promise<void>;
  /** Asks for the totals alone. */
  loadStatsForChat(chatId: string): Promise<void>;
  /** While a view watches, every change brings the whole list and not only the totals. */
  beginFullContentWatch(chatId: string): void;
  endFullContentWatch(chatId: string): void;
  /** The chat was closed: the texts of its files go, as soon as no view shows them. */
  forgetContents(chatId: string): void;
}

export const NO_ENTRIES: readonly ReviewSnapshotEntry[] = [];
export const NO_PATHS: readonly string[] = [];
export const NO_STATS: ReviewStats = {
  rows: 0,
  visible: 0,
  pendingVisible: 0,
  totalAdded: 0,
  totalRemoved: 0,
};

const requestFor = (chatId: string) => ({
  chatId,
  projectDir: chatStore.getState().getSessionProject(chatId) ?? undefined,
});

/** Asks the host which reverts can be undone. A chat without a review session doesn't need to know. */
function followReverts(chatId: string): void {
  const session = findReviewSession(chatId);
  if (!session) return;
  snapshotHost()
    .reverts(requestFor(chatId))
    .then((reverts) => {
      session.followReverts(reverts);
      const calls = reverts.flatMap(({ calls }) => calls);
      useReviewChangesStore.setState(({ revertedCallsByChatId: known }) =>
        calls.length || known.get(chatId)?.length
          ? { revertedCallsByChatId: new Map(known).set(chatId, calls) }
          : {},
      );
    })
    .catch((error) => logReview("warn", `followReverts failed chat=${chatId} err=${errorText(error)}`));
}

/** requests under way, by chat */
const lists = new Map<string, Promise<void>>();
const totals = new Map<string, Promise<void>>();
/** how many views watch each chat */
const watches = new Map<string, number>();
/** what was closed while a view watched it */
const closed = new Set<string>();

/** The host's snapshots of what each chat changed, as far as this window asked for them. */
export const useReviewChangesStore = create<ReviewChangesStore>()((set) => {
  const share = (requests: Map<string, Promise<void>>, chatId: string, ask: () => Promise<void>) => {
    const request = requests.get(chatId) ?? ask().finally(() => requests.delete(chatId));
    requests.set(chatId, request);
    return request;
  };

  const drop = (id: string) =>
    set(({ byChatId, knownPathsByChatId, loadedChatIds }) => ({
      byChatId: new Map([...byChatId].filter(([other]) => other !== id)),
      knownPathsByChatId: new Map([...knownPathsByChatId].filter(([other]) => other !== id)),
      loadedChatIds: new Set([...loadedChatIds].filter((other) => other !== id)),
    }));

  return {
    byChatId: new Map(),
    knownPathsByChatId: new Map(),
    statsByChatId: new Map(),
    loadingChatId: null,
    loadedChatIds: new Set(),
    revertedCallsByChatId: new Map(),

    loadForChat: async (chatId) => {
      if (!chatId) return;
      return share(lists, chatId, async () => {
        logReview("info", `store loadForChat chat=${chatId}`);
        set({ loadingChatId: chatId });
        try {
          const { entries, knownPaths } = await snapshotHost().list(requestFor(chatId));
          findReviewSession(chatId)?.followDecisions(entries);
          followReverts(chatId);
          set((state) => ({
            byChatId: new Map(state.byChatId).set(chatId, entries),
            knownPathsByChatId: new Map(state.knownPathsByChatId).set(chatId, knownPaths),
            statsByChatId: new Map(state.statsByChatId).set(chatId, sumUp(entries, knownPaths)),
            loadingChatId: null,
            loadedChatIds: new Set(state.loadedChatIds).add(chatId),
          }));
        } catch (error) {
          logReview("warn", `store loadForChat failed chat=${chatId} err=${errorText(error)}`);
          set((state) => ({ loadingChatId: null, loadedChatIds: new Set(state.loadedChatIds).add(chatId) }));
        }
      });
    },

    loadStatsForChat: async (chatId) => {
      if (!chatId) return;
      return share(totals, chatId, async () => {
        logReview("info", `store loadStatsForChat chat=${chatId}`);
        try {
          const stats = await snapshotHost().stats(requestFor(chatId));
          followReverts(chatId);
          set(({ statsByChatId }) => ({ statsByChatId: new Map(statsByChatId).set(chatId, stats) }));
        } catch (error) {
          logReview("warn", `store loadStatsForChat failed chat=${chatId} err=${errorText(error)}`);
        }
      });
    },

    beginFullContentWatch: (chatId) => {
      if (chatId) watches.set(chatId, (watches.get(chatId) ?? 0) + 1);
    },
    endFullContentWatch: (chatId) => {
      const left = (watches.get(chatId) ?? 0) - 1;
      if (left > 0) return void watches.set(chatId, left);
      watches.delete(chatId);
      if (closed.delete(chatId)) drop(chatId);
    },
    forgetContents: (chatId) => {
      for (const id of [chatId, lastReplyOf(chatId)])
        if (watches.has(id)) closed.add(id);
        else drop(id);
    },
  };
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

export const useReviewSnapshotEntries = (chatId: string): readonly ReviewSnapshotEntry[] =>
  useReviewChangesStore(({ byChatId }) => byChatId.get(chatId) ?? NO_ENTRIES);

/** Whether the user has taken back what the call wrote. */
export const useIsReverted = ({ chatId, toolCallId }: FileDiffId): boolean =>
  useReviewChangesStore(({ revertedCallsByChatId: calls }) =>
    [chatId, lastReplyOf(chatId)].some((id) => toolCallId && calls.get(id)?.includes(toolCallId)),
  );

/** Lets the host forget the files that the user has reviewed, and forgets them here. */
export async function clearCompletedReviewSnapshots(chatId: string): Promise<void> {
  try {
    const paths = await snapshotHost().clearCompleted(requestFor(chatId));
    await useReviewChangesStore.getState().loadForChat(chatId);
    findReviewSession(chatId)?.clearCompletedFiles(paths);
  } catch (error) {
    logReview("warn", `clearCompletedReviewSnapshots failed chat=${chatId} err=${errorText(error)}`);
  }
}

/** An answer already on its way may be older than the change, so it's waited for first. */
async function reload(chatId: string): Promise<void> {
  const { loadForChat, loadStatsForChat } = useReviewChangesStore.getState();
  await lists.get(chatId);
  if (watches.has(chatId)) return loadForChat(chatId);
  useReviewChangesStore.setState(({ loadedChatIds }) => ({
    loadedChatIds: new Set([...loadedChatIds].filter((id) => id !== chatId)),
  }));
  await totals.get(chatId);
  await loadStatsForChat(chatId);
}

const host = globalThis.window?.hostAPI?.fileChangeSnapshots;
host?.onUpdated((_event, { chatId }) => {
  logReview("info", `store received update chat=${chatId}`);
  void reload(chatId);
});
host?.onCaptured((_event, { chatId, filePath }) => findReviewSession(chatId)?.invalidateFile(filePath));
