import { join } from "node:path";
import type { GitWorkingFile } from "../../../contract";
import { pathInGit } from "../../system/git/pathInGit";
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

/** Returns where a file is now that was at `path` before it or its folder was renamed. */
export type PresentPath = (path: string) => string;

/**
 * Reads the changes like `readChanges`. A new file also has an `origPath` if it's a tracked file that the user has
 * renamed in the file tree, or a chat's command. Git alone sees a deleted and a new file there.
 */
export async function readChangesWithRenames(root: string, presentPath: PresentPath): Promise<Change[]> {
  const changes = await readChanges(root);
  const formerPaths = new Map(
    changes
      .filter((change) => isTracked(change) && change.worktreeStatus === "D")
      .map(({ path }) => [pathInGit(root, presentPath(join(root, path))), path]),
  );
  return changes.map((change) => {
    const origPath = isUntracked(change) && formerPaths.get(change.path);
    return origPath ? { ...change, origPath } : change;
  });
}

export const readWorkingFiles = async (root: string, presentPath: PresentPath): Promise<GitWorkingFile[]> =>
  (await readChangesWithRenames(root, presentPath)).map(
    ({ isInHead: _inHead, isRepository: _isRepository, ...file }) => file,
  );

export const isStaged = ({ kind, indexStatus }: Change): boolean => kind === "tracked" && indexStatus !== ".";
export const isTracked = ({ kind }: Change): boolean => kind === "tracked";
export const isUntracked = ({ kind }: Change): boolean => kind === "untracked";
export const isRenamedInTree = (change: Change): boolean =>
  isUntracked(change) && change.origPath !== undefined;
export const isUnmerged = ({ kind }: Change): boolean => kind === "unmerged";
export const pathOf = ({ path }: Change): string => path;
