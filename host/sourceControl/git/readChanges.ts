import type { GitWorkingFile } from "../../../contract";
import { runGit } from "../../system/git/runGit";

export interface Change extends GitWorkingFile {
  /** the last commit has a file at this path */
  isInHead: boolean;
  /** a submodule, or another repository that lies in this one's folder */
  isRepository: boolean;
}

const NO_FILE = "000000";
/** How many fields stand before the path in a record of `git status`, by the record's type. */
const FIELDS: Record<string, number> = { "1": 8, "2": 9, u: 10 };

export async function readChanges(root: string): Promise<Change[]> {
  const args = ["status", "--porcelain=v2", "-z", "--untracked-files=all", "--renames"];
  const status = await runGit("unasked", root, args);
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
  return changes;
}

export const readWorkingFiles = async (root: string): Promise<GitWorkingFile[]> =>
  (await readChanges(root)).map(({ isInHead: _inHead, isRepository: _isRepository, ...file }) => file);

export const isStaged = ({ kind, indexStatus }: Change): boolean => kind === "tracked" && indexStatus !== ".";
export const isTracked = ({ kind }: Change): boolean => kind === "tracked";
export const isUntracked = ({ kind }: Change): boolean => kind === "untracked";
export const isUnmerged = ({ kind }: Change): boolean => kind === "unmerged";
export const pathOf = ({ path }: Change): string => path;
