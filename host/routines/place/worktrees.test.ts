/*
 * Runs `createWorktrees` against real Git repositories in temporary folders, with small
 * replacements for the projects, chats and messages around it. `add` makes a worktree and enters
 * it in the `worktrees` set of the store. Most tests then age that entry, by setting `usedAt` to 0
 * or by moving the clock, and call `tidy`. What counts afterwards is the state of the disk and of
 * the branches, along with the lists `removed` and `told` that the replacements fill.
 */
import { execFileSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join, sep } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { needsProgram } from "../../../tests/support/programs";
import { makeFolder } from "../../chats/makeFolder";
import { createWorktrees, type Worktree } from "./worktrees";

needsProgram("git");
/**
 * The name and address are given with each command, so that commits work on a machine where Git
 * has no user set up.
 */
const git = (cwd: string, ...args: string[]) =>
  execFileSync("git", ["-c", "user.name=T", "-c", "user.email=t@example.com", ...args], {
    cwd,
    encoding: "utf8",
  });

let removed: string[] = [];
let told: string[] = [];
beforeEach(() => {
  removed = [];
  told = [];
});
/** the present folders of moved projects, by their old ones */
const moved = new Map<string, string>();
const services = {
  known: {
    // A project's id is simply its first folder. After a move, `get` still takes the old path as
    // the id and finds the new folder in `moved`.
    at: (folder: string) => ({ id: folder, folder }),
    get: (id: string) => ({ id, folder: moved.get(id) ?? id }),
    look: async () => true,
  },
  chats: {
    // The folder goes first, so `removed` lists only those whose removal didn't throw.
    removeWithFolder: async ({ folder }: { folder: string }, removeFolder: () => Promise<unknown>) => {
      await removeFolder();
      removed.push(folder);
    },
  },
  tellUser: (text: string) => void told.push(text),
};

const READER = { id: "routine", permission_mode: "readonly" } as const;

/** Makes a Python environment. Its .gitignore file covers everything in the folder. */
function makeEnvironment(folder: string) {
  mkdirSync(join(folder, "lib"), { recursive: true });
  writeFileSync(join(folder, "pyvenv.cfg"), "");
  writeFileSync(join(folder, ".gitignore"), "*");
}

/**
 * The test runs with and without `.vantre` among the ignored names, because Git reports the chats
 * and memory in it only when it isn't ignored. The outcome must be the same.
 */
const IGNORED = "*.log\nnode_modules\ncache\npyvenv.cfg\n";
test.each([IGNORED, `${IGNORED}.vantre\n`])(
  "old worktrees go, but nothing that a run made, and none that is open: %j is ignored",
  async (ignored) => {
    const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
    onTestFinished(() => rmSync(root, { recursive: true, maxRetries: 10 }));
    // The project is a subfolder of its repository, so the folder of a run lies one level below
    // the top of its worktree.
    const firstPlace = join(root, "repository", "app");
    let project = firstPlace;
    mkdirSync(project, { recursive: true });
    git(join(project, ".."), "init", "-q");
    writeFileSync(join(project, ".gitignore"), ignored);
    git(project, "add", ".");
    git(project, "commit", "-qm", "First");

    const store = { worktrees: new Set<Worktree>(), save: async () => {} };
    // This link leads back to `root`. The worktree `open` is made through it, so its recorded path
    // differs from the real path that `tidy` later gets as being in use.
    const home = join(root, "home");
    symlinkSync(root, home, "junction");
    const byLink = createWorktrees(join(home, "worktrees"), { ...services, store });
    const worktrees = createWorktrees(join(root, "worktrees"), { ...services, store });
    const folders: Record<string, string> = {};
    for (const name of ["idle", "open", "changed", "ignored", "results", "memory", "commit", "recent"]) {
      folders[name] = (await (name === "open" ? byLink : worktrees).add(READER, name, project, null)).folder;
      // Each worktree gets a chat, packages, a tagged cache and a Python environment. `idle` has
      // nothing else and must go, so none of these may count as work.
      await makeFolder(join(folders[name], ".vantre", "chats", "chat"));
      writeFileSync(join(folders[name], ".vantre", "chats", "chat", "history.jsonl"), "");
      for (const remakeable of [join("node_modules", "a", "node_modules"), "cache"])
        mkdirSync(join(folders[name], remakeable), { recursive: true });
      writeFileSync(join(folders[name], "node_modules", "a", "a.log"), "");
      writeFileSync(join(folders[name], "cache", "CACHEDIR.TAG"), "");
      makeEnvironment(join(folders[name], "tools", ".venv"));
    }
    // The first `app-idle` joins the project's folder name and the run's id; the second `app` is
    // the project's place in the repository.
    expect(folders.idle).toBe(join(root, "worktrees", "app-idle", "app"));
    writeFileSync(join(folders.changed, "new.txt"), "");
    // The `pyvenv.cfg` at the top makes the worktree itself resemble a Python environment. The
    // ignored report beside it must be kept all the same.
    for (const name of ["report.log", "pyvenv.cfg"]) writeFileSync(join(folders.ignored, name), "");
    // Both results lie inside an environment whose .gitignore hides them from Git. The first part
    // of each path, `env` or `analysis`, is the environment's folder.
    const results = [join("env", "results.csv"), join("analysis", "lib", "count.py")];
    for (const result of results) {
      makeEnvironment(join(folders.results, result.split(sep)[0]));
      writeFileSync(join(folders.results, result), "");
    }
    mkdirSync(join(folders.memory, ".vantre", "memory"));
    writeFileSync(join(folders.memory, ".vantre", "memory", "fact.md"), "");
    // An empty commit leaves no trace in the folder. The work is on the branch alone, so the
    // folder may go but the branch must stay.
    git(folders.commit, "commit", "-qm", "Work", "--allow-empty");
    // A set keeps the order of insertion, so the entry left out is `recent`, the last one made.
    // `open` is aged too and stays only because it's in use.
    for (const worktree of [...store.worktrees].slice(0, -1)) worktree.usedAt = 0;
    // The project is moved meanwhile.
    renameSync(join(root, "repository"), join(root, "moved"));
    project = join(root, "moved", "app");
    // The entries in the store still name the old path as the project's id, and this leads them to
    // the new place.
    moved.set(firstPlace, project);

    await worktrees.tidy(
      () => [realpathSync(folders.open)],
      (error) => expect(error).toBeUndefined(),
    );
    expect(Object.keys(folders).filter((name) => existsSync(folders[name]))).toEqual([
      "open",
      "changed",
      "ignored",
      "results",
      "memory",
      "recent",
    ]);
    const withPackages = Object.keys(folders).filter((name) =>
      existsSync(join(folders[name], "node_modules")),
    );
    // Worktrees that stay because of their work lose what can be made again. Those that are open
    // or recent aren't touched.
    expect(withPackages).toEqual(["open", "recent"]);
    expect(existsSync(join(folders.ignored, "report.log"))).toBe(true);
    expect(results.filter((result) => existsSync(join(folders.results, result)))).toEqual(results);
    // What the program keeps for the chats of removed worktrees is removed too.
    expect(removed.sort()).toEqual([folders.commit, folders.idle].sort());
    // The branch with a commit of its own outlives its folder, while the one without goes along
    // with it.
    expect(git(project, "branch")).toContain("vantre/routine-commit");
    expect(git(project, "branch")).not.toContain("vantre/routine-idle");
  },
);

test("a worktree that holds work is looked at once a day, not after each run", async () => {
  const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
  onTestFinished(() => {
    vi.useRealTimers();
    rmSync(root, { recursive: true });
  });
  const project = join(root, "project");
  git(root, "init", "-q", "project");
  git(project, "commit", "-qm", "First", "--allow-empty");
  const store = { worktrees: new Set<Worktree>(), save: async () => {} };
  const worktrees = createWorktrees(join(root, "worktrees"), { ...services, store });
  const { folder } = await worktrees.add(READER, "run", project, null);
  const isKept = async (afterDays: number) => {
    // Without fake timers this changes only the date, so Git and the file system go on as usual.
    // The steps add up: the three calls happen after 8, 8.5 and 9.1 days.
    vi.setSystemTime(Date.now() + afterDays * 24 * 60 * 60_000);
    await worktrees.tidy(
      () => [],
      (error) => expect(error).toBeUndefined(),
    );
    return existsSync(folder);
  };
  writeFileSync(join(folder, "report"), "");
  expect(await isKept(8)).toBe(true);
  rmSync(join(folder, "report"));
  // The report is gone, but the last look was only half a day ago, so the worktree isn't examined
  // again yet.
  expect(await isKept(0.5)).toBe(true);
  // Now 0.5 + 0.6 = 1.1 days have passed since that look. The worktree is examined, found empty
  // and removed.
  expect(await isKept(0.6)).toBe(false);
});

test("a worktree stays a checkout of its project when the data folder is moved", async () => {
  const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
  onTestFinished(() => rmSync(root, { recursive: true, maxRetries: 10 }));
  const project = join(root, "project");
  git(root, "init", "-q", "project");
  git(project, "commit", "-qm", "First", "--allow-empty");
  const store = { worktrees: new Set<Worktree>(), save: async () => {} };
  const { folder } = await createWorktrees(join(root, "old"), { ...services, store }).add(
    READER,
    "run",
    project,
    null,
  );
  // The report keeps the aged worktree from being removed, so that there is something left to
  // repair.
  writeFileSync(join(folder, "report"), "");
  for (const worktree of store.worktrees) worktree.usedAt = 0;
  // The entries in the store and Git's own links still hold the old path after this.
  renameSync(join(root, "old"), join(root, "new"));
  await createWorktrees(join(root, "new"), { ...services, store }).tidy(
    () => [],
    (error) => expect(error).toBeUndefined(),
  );
  // Git can answer here only if the link between worktree and repository works again.
  expect(git(join(root, "new", basename(folder)), "status", "--short")).toContain("report");
});

test("the user hears where worktrees lie that stay, when they become many", async () => {
  const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
  onTestFinished(() => rmSync(root, { recursive: true, maxRetries: 10 }));
  const project = join(root, "project");
  git(root, "init", "-q", "project");
  writeFileSync(join(project, ".gitignore"), "dist\n__pycache__\n");
  git(project, "add", ".");
  git(project, "commit", "-qm", "First");
  const store = { worktrees: new Set<Worktree>(), save: async () => {} };
  const worktrees = createWorktrees(join(root, "worktrees"), { ...services, store });
  const folders = Array.from({ length: 11 }, (_, run) => join(root, "worktrees", `run${run}`));
  for (const path of folders) {
    const branch = basename(path);
    git(project, "worktree", "add", "-q", "-b", branch, path);
    store.worktrees.add({ routineId: "routine", projectId: project, path, branch, usedAt: 0 });
    // `dist` is ignored but isn't taken for something that can be made again, so it keeps its
    // worktree.
    mkdirSync(join(path, "dist"));
    writeFileSync(join(path, "dist", "a.js"), "");
  }
  const [deleted, built] = folders;
  // One of the 11 folders vanishes without Git being told, which leaves the 10 that the message
  // must name.
  rmSync(deleted, { recursive: true });
  // Windows wouldn't take them all in one command line.
  const caches = Array.from({ length: 150 }, (_, module) =>
    join(built, `${module}`.padEnd(200, "x"), "__pycache__"),
  );
  // The padded folder names alone come to 150 × 200 = 30,000 characters.
  for (const cache of caches) {
    mkdirSync(cache, { recursive: true });
    writeFileSync(join(cache, "a.pyc"), "");
  }
  // The second round finds the same worktrees again, yet `told` must hold a single message.
  for (let run = 0; run < 2; run++)
    await worktrees.tidy(
      () => [],
      (error) => expect(error).toBeUndefined(),
    );
  expect(told).toEqual([expect.stringMatching(/10 worktrees .*worktrees\.$/)]);
  expect(folders.filter((folder) => existsSync(folder))).toEqual(folders.slice(1));
  expect(git(project, "branch")).not.toMatch(/run0\b/);
  expect(caches.filter((cache) => existsSync(cache))).toEqual([]);
});

test("a run that finds its branch or folder taken leaves them alone", async () => {
  const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
  onTestFinished(() => rmSync(root, { recursive: true, maxRetries: 10 }));
  const project = join(root, "project");
  git(root, "init", "-q", "project");
  git(project, "commit", "-qm", "First", "--allow-empty");
  // The run `one` meets a taken branch and the run `two` a taken folder, as `project-two` is the
  // name its worktree would get.
  git(project, "branch", "vantre/routine-one");
  mkdirSync(join(root, "project-two", "work"), { recursive: true });
  const worktrees = createWorktrees(root, {
    ...services,
    store: { worktrees: new Set(), save: async () => {} },
  });
  for (const run of ["one", "two"])
    await expect(worktrees.add(READER, run, project, null)).rejects.toThrow("there already");
  // A failed `add` may clean up only what it made itself, so both must still be there.
  expect(git(project, "branch")).toContain("vantre/routine-one");
  expect(existsSync(join(root, "project-two", "work"))).toBe(true);
});

test("what a host had only begun when it was killed goes at the next start", async () => {
  const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
  onTestFinished(() => rmSync(root, { recursive: true, maxRetries: 10 }));
  const project = join(root, "project");
  git(root, "init", "-q", "project");
  git(project, "commit", "-qm", "First", "--allow-empty");
  // `usedAt` is the present time, so these entries can't go because of their age, only because of
  // `isBegun`.
  const begun = (name: string): Worktree => ({
    ...{ routineId: "routine", projectId: project, path: join(root, name), branch: name },
    ...{ usedAt: Date.now(), isBegun: true },
  });
  const store = { worktrees: new Set([begun("locked"), begun("unmade")]), save: async () => {} };
  // This is a worktree that Git has registered and locked but not filled. `unmade` has only its
  // entry in the store, with neither folder nor branch.
  git(project, "worktree", "add", "-q", "--lock", "--no-checkout", "-b", "locked", join(root, "locked"));
  const worktrees = createWorktrees(root, { ...services, store });
  // This one is made by the running host before the tidying, and must not be mistaken for a
  // leftover.
  const { folder } = await worktrees.add(READER, "run", project, null);
  await worktrees.tidy(
    () => [],
    (error) => expect(error).toBeUndefined(),
  );
  expect([...store.worktrees]).toMatchObject([{ path: folder }]);
  expect([existsSync(join(root, "locked")), existsSync(folder)]).toEqual([false, true]);
  expect(git(project, "branch")).not.toContain("locked");
});

test.each([
  ["its settings", "cat programs >> .git/config"],
  ["settings for the run's branch alone", "git config 'includeIf.onbranch:vantre/**.path' $PWD/programs"],
])("a read-only routine's worktree comes and goes without the programs of %s", async (_what, setUp) => {
  const root = mkdtempSync(join(tmpdir(), "vantre-worktrees-"));
  onTestFinished(() => rmSync(root, { recursive: true, maxRetries: 10 }));
  // The programs and the hook below create the file `ran`, so its absence at the end shows that
  // none of them was started.
  const [project, ran] = [join(root, "project"), join(root, "ran")];
  git(root, "init", "-q", "project");
  writeFileSync(join(project, "a"), "One");
  writeFileSync(join(project, ".gitattributes"), "a filter=x\n");
  git(project, "add", ".");
  git(project, "commit", "-qm", "First");
  const program = `"touch ${ran}; cat"`;
  // The filter passes the content on unchanged, so only `ran` can tell whether it was used. It's
  // set up after the commit, which therefore doesn't start it.
  writeFileSync(
    join(project, "programs"),
    `[filter "x"]\nclean = ${program}\nsmudge = ${program}\n[core]\nfsmonitor = "touch ${ran}; false"\n`,
  );
  execFileSync("sh", ["-c", setUp], { cwd: project });
  // Git calls this hook when a branch is made or deleted, and skips it on Unix unless the file is
  // executable.
  writeFileSync(join(project, ".git/hooks/reference-transaction"), `#!/bin/sh\ntouch ${ran}`, {
    mode: 0o755,
  });

  const store = { worktrees: new Set<Worktree>(), save: async () => {} };
  const worktrees = createWorktrees(join(root, "worktrees"), { ...services, store });
  const { folder } = await worktrees.add(READER, "run", project, null);
  expect(readFileSync(join(folder, "a"), "utf8")).toBe("One");
  // The changed time no longer matches Git's index, so Git has to read the file again to compare
  // it, which is when a clean filter would run.
  utimesSync(join(folder, "a"), 1, 1);
  for (const worktree of store.worktrees) worktree.usedAt = 0;
  await worktrees.tidy(
    () => [],
    (error) => expect(error).toBeUndefined(),
  );
  // Neither may exist: the worktree was removed, and no program ran on the way.
  expect([folder, ran].filter(existsSync)).toEqual([]);
});
