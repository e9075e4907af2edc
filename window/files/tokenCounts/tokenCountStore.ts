/*
 * Holds token counts by path in a zustand store and derives from them the total for the selected
 * files. New counts come in through a merge, which a refresh also uses after it has emptied the
 * cache and had the host count again. The total is stored rather than computed on reading, so it
 * follows a changed selection, tree or cache only when it's computed again.
 */
import { create } from "zustand";
import { devtools } from "zustand/middleware";
import type { FileTreeNode } from "../../../contract";

export interface TokenCountState {
  /** by the path of a file or folder */
  tokenCountCache: Map<string, number>;
  isRefreshing: boolean;
  /** from 0 to 1 */
  tokenCountProgress: number;
  totalSelectedTokens: number;

  getTokenCount(path: string): number;
  mergeTokenCounts(counts: Record<string, number>): void;
  setIsRefreshing(isRefreshing: boolean): void;
  setProgress(fraction: number): void;
  /** Makes the host count all tokens again. */
  refreshTokenCounts(projectPath: string | null | undefined): Promise<void>;
  computeTotalSelectedTokens(selectedPaths: ReadonlySet<string>, tree: FileTreeNode[]): void;
}

export const useTokenCountStore = create<TokenCountState>()(
  devtools(
    (set, get) => ({
      tokenCountCache: new Map(),
      isRefreshing: false,
      tokenCountProgress: 0,
      totalSelectedTokens: 0,

      // A path without a count reads as 0, the same as a file with no tokens.
      getTokenCount: (path) => get().tokenCountCache.get(path) ?? 0,

      mergeTokenCounts: (counts) => {
        const { tokenCountCache } = get();
        // With a = 5 cached, { a: 5, b: 2 } leaves only b. If nothing differs, the Map keeps its
        // identity and subscribers aren't notified.
        const news = Object.entries(counts).filter(([path, count]) => tokenCountCache.get(path) !== count);
        if (news.length > 0)
          set({ tokenCountCache: new Map([...tokenCountCache, ...news]) }, false, "tokenCount/merge");
      },
      setIsRefreshing: (isRefreshing) => set({ isRefreshing }, false, "tokenCount/setIsRefreshing"),
      setProgress: (tokenCountProgress) => set({ tokenCountProgress }, false, "tokenCount/setProgress"),

      refreshTokenCounts: async (projectPath) => {
        if (!projectPath || get().isRefreshing) return;
        get().setIsRefreshing(true);
        get().setProgress(0);
        // A merge never removes a path, so counts of deleted files go away only here. Until new
        // counts are merged, every path reads as 0.
        set({ tokenCountCache: new Map() }, false, "tokenCount/merge");
        const host = globalThis.window?.hostAPI;
        if (!host) return;
        try {
          await host.refreshTokenCounts();
          get().mergeTokenCounts(await host.getDirectoryTokenCounts(projectPath));
        } catch {
          get().setIsRefreshing(false);
          get().setProgress(0);
        }
      },

      computeTotalSelectedTokens: (selectedPaths, tree) => {
        const { getTokenCount, totalSelectedTokens } = get();
        const sum = selectedPaths.size === 0 ? 0 : sumSelectedFiles(tree, selectedPaths, getTokenCount);
        if (sum !== totalSelectedTokens)
          set({ totalSelectedTokens: sum }, false, "tokenCount/computeTotalSelectedTokens");
      },
    }),
    { name: "tokenCount", enabled: import.meta.env.DEV },
  ),
);

function sumSelectedFiles(
  entries: FileTreeNode[],
  selected: ReadonlySet<string>,
  countOf: (path: string) => number,
): number {
  let sum = 0;
  for (const { is_directory, children, path } of entries) {
    // A folder's own path adds nothing, even if it's selected. Otherwise its count would be added
    // on top of its files.
    if (is_directory) sum += sumSelectedFiles(children, selected, countOf);
    else if (selected.has(path)) sum += countOf(path);
  }
  return sum;
}
