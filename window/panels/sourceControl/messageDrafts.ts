import { appStorage } from "../../core";
import { getWorkingRoot, useSourceControlStore } from "./store";

/** Commit messages being written outlast the window, and a look at another repository. */
const keyOf = (root: string) => `sourceControl.message:${root}`;

export const readMessageDraft = (root: string | null): string =>
  (root && appStorage.getItem<string>(keyOf(root))) || "";

export function setCommitMessage(commitMessage: string): void {
  useSourceControlStore.setState({ commitMessage });
  const root = getWorkingRoot();
  if (root) appStorage.setItem(keyOf(root), commitMessage);
}

/** Forgets a message that was committed, unless the user has begun the next one. */
export function forgetMessageDraft(root: string, written: string): void {
  if (readMessageDraft(root) === written) appStorage.removeItem(keyOf(root));
}
