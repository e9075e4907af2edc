/*
 * Keeps the selected file or commit and its patch in the store. selectFile starts from an empty
 * patch, while followWorkingSelection runs after the working changes were read and reloads, moves
 * or clears the selection. Both load through loadPatch, where a newer "patch" load makes an older
 * answer void.
 */
import type { GitWorkingFile } from "../../../contract";
import { beginLoad, runGitCall } from "./gitCalls";
import { getWorkingRoot, type SourceControlSelection, useSourceControlStore } from "./store";
import { isStagedChange, isUnstagedChange, selectionOf } from "./workingFiles";

const { getState: get, setState: set } = useSourceControlStore;

function askForPatch(root: string, selection: SourceControlSelection) {
  const { gitFilePatch, gitCommitPatch } = window.hostAPI;
  if (selection.kind === "working") {
    const { path, untracked, staged } = selection;
    return gitFilePatch(root, { path, untracked, staged });
  }
  const { sha, path } = selection;
  return path ? gitFilePatch(root, { sha, path }) : gitCommitPatch(root, { sha });
}

/**
 * Leaves the old patch in place until the answer is there, so a reload doesn't blank the diff.
 */
async function loadPatch(selection: SourceControlSelection): Promise<void> {
  const root = getWorkingRoot();
  if (!root) return;
  const isCurrent = beginLoad("patch");
  set({ selection });
  const answer = await runGitCall(askForPatch(root, selection));
  if (isCurrent())
    set(answer.ok ? { patch: answer.data, patchError: null } : { patch: null, patchError: answer });
}

export function selectFile(selection: SourceControlSelection): Promise<void> {
  set({ patch: null, patchError: null });
  return loadPatch(selection);
}

function clearSelection(): void {
  // Started only to outdate a patch that is still on its way.
  beginLoad("patch");
  set({ selection: null, patch: null, patchError: null });
}

/** Updates the shown diff when the file changes, and follows the file when it's staged or unstaged. */
export function followWorkingSelection(files: GitWorkingFile[]): void {
  const { selection } = get();
  if (selection?.kind !== "working") return;
  // The current side goes first, so a file with both staged and unstaged changes stays where it
  // is.
  for (const staged of [selection.staged, !selection.staged]) {
    const isListed = staged ? isStagedChange : isUnstagedChange;
    const file = files.find((one) => one.path === selection.path && isListed(one));
    if (file) return void loadPatch(selectionOf(file, staged));
  }
  clearSelection();
}
