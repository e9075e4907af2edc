import { type ModelPreset, stripThinkTags } from "../../contract";
import type { CallModel } from "../models/modelCall";
import { GitFailure } from "../system/git/GitFailure";
import { runGit } from "../system/git/runGit";
import { LONGEST_COMMIT_MESSAGE } from "./git/commit";
import {
  isRenamedInTree,
  isStaged,
  isTracked,
  isUntracked,
  type PresentPath,
  pathOf,
  readChangesWithRenames,
} from "./git/readChanges";
import { PLAIN_DIFF } from "./git/readPatches";
import { ShortDiff } from "./shortDiff";

const DIFF_BYTES = 24_000;
const STAT_LINES = 100;
const SUGGESTION_MS = 120_000;

const TASK = `You write git commit messages. Answer with the message and nothing else: no quotes, no code fence, no remark.
The first line says in at most 72 characters what the change does, in the manner of the earlier subjects. Add a short body after an empty line only when the first line can't say it all.`;

const cleanMessage = (answer: string): string =>
  stripThinkTags(answer)
    .trim()
    .replace(/^```[^\n]*\n(.*?)\s*```$/s, "$1")
    .replace(/^(["'`])((?:(?!\1).)*)\1$/s, "$2")
    .trim()
    .slice(0, LONGEST_COMMIT_MESSAGE);

interface Writer {
  callModel: CallModel;
  preset: ModelPreset;
  limitMs: number;
  /** what the model should know besides git's output */
  remark?: string;
}

/** Lets a model write a commit message for the changes that `git diff` shows with the arguments `compared`. */
export async function writeCommitMessage(root: string, compared: string[], writer: Writer): Promise<string> {
  const patch = new ShortDiff(DIFF_BYTES);
  const [stat, subjects] = await Promise.all([
    runGit("unasked", root, ["diff", ...PLAIN_DIFF, "--stat=120", `--stat-count=${STAT_LINES}`, ...compared]),
    runGit("unasked", root, ["log", "-10", "--no-show-signature", "--format=%s"]).catch(() => ""),
    runGit("unasked", root, ["diff", ...PLAIN_DIFF, ...compared], { take: (output) => patch.add(output) }),
  ]);
  const content = `Earlier subjects:\n${subjects}\nChanged files:\n${stat}\nThe change:\n${patch.finish()}${writer.remark ?? ""}`;
  const signal = AbortSignal.timeout(writer.limitMs);
  let answer = "";
  try {
    const messages = [
      { role: "system" as const, content: TASK },
      { role: "user" as const, content },
    ];
    for await (const part of writer.callModel({ preset: writer.preset, messages, tools: [], signal }))
      if (part.type === "text") answer += part.text;
  } catch (error) {
    throw new GitFailure("SUGGEST_FAILED", (error as Error).message);
  }
  const message = cleanMessage(answer);
  // A call that runs out of time ends without an error, perhaps in the middle of a word.
  if (!message || signal.aborted) throw new GitFailure("SUGGEST_FAILED");
  return message;
}

/** Suggests a commit message for the staged changes, or for all changes in tracked files if nothing is staged. */
export async function suggestCommitMessage(
  root: string,
  preset: ModelPreset | null,
  callModel: CallModel,
  presentPath: PresentPath,
): Promise<string> {
  const changes = await readChangesWithRenames(root, presentPath);
  if (!changes.some(isTracked))
    throw new GitFailure(changes.some(isUntracked) ? "ONLY_NEW_FILES" : "NO_CHANGES");
  if (!preset) throw new GitFailure("NO_MODEL");
  const writer = { callModel, preset, limitMs: SUGGESTION_MS };
  if (changes.some(isStaged)) return writeCommitMessage(root, ["--cached"], writer);
  const list = (heading: string, lines: string[]) =>
    lines.length ? `\n${heading}\n${lines.slice(0, STAT_LINES).join("\n")}` : "";
  const renamed = changes.filter(isRenamedInTree).map(({ origPath, path }) => `${origPath} => ${path}`);
  // The user may stage them once the message is written.
  const added = changes.filter((change) => isUntracked(change) && !isRenamedInTree(change)).map(pathOf);
  const remark =
    list("Shown as deleted, but renamed:", renamed) +
    list("New files, which may belong to the change:", added);
  return writeCommitMessage(root, [], { ...writer, remark });
}
