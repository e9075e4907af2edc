import { computeSelectionStates } from "../selection/fileSelectionService";
import { useTokenCountStore } from "../tokenCounts/tokenCountStore";
import { sortDirectoryTree } from "../tree/sortDirectoryTree";
import { useFileBrowserStore } from "./fileBrowserStore";

/**
 * Keeps everything up to date that depends on the tree, the selection or the token counts. Most updates wait a moment,
 * so that several quick changes cause only one.
 */

const AFTER_TREE_OR_SELECTION_MS = 100;
const AFTER_TOKEN_COUNTS_MS = 150;

function reSortTree(): void {
  const { directoryTree, sortBy, sortDirection } = useFileBrowserStore.getState();
  const { getTokenCount } = useTokenCountStore.getState();
  useFileBrowserStore.setState({
    sortedDirectoryTree: sortDirectoryTree(directoryTree, sortBy, sortDirection, getTokenCount),
  });
}

function markSelection(): void {
  const { directoryTree, selectedPaths } = useFileBrowserStore.getState();
  const marks =
    selectedPaths.size === 0 && directoryTree.length > 0
      ? { selectionStates: new Map(), rootSelectionState: "none" as const }
      : computeSelectionStates(directoryTree, selectedPaths);
  useFileBrowserStore.setState(marks);
}

function sumSelection(): void {
  const { directoryTree, selectedPaths } = useFileBrowserStore.getState();
  useTokenCountStore.getState().computeTotalSelectedTokens(selectedPaths, directoryTree);
}

/** Returns a function that runs `work` once, `delay` after its last call. */
function afterBurst(delay: number, work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return () => {
    clearTimeout(timer);
    timer = setTimeout(work, delay);
  };
}

const sortSoon = afterBurst(AFTER_TREE_OR_SELECTION_MS, reSortTree);
const markSoon = afterBurst(AFTER_TREE_OR_SELECTION_MS, markSelection);
const sumSoon = afterBurst(AFTER_TREE_OR_SELECTION_MS, sumSelection);
const followCounts = afterBurst(AFTER_TOKEN_COUNTS_MS, () => {
  sumSelection();
  reSortTree();
});

useFileBrowserStore.subscribe((state, before) => {
  const treeChanged = state.directoryTree !== before.directoryTree;
  // A changed tree is sorted at once. That's quick, since only the changed folders are sorted again.
  if (treeChanged) reSortTree();
  else if (state.sortBy !== before.sortBy || state.sortDirection !== before.sortDirection) sortSoon();
  if (treeChanged || state.selectedPaths !== before.selectedPaths) {
    markSoon();
    sumSoon();
  }
});

useTokenCountStore.subscribe((state, before) => {
  if (state.tokenCountCache !== before.tokenCountCache) followCounts();
});
