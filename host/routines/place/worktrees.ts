import { existsSync } from "node:fs";
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { basename, join, resolve, sep } from "node:path";
import { hostText, type Routine } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { KnownProjects } from "../../storage/knownProjects";
import { OWN_FOLDER_MARK } from "../../storage/usersProjects";
import { LONG_LIMIT_MS, runGit } from "../../system/git/runGit";
import type { RoutineStore } from "../routineStore";

/**
 * A git worktree is a second checkout of a repository, in a folder of its own. A routine is a task that an agent does
 * at set times. Each of its runs can work in a new worktree, so that the user's own files stay as they are.
 */
export interface Worktree {
  routineId: string;
  projectId: string;
  /** the project's folder to which git has linked the worktree; `tidy` repairs the link after the folder was renamed */
  project?: string;
  path: string;
  branch: string;
  /** the project's folder inside the worktree; the project can be a subfolder of its repository */
  workFolder?: string;
  usedAt: number;
  /** the last time when the worktree was to be removed but stayed, usually because it contains somebody's work */
  triedAt?: number;
  /** the worktree is still being made */
  isBegun?: true;
}

const KEPT_MS = 7 * 24 * 60 * 60_000;
const KEPT_OF_A_ROUTINE = 10;
/** Time until the next try to remove a worktree with somebody's work, since each try takes Git a while. */
const TRY_AGAIN_MS = 24 * 60 * 60_000;
/** The user is told when this many worktrees contain somebody's work, and again whenever their number has doubled. */
const MANY_HELD = 10;
/** Matches a line of `git status` for Vantre's own files, which are deleted with the worktree. */
const OWN_FILES = /^!! (?:.*\/)?\.vantre\/(?:chats\/|\.gitignore$)/;
/** Matches the single line that `git status` prints if the project ignores the whole `.vantre` folder. */
const OWN_FOLDER = /^!! ((?:.*\/)?\.vantre\/)$/;

async function isOwn(entry: string, path: string): Promise<boolean> {
  const folder = OWN_FOLDER.exec(entry)?.[1];
  if (folder === undefined) return OWN_FILES.test(entry);
  const names = await readdir(join(path, folder));
  return names.every((name) => OWN_FILES.test(`${entry}${name}${name === "chats" ? "/" : ""}`));
}

/** Matches folders that tools can make again: installed packages and compiled Python code. */
const PACKAGES = /(^|\/)(node_modules|__pycache__|\.?venv)$/;

/** Returns "a" and "a/b" for the line "!! a/b/" of `git status`. */
function placesOf(entry: string): string[] {
  const names = entry.slice("!! ".length).replace(/\/$/, "").split("/");
  return names.map((_, index) => names.slice(0, index + 1).join("/"));
}

/** The most characters of paths in one command, since Windows allows 32,767 for the whole command. */
const LONGEST_LIST = 20_000;

function inPieces(paths: Iterable<string>): string[][] {
  const pieces: string[][] = [];
  let room = 0;
  for (const path of paths) {
    if (path.length > room) {
      pieces.push([]);
      room = LONGEST_LIST;
    }
    pieces.at(-1)?.push(path);
    room -= path.length + 1;
  }
  return pieces;
}

const LITERAL = { GIT_LITERAL_PATHSPECS: "1" };

/** Finds the folders of ignored files that tools can make again, such as caches and installed packages. */
async function findRemakeable(ignored: string[], path: string): Promise<Set<string>> {
  const places = [...new Set(ignored.flatMap(placesOf))];
  const isCache = async (place: string) => {
    const names: string[] = await readdir(join(path, place)).catch(() => []);
    // A folder with the file `CACHEDIR.TAG` is a cache. A Python environment can contain this file too, but the user
    // may have made the environment in a folder with their own files. So a folder with a `pyvenv.cfg` doesn't count as
    // a cache.
    if (!names.includes("CACHEDIR.TAG") || names.includes("pyvenv.cfg")) return false;
    const listing = ["ls-files", "--cached", "--others", "--exclude-standard", "--", place];
    return !(await runGit("unasked", path, listing, { env: LITERAL }));
  };
  const found = await Promise.all(
    places.map(async (place) => PACKAGES.test(place) || (await isCache(place))),
  );
  return new Set(places.filter((_, index) => found[index]));
}

/**
 * Writes the files of a new worktree. Git can pass each file through filter programs that the repository names. These
 * programs run only if the routine may run commands.
 */
async function checkOut(path: string, runsCommands: boolean): Promise<void> {
  const reset = ["reset", "-q", "--hard", "--no-recurse-submodules"];
  const limitMs = LONG_LIMIT_MS;
  if (runsCommands) await runGit("asked", path, ["-c", "core.hooksPath=/dev/null", ...reset], { limitMs });
  // Git LFS would download files through programs that the repository names.
  else await runGit("unasked", path, reset, { limitMs, env: { GIT_LFS_SKIP_SMUDGE: "1" } });
}

interface Services {
  store: Pick<RoutineStore, "worktrees" | "save">;
  known: Pick<KnownProjects, "at" | "get" | "look">;
  chats: Pick<Chats, "removeWithFolder">;
  tellUser(text: string): void;
}

export type Worktrees = ReturnType<typeof createWorktrees>;

/**
 * Makes the worktrees for runs, and removes them when they are old. But a worktree stays if it contains somebody's
 * work: changed or new files that tools can't make again.
 */
export function createWorktrees(folder: string, { store, known, chats, tellUser }: Services) {
  /** The folder of the worktree's project. Throws if its drive doesn't answer, since Git would wait for it. */
  async function projectOf({ projectId }: Worktree): Promise<string> {
    const project = known.get(projectId);
    if ((await known.look(project)) !== undefined) return project.folder;
    throw new Error(hostText("projectSilent", { folder: project.folder }));
  }

  /**
   * Called before a worktree is removed. Deletes the files that tools can make again, and returns whether the rest may
   * be somebody's work. This must be checked here, since `git worktree remove` would delete all ignored files without
   * asking.
   */
  async function clearOut({ path }: Worktree): Promise<"empty" | "holds work"> {
    const status = await runGit("unasked", path, [
      "status",
      "--porcelain",
      "--branch",
      "--ignored=matching",
      "-uall",
      "-z",
    ]);
    const [head, ...entries] = status.split("\0").filter(Boolean);
    const isIgnored = (entry: string) => entry.startsWith("!! ");
    const remakeable = await findRemakeable(entries.filter(isIgnored), path);
    for (const piece of inPieces(remakeable)) {
      const call = { env: LITERAL, limitMs: LONG_LIMIT_MS };
      await runGit("unasked", path, ["clean", "-q", "-ffdX", "--", ...piece], call);
    }
    const left = entries.filter(
      (entry) => !isIgnored(entry) || !placesOf(entry).some((place) => remakeable.has(place)),
    );
    const own = await Promise.all(left.map((entry) => isOwn(entry, path)));
    return head.includes("(no branch)") || own.includes(false) ? "holds work" : "empty";
  }

  /** worktrees that were still being made when the host last ended */
  const leftBegun = new Set([...store.worktrees].filter(({ isBegun }) => isBegun));

  async function discard(worktree: Worktree): Promise<void> {
    const { path, branch } = worktree;
    const project = await projectOf(worktree);
    // Git locks a new worktree until it's complete, and removing a locked worktree takes a second "-f".
    await runGit("unasked", project, ["worktree", "remove", "-f", "-f", "--", path]).catch(() => {});
    await rm(path, { recursive: true, force: true });
    await runGit("unasked", project, ["branch", "-D", branch]).catch(() => {});
    store.worktrees.delete(worktree);
  }

  async function remove(worktree: Worktree): Promise<void> {
    const project = await projectOf(worktree);
    // The user may have deleted the worktree's folder.
    if (!existsSync(worktree.path))
      await runGit("unasked", project, ["worktree", "remove", "--", worktree.path]).catch(() => {});
    else {
      if ((await clearOut(worktree)) === "holds work") return;
      // `settingsOf` keeps Git from running programs that the worktree's settings name.
      const removal = ["worktree", "remove", "--", worktree.path];
      await chats.removeWithFolder(known.at(worktree.workFolder ?? worktree.path), () =>
        runGit("unasked", project, removal, { settingsOf: worktree.path, limitMs: LONG_LIMIT_MS }),
      );
    }
    // Git refuses to delete a branch with unmerged commits. Such a branch stays.
    await runGit("unasked", project, ["branch", "-d", worktree.branch]).catch(() => {});
    store.worktrees.delete(worktree);
  }

  async function markAsOwn(): Promise<void> {
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, OWN_FOLDER_MARK), "");
  }

  const countHeld = () => [...store.worktrees].filter(({ triedAt }) => triedAt).length;

  return {
    /** Makes a worktree for a run. Its new branch starts from the branch `start`, or from the checked-out commit. */
    async add(
      { id: routineId, permission_mode }: Pick<Routine, "id" | "permission_mode">,
      runId: string,
      project: string,
      start: string | null,
    ) {
      const shortId = runId.slice(0, 8);
      // The folder is named after the project, since a window that opens the worktree shows the folder's name.
      const path = join(folder, `${basename(project)}-${shortId}`);
      const branch = `vantre/routine-${shortId}`;
      const below = (await runGit("unasked", project, ["rev-parse", "--show-prefix"])).replace(/\n$/, "");
      const commit = start ? `refs/heads/${start}` : "HEAD";
      const workFolder = resolve(path, below);
      // This is checked before the worktree is stored. Otherwise `discard` could delete a folder or branch that was
      // there before.
      const named = await runGit("unasked", project, ["for-each-ref", `refs/heads/${branch}`]);
      if (named || existsSync(path)) throw new Error(`${path} or the branch ${branch} is there already.`);
      const times = { usedAt: Date.now(), isBegun: true } as const;
      const projectId = known.at(project).id;
      const worktree: Worktree = { routineId, projectId, project, path, branch, workFolder, ...times };
      store.worktrees.add(worktree);
      try {
        await Promise.all([store.save(), markAsOwn()]);
        // This doesn't write the worktree's files yet. `checkOut` does that afterwards, since the repository's filter
        // programs can be switched off only in an existing worktree.
        const addition = ["worktree", "add", "--no-checkout", "-b", branch, "--", path, commit];
        await runGit("unasked", project, addition);
        await checkOut(path, permission_mode === "all");
      } catch (error) {
        await discard(worktree);
        throw error;
      }
      worktree.isBegun = undefined;
      // Git doesn't make the project's folder if the commit has no file in it.
      await Promise.all([store.save(), mkdir(workFolder, { recursive: true })]);
      return { folder: workFolder, branch };
    },

    /**
     * Removes old worktrees that hold nobody's work, and repairs Git's links after a project was moved. A worktree
     * stays if it contains one of the folders that `inUse` returns.
     */
    async tidy(inUse: () => string[], reportFailure: (error: unknown) => void): Promise<void> {
      if (store.worktrees.size === 0) return;
      const counts = new Map<string, number>();
      const now = Date.now();
      const heldBefore = countHeld();
      // Corrects the worktrees' paths, since the data folder or a project may have been moved.
      for (const worktree of store.worktrees) {
        const path = join(folder, basename(worktree.path));
        worktree.workFolder = worktree.workFolder?.replace(worktree.path, () => path);
        worktree.path = path;
        const project = await projectOf(worktree).catch(() => worktree.project);
        if (!project || worktree.project === project) continue;
        const repair = runGit("unasked", project, ["worktree", "repair", "--", path]);
        // If the repair fails, it's tried again the next time.
        await repair.then(() => Object.assign(worktree, { project })).catch(() => {});
      }
      const isInUse = ({ path }: Worktree) => inUse().some((used) => `${used}${sep}`.startsWith(path + sep));
      for (const worktree of [...store.worktrees].reverse()) {
        const place = (counts.get(worktree.routineId) ?? 0) + 1;
        counts.set(worktree.routineId, place);
        const isOld = place > KEPT_OF_A_ROUTINE || now - worktree.usedAt > KEPT_MS;
        if (leftBegun.delete(worktree)) await discard(worktree).catch(reportFailure);
        else if (isInUse(worktree)) worktree.usedAt = now;
        else if (isOld && now - (worktree.triedAt ?? 0) > TRY_AGAIN_MS) {
          worktree.triedAt = now;
          await remove(worktree).catch(reportFailure);
        }
      }
      const count = countHeld();
      const timesDoubled = (held: number) => Math.floor(Math.log2(held / MANY_HELD));
      if (count >= MANY_HELD && timesDoubled(count) > timesDoubled(heldBefore))
        tellUser(hostText("worktreesHeld", { number: count, folder }));
      await store.save();
    },
  };
}
