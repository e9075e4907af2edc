import type {
  CommitOptions,
  GitDiscardAnswer,
  GitResult,
  GitWorkingFile,
  GitWriteAnswer,
  ModelPreset,
} from "../../../contract";
import { i18n } from "../../i18n";
import { beginLoad, formatSourceControlError, runGitCall } from "./gitCalls";
import { refresh } from "./loads";
import { forgetMessageDraft, setCommitMessage } from "./messageDrafts";
import { getWorkingRoot, useSourceControlStore, type WriteKind } from "./store";
import { pathsOf } from "./workingFiles";

const { getState: get, setState: set } = useSourceControlStore;

/**
 * Runs a git command unless another one is running. A push or pull can run beside one other command. Returns undefined
 * if the command wasn't started or the project has changed meanwhile.
 */
async function whileBusy<Data>(kind: WriteKind, call: (root: string) => Promise<GitResult<Data>>) {
  const root = getWorkingRoot();
  const slot = kind === "push" || kind === "pull" ? "remoteBusy" : "busy";
  if (!root || get()[slot]) return;
  const isCurrent = beginLoad(slot);
  set({ [slot]: kind, writeNotice: null });
  const answer = await runGitCall(call(root));
  if (!isCurrent()) return;
  set({ [slot]: null });
  // A success doesn't remove the notice, which may report the failure of a command that ran at the same time.
  if (!answer.ok) {
    set({ writeNotice: { tone: "error", text: formatSourceControlError(answer), code: answer.code } });
  }
  return answer;
}

/** Reloads after failures too, because they may have changed files: a pull with conflicts, or a hook that formats. */
async function runWriteAction<Answer extends GitWriteAnswer | GitDiscardAnswer>(
  kind: WriteKind,
  call: (root: string) => Promise<GitResult<Answer>>,
  succeeded?: (answer: Answer) => void,
): Promise<void> {
  const answer = await whileBusy(kind, call);
  if (!answer) return;
  if (answer.ok && "summary" in answer.data && answer.data.summary)
    set({ writeNotice: { tone: "ok", text: answer.data.summary } });
  if (answer.ok) succeeded?.(answer.data);
  await refresh();
}

export const stageFiles = (files: GitWorkingFile[]) =>
  runWriteAction("stage", (root) => window.hostAPI.gitStage(root, pathsOf(files)));
export const unstageFiles = (files: GitWorkingFile[]) =>
  runWriteAction("stage", (root) => window.hostAPI.gitUnstage(root, pathsOf(files)));
export const stashFiles = (files: GitWorkingFile[]) =>
  runWriteAction("stash", (root) => window.hostAPI.gitStash(root, pathsOf(files)));
export const push = () => runWriteAction("push", window.hostAPI.gitPush);
export const pull = () => runWriteAction("pull", window.hostAPI.gitPull);

/** Stops the running git command, which then fails with a notice. */
export function stopWriting(): void {
  const root = getWorkingRoot();
  if (root) void runGitCall(window.hostAPI.gitStop(root));
}

export function discardFiles(files: GitWorkingFile[]): Promise<void> {
  const tracked = pathsOf(files.filter(({ kind }) => kind !== "untracked"));
  const untracked = pathsOf(files.filter(({ kind }) => kind === "untracked"));
  return runWriteAction(
    "discard",
    (root) => window.hostAPI.gitDiscard(root, tracked, untracked),
    ({ discarded, remarks }) => {
      const text = i18n.t("common:sourceControl.discarded", { count: discarded });
      set({
        writeNotice: { tone: remarks.length > 0 ? "error" : "ok", text: [text, ...remarks].join("\n") },
      });
    },
  );
}

export async function commit(options?: CommitOptions): Promise<void> {
  const written = get().commitMessage;
  if (!written.trim())
    return set({ writeNotice: { tone: "error", text: i18n.t("common:sourceControl.emptyMessage") } });
  await runWriteAction(
    "commit",
    async (root) => {
      const answer = await window.hostAPI.gitCommit(root, written.trim(), options);
      if (answer.ok) forgetMessageDraft(root, written);
      return answer;
    },
    // If a slow hook ran, the user may have started the next message, which is kept.
    () => get().commitMessage === written && set({ commitMessage: "" }),
  );
}

/** Suggests a commit message. If the user types in the meantime, the suggestion is dropped. */
export async function suggestCommitMessage(preset: ModelPreset | null): Promise<void> {
  const written = get().commitMessage;
  const answer = await whileBusy("suggest", (root) => window.hostAPI.gitSuggestCommitMessage(root, preset));
  if (answer?.ok && get().commitMessage === written) setCommitMessage(answer.data);
}
