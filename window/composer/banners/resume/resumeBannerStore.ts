/*
 * Remembers for each chat which offers were dismissed, in memory and in the chat's stored UI
 * state. A chat's record is created by its first hydrate or dismiss and then filled from storage.
 * Dismissals made during loading are kept and merged with the stored ones. Memory is updated
 * first, and writing happens in the background.
 */
import { create } from "zustand";
import { getChatStorage } from "../../../chat";
import { getProjectStoreState } from "../../../core";

/**
 * The eleventh key pushes out the oldest, whose offer could then appear again.
 */
const MOST_KEYS = 10;

interface Dismissals {
  /** oldest first */
  dismissedKeys: readonly string[];
  /** while loading, it isn't known what the user dismissed before */
  status: "loading" | "loaded";
}

interface ResumeBannerStore {
  byChat: Readonly<Record<string, Dismissals>>;
  /** loads the dismissed offers of a chat, once */
  hydrate(chatId: string): void;
  dismiss(chatId: string, key: string): void;
}

/**
 * A known key moves to the end instead of being added twice: "a" added to [a, b] gives [b, a].
 */
const rememberDismissKey = (keys: readonly string[], key: string): string[] =>
  [...keys.filter((known) => known !== key), key].slice(-MOST_KEYS);

/** The offers that the user has dismissed. They are stored with the chat. */
export const useResumeBannerStore = create<ResumeBannerStore>()((set, get) => {
  const put = (chatId: string, dismissals: Dismissals) =>
    set(({ byChat }) => ({ byChat: { ...byChat, [chatId]: dismissals } }));

  async function load(projectPath: string, chatId: string): Promise<void> {
    // A failed read counts as nothing stored. The status still becomes "loaded", as otherwise the
    // banner would stay hidden.
    const stored = await window.hostAPI.chatGetUiState(projectPath, chatId).catch(() => null);
    const keys = stored?.resumeBannerDismissedKeys;
    // Must be read after the wait, to include what was dismissed during it. Stored [a, b] and a
    // new c give [a, b, c].
    const dismissedMeanwhile = get().byChat[chatId]?.dismissedKeys ?? [];
    const merged = dismissedMeanwhile.reduce(rememberDismissKey, Array.isArray(keys) ? keys : []);
    put(chatId, { dismissedKeys: merged, status: "loaded" });
    // A dismissal during loading was saved without the stored keys, so the complete list has to be
    // written after it.
    if (dismissedMeanwhile.length > 0) saveResumeBannerKeys(projectPath, chatId, merged);
  }

  return {
    byChat: {},
    hydrate: (chatId) => {
      // The record is put before loading starts, so further calls return here and don't load
      // again.
      if (get().byChat[chatId]) return;
      const projectPath = getProjectStoreState()?.currentProjectPath;
      put(chatId, { dismissedKeys: [], status: projectPath ? "loading" : "loaded" });
      if (projectPath) void load(projectPath, chatId);
    },
    dismiss: (chatId, key) => {
      // Makes sure that the record read next exists, even if nothing has hydrated this chat yet.
      get().hydrate(chatId);
      const { dismissedKeys, status } = get().byChat[chatId];
      if (dismissedKeys.includes(key)) return;
      const keys = rememberDismissKey(dismissedKeys, key);
      // Keeps the status, since a load may still be running and will set it itself.
      put(chatId, { dismissedKeys: keys, status });
      const projectPath = getProjectStoreState()?.currentProjectPath;
      if (projectPath) saveResumeBannerKeys(projectPath, chatId, keys);
    },
  };
});

function saveResumeBannerKeys(projectPath: string, chatId: string, keys: readonly string[]): void {
  if (getChatStorage(projectPath).isEphemeral(chatId)) return;
  // If saving fails, the dismissal still holds in memory.
  window.hostAPI.chatSaveUiState(projectPath, chatId, { resumeBannerDismissedKeys: keys }).catch(() => {});
}
