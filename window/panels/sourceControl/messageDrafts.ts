import { appStorage } from "../../core";
import { getWorkingRoot, useSourceControlStore } from "./store";

/** Drafts of commit messages are stored for each repository, so they survive a restart and a change of repository. */
const keyOf = (root: string) => `sourceControl.message:${root}`;

export const readMessageDraft = (root: string | null): string =>
  (root && appStorage.getItem<string>(keyOf(root))) || "";

export function setCommitMessage(commitMessage: string): void {
  useSourceControlStore.setState({ commitMessage });
  const root = getWorkingRoot();
  if (root) appStorage.setItem(keyOf(root), commitMessage);
}

/** Deletes the draft of a committed message, unless the user has started the next one. */
export function forgetMessageDraft(root: string, written: string): void {
  if (readMessageDraft(root) === written) appStorage.removeItem(keyOf(root));
}
