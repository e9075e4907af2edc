import type { GitWorkingFile } from "../../../contract";
import { runGit } from "../../system/git/runGit";
import { findChangedSubmodules } from "./findChangedSubmodules";

export interface Change extends GitWorkingFile {
  /** the last commit has a file at this path */
  isInHead: boolean;
  /** a submodule, or another repository that lies in this one's folder */
  isRepository: boolean;
}

const NO_FILE = "000000";
/** How many fields stand before the path in a record of `git status`, by the record's type. */
const FIELDS: Record<string, number> = { "1": 8, "2": 9, u: 10 };

/** Lists the files that differ from the last commit, without ignored files. */
export async function readChanges(root: string): Promise<Change[]> {
  const args = ["status", "--porcelain=v2", "-z", "--untracked-files=all", "--renames"];
  const [status, submodules] = await Promise.all([
    runGit("unasked", root, args),
    findChangedSubmodules(root).catch(() => []),
  ]);
  const records = status.split("\0");
  const changes: Change[] = [];
  for (let at = 0; at < records.length; at++) {
    const record = records[at];
    const type = record[0];
    if (type === "?") {
      const path = record.slice(2);
      const isRepository = path.endsWith("/");
      changes.push({
        kind: "untracked",
        path,
        indexStatus: ".",
        worktreeStatus: "?",
        isInHead: false,
        isRepository,
      });
    } else if (FIELDS[type]) {
      const fields = record.split(" ");
      const [, [indexStatus, worktreeStatus], submodule, headMode, ourMode] = fields;
      changes.push({
        kind: type === "u" ? "unmerged" : "tracked",
        path: fields.slice(FIELDS[type]).join(" "),
        ...(type === "2" && { origPath: records[++at] }),
        indexStatus,
        worktreeStatus,
        isInHead: type !== "2" && (type === "u" ? ourMode : headMode) !== NO_FILE,
        isRepository: submodule[0] === "S",
      });
    }
  }
  return withSubmodules(changes, submodules);
}

function withSubmodules(changes: Change[], submodules: string[]): Change[] {
  const listed = new Map(changes.map((change) => [change.path, change]));
  const unlisted: Change[] = [];
  for (const path of submodules) {
    const change = listed.get(path);
    if (change?.worktreeStatus === ".") change.worktreeStatus = "m";
    if (!change)
      unlisted.push({
        kind: "tracked",
        path,
        indexStatus: ".",
        worktreeStatus: "m",
        isInHead: true,
        isRepository: true,
      });
  }
  return [...changes, ...unlisted];
}

export const readWorkingFiles = async (root: string): Promise<GitWorkingFile[]> =>
  (await readChanges(root)).map(({ isInHead: _inHead, isRepository: _isRepository, ...file }) => file);

export const isStaged = ({ kind, indexStatus }: Change): boolean => kind === "tracked" && indexStatus !== ".";
/** Changes inside a submodule can only be committed in the submodule itself. */
export const isCommittable = ({ kind, indexStatus, worktreeStatus }: Change): boolean =>
  kind === "tracked" && (indexStatus !== "." || worktreeStatus !== "m");
export const isUnmerged = ({ kind }: Change): boolean => kind === "unmerged";
export const pathOf = ({ path }: Change): string => path;
