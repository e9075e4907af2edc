import type {
  CommitOptions,
  GitResult,
  GitWorkingFile,
  GitWriteAnswer,
  ModelPreset,
} from "../../../contract";
import { i18n } from "../../i18n";
import { beginLoad, formatSourceControlError, runGitCall } from "./gitCalls";
import { refresh } from "./loads";
import { getWorkingRoot, useSourceControlStore, type WriteKind } from "./store";
import { pathsOf } from "./workingFiles";

const { getState: get, setState: set } = useSourceControlStore;

/** One at a time. Answers nothing when it wasn't begun, or ended after a change of project. */
async function whileBusy<Data>(kind: WriteKind, call: (root: string) => Promise<GitResult<Data>>) {
  const root = getWorkingRoot();
  if (!root || get().busy) return;
  const isCurrent = beginLoad("write");
  set({ busy: kind, writeNotice: null });
  const answer = await runGitCall(call(root));
  if (!isCurrent()) return;
  set({
    busy: null,
    writeNotice: answer.ok ? null : { tone: "error", text: formatSourceControlError(answer) },
  });
  return answer;
}

/** A write that failed may have changed the repository too: a pull with conflicts, or a hook that formats. */
async function runWriteAction(
  kind: WriteKind,
  call: (root: string) => Promise<GitResult<GitWriteAnswer>>,
  succeeded?: () => void,
): Promise<void> {
  const answer = await whileBusy(kind, call);
  if (!answer) return;
  if (answer.ok && answer.data.summary) set({ writeNotice: { tone: "ok", text: answer.data.summary } });
  if (answer.ok) succeeded?.();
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

export function discardFiles(files: GitWorkingFile[]): Promise<void> {
  const tracked = pathsOf(files.filter(({ kind }) => kind !== "untracked"));
  const untracked = pathsOf(files.filter(({ kind }) => kind === "untracked"));
  const text = i18n.t("common:sourceControl.discarded", { count: files.length });
  return runWriteAction(
    "discard",
    (root) => window.hostAPI.gitDiscard(root, tracked, untracked),
    () => set({ writeNotice: { tone: "ok", text } }),
  );
}

export async function commit(options?: CommitOptions): Promise<void> {
  const written = get().commitMessage;
  if (!written.trim())
    return set({ writeNotice: { tone: "error", text: i18n.t("common:sourceControl.emptyMessage") } });
  await runWriteAction(
    "commit",
    (root) => window.hostAPI.gitCommit(root, written.trim(), options),
    // While a slow hook runs, the next message may have been begun.
    () => get().commitMessage === written && set({ commitMessage: "" }),
  );
}

export async function suggestCommitMessage(preset: ModelPreset | null): Promise<void> {
  const answer = await whileBusy("suggest", (root) => window.hostAPI.gitSuggestCommitMessage(root, preset));
  if (answer?.ok) set({ commitMessage: answer.data });
}
