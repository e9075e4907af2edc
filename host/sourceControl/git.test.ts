import { once } from "node:events";
import { existsSync } from "node:fs";
import { mkdtemp, realpath, rm } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import type { GitResult, ModelPreset } from "../../contract";
import { needsProgram } from "../../tests/support/programs";
import { GIT_ENV, shellIn } from "../../tests/support/repository";
import { createRenames } from "../fileChanges/renames";
import type { CallModel } from "../models/modelCall";
import { runGit } from "../system/git/runGit";
import { suggestCommitMessage } from "./commitMessage";
import { commitOwnFiles } from "./commitOwnFiles";
import { findStartedProgram } from "./git/findStartedProgram";
import { createGitRequests } from "./gitChannels";
import { ShortDiff } from "./shortDiff";

needsProgram("git");
vi.setConfig({ testTimeout: 60_000 });

const renames = createRenames();
const gitRequests = createGitRequests(renames.presentPath);
let folder: string;
let root: string;
let sh: (script: string) => string;

beforeEach(async () => {
  for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
  folder = await realpath(await mkdtemp(join(tmpdir(), "git-")));
  root = join(folder, "repo");
  shellIn(folder)("git init -qb main repo");
  sh = shellIn(root);
});
afterEach(() => {
  vi.unstubAllEnvs();
  return rm(folder, { recursive: true });
});

type Requests = typeof gitRequests;
type Rest<C extends keyof Requests> =
  Parameters<Requests[C]> extends [unknown, string, ...infer Args] ? Args : never;
const askIn = <C extends keyof Requests>(at: string, channel: C, ...args: Rest<C>) =>
  (gitRequests[channel] as (...args: unknown[]) => ReturnType<Requests[C]>)({}, at, ...args);
const ask = <C extends keyof Requests>(channel: C, ...args: Rest<C>) => askIn(root, channel, ...args);
async function data<Data>(asked: Promise<GitResult<Data>>): Promise<Data> {
  const answer = await asked;
  if (!answer.ok) throw new Error(`${answer.code}: ${answer.message}`);
  return answer.data;
}
const status = () => sh("git status --porcelain -uall").split("\n").filter(Boolean);
const PAGE = { limit: 200, skip: 0 };
const LONG = "seq 50 >";
const CONFLICT =
  "echo 0 > a; echo 0 > b; save Base; git checkout -qb other; echo 1 > a; git rm -q b; save Theirs; git checkout -q main; echo 2 > a; echo 2 > b; save Ours; git merge other || true";

describe("reading", () => {
  it("tells why a folder can't be read", async () => {
    expect(await askIn(folder, "git:repo-info")).toMatchObject({ code: "NOT_A_REPO" });
    expect(await askIn(join(folder, "gone"), "git:head")).toMatchObject({ code: "INVALID_PATH" });
    sh("echo '[broken' > .git/config");
    expect(await ask("git:working-changes")).toMatchObject({
      code: "GIT_FAILED",
      message: expect.stringContaining("bad config"),
    });
    vi.stubEnv("PATH", folder);
    expect(await ask("git:repo-info")).toMatchObject({ code: "GIT_MISSING" });
  });

  it("lists changes from the repository's root, with moves and odd names, and shows each side's patch", async () => {
    sh(
      `mkdir sub; ${LONG} 'old name'; echo 1 > sub/b; save One; git mv 'old name' 'sub/né w'; echo more >> 'sub/né w'`,
    );
    sh("echo new > ./-x; git config diff.noprefix true; git config color.ui always");
    expect(await data(askIn(join(root, "sub"), "git:working-changes"))).toEqual([
      { kind: "tracked", path: "sub/né w", origPath: "old name", indexStatus: "R", worktreeStatus: "M" },
      { kind: "untracked", path: "-x", indexStatus: ".", worktreeStatus: "?" },
    ]);
    expect(await data(ask("git:file-patch", { path: "sub/né w", staged: true }))).toContain(
      "rename from old name",
    );
    expect(await data(ask("git:file-patch", { path: "sub/né w" }))).toMatch(/\n 50\n\+more\n$/);
    expect(await data(ask("git:file-patch", { path: "-x", untracked: true }))).toContain(
      "+++ b/-x\n@@ -0,0 +1 @@\n+new",
    );
    sh("echo secret > ../outside; ln -s .. up");
    expect(await data(ask("git:file-patch", { path: "up/outside", untracked: true }))).toBe("");
    sh("seq 900000 > big");
    expect(await ask("git:file-patch", { path: "big", untracked: true })).toMatchObject({
      code: "TOO_LARGE",
    });
  });

  it("pages a history and shows a merge against its first parent", async () => {
    for (const ref of ["main", undefined])
      expect(await data(ask("git:commits", { ...PAGE, ref }))).toEqual([]);
    expect(await data(ask("git:repo-info"))).toMatchObject({ branch: "main", head: null, branches: [] });
    sh(
      `${LONG} a; save One; git checkout -qb side; git mv a b; printf '\\0' > image; echo 1 > z; save 'Two\n\nWhy'`,
    );
    sh("git checkout -q main; git merge -q --no-ff side -m Merge; git tag v1");
    const [merge, two] = await data(ask("git:commits", { limit: 2, skip: 0 }));
    expect(merge).toMatchObject({
      refs: ["HEAD -> refs/heads/main", "tag: refs/tags/v1"],
      parents: [expect.any(String), two.sha],
    });
    expect(two).toMatchObject({ subject: "Two", body: "Why\n", author: "Ada" });
    expect(await data(ask("git:commits", { ref: "side", limit: 5, skip: 1 }))).toMatchObject([
      { subject: "One", parents: [] },
    ]);
    expect(await data(ask("git:commit-files", merge.sha))).toEqual([
      { status: "R", origPath: "a", path: "b", additions: 0, deletions: 0 },
      { status: "A", path: "image", additions: null, deletions: null },
      { status: "A", path: "z", additions: 1, deletions: 0 },
    ]);
    expect(await data(ask("git:file-patch", { sha: merge.sha, path: "b" }))).toContain("rename from a");
    expect(await ask("git:commits", { ...PAGE, ref: "main~1" })).toMatchObject({ code: "INVALID_REF" });
    sh("git checkout -q v1");
    expect(await data(ask("git:repo-info"))).toMatchObject({
      detached: true,
      head: merge.sha,
      upstream: null,
    });
    expect(await ask("git:commit-patch", { sha: "--output=x" })).toMatchObject({ code: "INVALID_REF" });
  });

  it("finds the repositories below a folder", async () => {
    sh(
      "echo 1 > a; git init -q inner; cd ..; for at in a/b/c a/b/d/e .hidden node_modules/x; do git init -qb dev $at; done; ln -s repo link",
    );
    expect(await data(askIn(folder, "git:discover-repos"))).toMatchObject([
      { relativePath: "a/b/c", branch: "dev", changeCount: 0 },
      { relativePath: "repo", root, changeCount: 2 },
    ]);
  });

  it.each([
    ["a commit", "", "git commit -q --allow-empty -m Two"],
    ["a branch moved from elsewhere", "git pack-refs --all", "git update-ref refs/heads/main other"],
    ["a fetch", "", "git update-ref refs/remotes/origin/main other"],
    ["another branch", "", "git checkout -q other"],
    ["a new branch in a folder of branches", "git branch a/b/c", "git branch a/d"],
    ["a tag", "", "git tag v1"],
    ["a staged file", "echo 2 > a", "git add a"],
    ["a new repository", "rm -rf .git", "git init -q"],
  ])(
    "starts no git for a HEAD check while nothing changes, and then sees %s",
    async (_what, first, change) => {
      sh("echo 1 > a; save One; git checkout -qb other; echo 1 > b; save Other; git checkout -q main");
      sh(`git remote add origin .; git fetch -q; git branch -qu origin/main; ${first}`);
      vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10_000 });
      onTestFinished(() => void vi.useRealTimers());
      const before = await ask("git:head");
      const trace = join(folder, "trace");
      vi.stubEnv("GIT_TRACE", trace);
      expect(await ask("git:head")).toEqual(before);
      expect(existsSync(trace)).toBe(false);
      sh(change);
      expect(await ask("git:head")).not.toEqual(before);
    },
  );

  it("starts no program that the repository names while it only looks", async () => {
    sh(
      "echo 1 > a; save One; git config filter.x.clean 'touch ../ran; cat'; echo '* filter=x' > .git/info/attributes; echo 2 > a; touch new",
    );
    const sha = sh("git rev-parse HEAD");
    await Promise.all([
      data(ask("git:file-patch", { path: "a" })),
      data(ask("git:file-patch", { path: "new", untracked: true })),
      data(ask("git:commit-patch", { sha })),
      data(ask("git:repo-info")),
      data(ask("git:head")),
      data(ask("git:working-changes")),
      data(ask("git:commits", PAGE)),
      data(askIn(folder, "git:discover-repos")),
    ]);
    expect(sh("ls ..")).toBe("repo");
  });
});

it("looks at no submodule, which could run its programs", async () => {
  sh("git init -q ../lib; cd ../lib; echo 1 > a; save One");
  sh("git -c protocol.file.allow=always submodule --quiet add ../lib lib; save One");
  sh("git -C lib config core.fsmonitor 'touch ../../ran'; echo 2 > lib/a");
  expect(await data(ask("git:working-changes"))).toEqual([]);
  expect(existsSync(join(folder, "ran"))).toBe(false);
});

describe("changing files", () => {
  it.each([
    [[], "BAD_ARGS"],
    [[""], "INVALID_PATH"],
    [["."], "INVALID_PATH"],
    [["../a"], "INVALID_PATH"],
    [["/etc/hosts"], "INVALID_PATH"],
  ])("refuses the paths %j", async (paths, code) => {
    sh("echo 1 > a");
    for (const answer of [ask("git:stage", paths), ask("git:stash", paths), ask("git:discard", [], paths)])
      expect(await answer).toMatchObject({ code });
    expect(status()).toEqual(["?? a"]);
  });

  it("stages, unstages and stashes exactly the named files, also before the first commit", async () => {
    sh(`touch 'x[y].ts' xy.ts ./-A; ${LONG} old`);
    await data(ask("git:stage", ["x[y].ts", "-A"]));
    await data(ask("git:unstage", ["-A"]));
    expect(status()).toEqual(["A  x[y].ts", "?? -A", "?? old", "?? xy.ts"]);
    sh("save One; git mv old moved");
    await data(ask("git:unstage", ["moved"]));
    sh("echo 1 | tee 'x[y].ts' xy.ts 'n[e]w' new");
    expect(await data(ask("git:stash", ["x[y].ts", "n[e]w", "old"]))).toEqual({
      summary: expect.stringContaining("Stashed 3 files."),
    });
    expect(status()).toEqual([" M xy.ts", "?? moved", "?? new"]);
    expect(await ask("git:stash", ["x[y].ts"])).toMatchObject({ code: "NOTHING_TO_STASH" });
  });

  it("stages what is tracked in an ignored folder, and nothing that is ignored", async () => {
    sh(
      "mkdir dist; echo 1 | tee dist/a dist/gone link; save One; echo dist link | tr ' ' '\\n' > .gitignore",
    );
    sh("echo 2 > dist/a; rm dist/gone link; mkdir link; touch dist/new link/new");
    await data(ask("git:stage", [".gitignore", "dist/a", "dist/gone", "link"]));
    expect(status()).toEqual(["A  .gitignore", "M  dist/a", "D  dist/gone", "D  link"]);
  });

  it("stashes around a repository inside, and nothing when a folder stands in a file's place", async () => {
    sh("echo 1 > a; save One; echo 2 > a; git init -q in; touch in/f");
    expect(await data(ask("git:stash", ["a", "in/"]))).toEqual({
      summary: expect.stringMatching(/^Stashed 1 file\..*\nNot stashed: in\/$/),
    });
    sh("git stash drop; rm a; mkdir a; touch a/work a/ignored; echo ignored > .git/info/exclude");
    expect(await ask("git:stash", ["a", "a/work"])).toMatchObject({ code: "GIT_FAILED" });
    expect(sh("ls a; git stash list")).toBe("ignored\nwork");
  });

  it("stashes a moved file with its former place, unless something else is there", async () => {
    sh(`${LONG} old; save One; git mv old moved; echo more >> moved; echo new > old`);
    expect(await ask("git:stash", ["moved"])).toMatchObject({ code: "GIT_FAILED" });
    sh("rm old");
    await data(ask("git:stash", ["moved"]));
    expect(sh("ls; git status --short")).toBe("old");
    expect(sh("git stash pop -q; ls; tail -n 1 moved")).toBe("moved\nmore");
  });

  it.each<[string, string, string[], string[], string, string, (string | string[])?]>([
    [
      "a staged and an unstaged change",
      "echo 2 > a; git add a; echo 3 > a",
      ["a"],
      [],
      "cat a; git status -s",
      "1",
    ],
    [
      "only the named new file, which goes to the trash",
      "touch 'x[y]' xy",
      [],
      ["x[y]"],
      "ls . ../Trash/files",
      ".:\na\nxy\n\n../Trash/files:\nx[y]",
    ],
    [
      "a file that the last commit lacks to its staged text",
      "echo 1 > n; git add n; echo 2 > n",
      ["n"],
      [],
      "cat n",
      "1",
    ],
    [
      "nothing of a file that was only announced",
      "echo 1 > n; git add -N n",
      ["n"],
      [],
      "cat n",
      "1",
      ["n isn't in the last commit, and stays as a new file."],
    ],
    [
      "a move that was only announced",
      "mv a b; git add -N b",
      ["b"],
      [],
      "ls; git status -s",
      "a\nb\n?? b",
      ["b isn't in the last commit, and stays as a new file."],
    ],
    [
      "a conflict over a file that our side has deleted",
      "git checkout -qb other; echo 2 > a; save Theirs; git checkout -q main; git rm -q a; save Ours; git merge other || true",
      ["a"],
      [],
      "git status -s",
      "?? a",
      ["a isn't in the last commit, and stays as a new file."],
    ],
    [
      "no file that was staged since it was listed as new",
      "echo 1 > n; git add n",
      [],
      ["n"],
      "cat n",
      "1",
      "NOTHING_TO_DO",
    ],
    ["a link, not what it leads to", "ln -s a l", [], ["l"], "ls", "a"],
    [
      "no repository inside",
      "git init -q in; touch in/f; echo 2 > a",
      ["a"],
      ["in/"],
      "cat a; ls in",
      "1\nf",
      ["in/ is a repository of its own and was left alone."],
    ],
    [
      "no folder that took a file's place",
      "rm a; mkdir a; touch a/work",
      ["a"],
      [],
      "ls a",
      "work",
      "GIT_FAILED",
    ],
    [
      "no folder in the place of a staged deletion",
      "git rm -q a; mkdir a; touch a/work",
      ["a"],
      [],
      "ls a",
      "work",
      "GIT_FAILED",
    ],
    ["both kinds of conflict", CONFLICT, ["a", "b"], [], "cat a b; git status -s", "2\n2"],
  ])("discards %s", async (_what, setUp, tracked, untracked, look, seen, code) => {
    vi.stubEnv("XDG_DATA_HOME", folder);
    sh(`echo 1 > a; save One; ${setUp}`);
    expect(await ask("git:discard", tracked, untracked)).toMatchObject(
      typeof code === "string" ? { code } : { data: { remarks: code ?? [] } },
    );
    expect(sh(look)).toBe(seen);
  });
});

describe("commits and remotes", () => {
  const own =
    (...names: string[]) =>
    async () => ({ written: names.map((name) => join(root, name)) });
  const hook = (script: string) =>
    sh(`printf '#!/bin/sh\\n${script}' > .git/hooks/pre-commit; chmod +x .git/hooks/pre-commit`);

  it("commits, or says why not", async () => {
    sh("echo 1 > a");
    expect(await ask("git:commit", "One", { stageAll: true })).toMatchObject({ code: "NOTHING_TO_DO" });
    sh("save One; echo 2 > a; touch new");
    expect(await ask("git:commit", "x".repeat(5001), {})).toMatchObject({ code: "MESSAGE_TOO_LONG" });
    hook('printf "\\\\033[31mlint failed\\\\033[0m"; exit 1');
    expect(await ask("git:commit", "Two", { stageAll: true })).toMatchObject({
      code: "GIT_FAILED",
      message: "lint failed",
    });
    hook("sleep 20 &");
    expect((await data(ask("git:commit", "#2 -- two", { stageAll: true }))).summary).toMatch(
      /^Committed \w+: #2 -- two$/,
    );
    expect(status()).toEqual(["?? new"]);
    hook("");
    sh(CONFLICT);
    expect(await ask("git:commit", "Three", { stageAll: true })).toMatchObject({
      code: "CONFLICTS",
      message: "a, b",
    });
    expect(await data(ask("git:head"))).toMatchObject({ inProgressOperation: "merge" });
  });

  it("commits both paths of files that were renamed in the file tree, but no other new files", async () => {
    sh("mkdir old; echo 1 > old/a; echo 2 > b; save One; mv old new; mv b c; echo 3 > new/d; echo 4 > e");
    renames.add(join(root, "old"), join(root, "new"));
    renames.add(join(root, "b"), join(root, "c"));
    expect(await data(ask("git:working-changes"))).toContainEqual(
      expect.objectContaining({ kind: "untracked", path: "new/a", origPath: "old/a" }),
    );
    hook("exit 1");
    const before = status();
    expect(await ask("git:commit", "Two", { stageAll: true })).toMatchObject({ ok: false });
    expect(status()).toEqual(before);
    hook("");
    await data(ask("git:commit", "Two", { stageAll: true }));
    expect(sh("git ls-tree -r --name-only HEAD")).toBe("c\nnew/a");
    expect(status()).toEqual(["?? e", "?? new/d"]);
  });

  it("ends a command that takes too long, and git leaves no lock behind", async () => {
    sh("echo 1 > a; save One; echo 2 > a");
    hook("sleep 60");
    await expect(runGit("asked", root, ["commit", "-am", "Two"], { limitMs: 500 })).rejects.toMatchObject({
      code: "TIMEOUT",
    });
    await data(ask("git:stage", ["a"]));
  });

  it("counts the commits of a first push", async () => {
    sh(
      "git init -q --bare -b main ../remote; git clone -q ../remote ../clone; cd ../clone; echo 1 > a; save One",
    );
    const clone = join(folder, "clone");
    expect(await data(askIn(clone, "git:repo-info"))).toMatchObject({ upstream: "origin/main", ahead: 1 });
    await data(askIn(clone, "git:push"));
    expect(await data(askIn(clone, "git:repo-info"))).toMatchObject({ ahead: 0 });
  });

  it("stages while a remote stays silent, until the pull is stopped", async () => {
    const silent = createServer().listen(0);
    onTestFinished(() => void silent.close());
    const called = once(silent, "connection");
    sh(`touch a; git remote add origin git://localhost:${(silent.address() as AddressInfo).port}/x`);
    const pull = ask("git:pull");
    const [socket] = await called;
    await data(ask("git:stage", ["a"]));
    await data(ask("git:stop"));
    expect(await pull).toMatchObject({ code: "STOPPED" });
    socket.destroy();
  });

  it("merges nothing into a branch that is checked out while it fetches", async () => {
    sh("echo 1 > a; save One; git branch old; git init -q --bare -b main ../remote");
    sh("git remote add only ../remote; git push -qu only main old; git clone -q ../remote ../other");
    sh("cd ../other; echo 1 > b; save Theirs; git push -q");
    sh(`printf '#!/bin/sh\ngit -C "%s" checkout -q old\nexec git-upload-pack "$@"' "$PWD" > ../serve`);
    sh('chmod +x ../serve; git config remote.only.uploadpack "env -u GIT_DIR $PWD/../serve"');
    expect(await ask("git:pull")).toMatchObject({ code: "GIT_FAILED" });
    expect(sh("git branch --show-current; git log --format=%s")).toBe("old\nOne");
  });

  it("takes a merge back that is stopped while its hook runs", async () => {
    sh("echo 1 > a; save One; git init -q --bare -b main ../remote; git remote add only ../remote");
    sh("git push -qu only main; git clone -q ../remote ../other; echo 1 > b; save Ours; echo 2 > a");
    sh("cd ../other; echo 1 > c; save Theirs; git push -q");
    sh("printf 'touch began; sleep 60' > .git/hooks/pre-merge-commit; chmod +x .git/hooks/pre-merge-commit");
    const pull = ask("git:pull");
    await expect.poll(() => sh("ls"), { timeout: 10_000 }).toContain("began");
    await data(ask("git:stop"));
    expect(await pull).toMatchObject({ code: "STOPPED" });
    expect(status()).toEqual([" M a", "?? began"]);
  });

  it("pushes a new branch, is refused when behind, and merges what it pulls", async () => {
    sh("echo 1 > a; save One; git init -q --bare -b main ../remote");
    expect(await ask("git:push")).toMatchObject({ code: "GIT_FAILED" });
    sh("git remote add only ../remote");
    await data(ask("git:push"));
    sh(
      "git clone -q ../remote ../other; echo 1 > b; save Ours; cd ../other; echo 1 > c; save Theirs; git push -q",
    );
    expect(await ask("git:push")).toMatchObject({ code: "REMOTE_AHEAD" });
    await data(ask("git:fetch"));
    expect(await data(ask("git:repo-info"))).toMatchObject({
      upstream: "only/main",
      ahead: 1,
      behind: 1,
      branches: ["main"],
    });
    await data(ask("git:pull"));
    expect(sh("ls")).toBe("a\nb\nc");
    sh(
      `printf '#!/bin/sh\\necho "no: $2" >&2; exit 1' > .git/hooks/pre-push; chmod +x .git/hooks/pre-push; sed -i.old 's|$2|https://ada:token@host/x|' .git/hooks/pre-push`,
    );
    expect(await ask("git:push")).toMatchObject({ message: expect.stringContaining("no: https://host/x") });
  });

  it.each<["commit" | "push", string, string?]>([
    ["commit", "touch .git/hooks/pre-commit; git config core.sshCommand x"],
    ["commit", "mkdir h; install /dev/null h/post-commit; git config core.hooksPath h", "post-commit"],
    ["commit", "git config filter.x.clean cat", "filter.x.clean"],
    ["commit", "git config gpg.ssh.defaultKeyCommand x", "gpg.ssh"],
    ["push", "git remote add a git@host:x; git remote add b https://host/x; git remote add c ../x"],
    ["push", "git config credential.https://host.helper '!x'", "credential"],
    ["push", "git remote add origin shipped.git", "origin"],
    ["push", "git remote add a https://host/x; git config branch.main.pushRemote shipped.git", "shipped"],
    ["push", "git remote add a https://host/x; git config remote.pushDefault .", "remote ."],
    ["push", "git remote add origin /proc/self/cwd/shipped.git", "origin"],
    ["push", 'git remote add origin "file://localhost$PWD/shipped.git"', "origin"],
    ["push", "git remote add origin 'shipped\n.git'", "origin"],
  ])("knows what a %s would start after: %s", async (command, setUp, named) => {
    sh(setUp);
    expect(await findStartedProgram(root, command)).toEqual(named && expect.stringContaining(named));
  });

  it("commits nothing for a file that was put back, and runs no program of a submodule", async () => {
    sh(
      `git init -q sub; (cd sub; echo 1 > a; save One); echo 1 > own; save One 2>/dev/null
      echo 2 > own; git add own; echo 1 > own; git -C sub config core.fsmonitor 'touch ../ran'`,
    );
    expect(await commitOwnFiles(root, own("own"), async () => "Two")).toBeUndefined();
    expect(sh("ls; git log --format=%s")).toBe("own\nsub\nOne");
  });

  it("leaves nothing in git's index of a new file that is deleted again before the commit", async () => {
    sh("echo 1 > a; save One; touch temporary");
    const whenWritten = ".git/hooks/post-index-change";
    sh(`printf '#!/bin/sh\nrm -f temporary' > ${whenWritten}; chmod +x ${whenWritten}`);
    expect(await commitOwnFiles(root, own("temporary"), async () => "Two")).toBeUndefined();
    expect(status()).toEqual([]);
  });

  it("commits a turn's own files and leaves the user's as they are, also when a hook refuses", async () => {
    sh("echo 1 | tee own theirs same; save One; echo 2 | tee own theirs 'n[e]w' new; git add theirs");
    const written = own("own", "n[e]w", "same", "../outside");
    const before = status();
    hook("echo no; exit 1");
    expect(await commitOwnFiles(root, written, async () => "Mine")).toMatchObject({ error: "no" });
    expect(status()).toEqual(before);
    hook("");
    const made = await commitOwnFiles(root, written, () => Promise.reject(new Error("no model")));
    expect(made).toEqual({ files: ["n[e]w", "own"], message: "Update n[e]w, own" });
    expect(status()).toEqual(["M  theirs", "?? new"]);
    expect(await commitOwnFiles(root, written, async () => "Again")).toBeUndefined();
  });

  it.each(["old", "new"])(
    "commits a staged rename as a whole if a turn has written the %s path",
    async (path) => {
      sh("seq 9 > old; save One; git mv old new; echo 10 >> new");
      await commitOwnFiles(root, own(path), async () => "Two");
      expect(sh("git status --short; git ls-files")).toBe("new");
    },
  );

  it.each(["mv", "git mv"])("commits a folder as a whole that a turn has renamed with %s", async (mv) => {
    sh(
      `mkdir -p old/sub; seq 9 > old/a; seq 20 29 > old/sub/b; echo 1 > old/tiny; echo 1 > theirs; save One
      ${mv} old new; echo other words > new/tiny; echo 1 > new/draft; git init -q new/inner; rm theirs`,
    );
    await commitOwnFiles(root, own("new/tiny"), async () => "Two");
    expect(sh("git ls-tree -r --name-only HEAD")).toBe("new/a\nnew/sub/b\nnew/tiny\ntheirs");
    expect(status()).toEqual([" D theirs", "?? new/draft", "?? new/inner/"]);
  });
});

describe("a suggested message", () => {
  const preset = {} as ModelPreset;
  let asked = "";
  const answering = (text: string): CallModel =>
    async function* ({ messages }) {
      asked = String(messages[1].content);
      yield { type: "text", text };
    };

  const suggest = (answer: string, model: ModelPreset | null = preset) =>
    suggestCommitMessage(root, model, answering(answer), renames.presentPath);

  it("describes what a commit would take", async () => {
    sh("echo 1 | tee a b package-lock.json; save Earlier");
    await expect(suggest("x")).rejects.toMatchObject({ code: "NO_CHANGES" });
    sh("touch new");
    await expect(suggest("x")).rejects.toMatchObject({ code: "ONLY_NEW_FILES" });
    sh("mv b c");
    renames.add(join(root, "b"), join(root, "c"));
    await suggest("x");
    expect(asked).toContain("b => c");
    expect(asked).toMatch(/New files.*:\nnew$/);
    sh("mv c b; echo staged > a; echo noise > package-lock.json; git add -A; echo unstaged > b");
    await expect(suggest("x", null)).rejects.toMatchObject({ code: "NO_MODEL" });
    await expect(suggest(" ")).rejects.toMatchObject({ code: "SUGGEST_FAILED" });
    expect(await suggest('```text\n"Change a"\n```')).toBe("Change a");
    expect(asked).toMatch(/Earlier.*package-lock.json.*\+staged/s);
    expect(asked).not.toMatch(/unstaged|noise/);
  });

  it("lets no long file crowd the others out", () => {
    const file = (name: string, size: number) => `diff --git a/${name} b/${name}\n${"+".repeat(size)}\n`;
    const inWindows = Buffer.from("+K\xe4se\n", "latin1");
    const texts = [file("long", 9000), file("kürzer", 50), inWindows, file("yarn.lock", 50)];
    const patch = Buffer.concat(texts.map((text) => Buffer.from(text)));
    const diff = new ShortDiff(1000);
    // Git's output arrives in pieces that can end anywhere.
    for (let at = 0; at < patch.length; at += 7) diff.add(patch.subarray(at, at + 7));
    const short = diff.finish();
    // Each "ü" has two bytes.
    expect(short).toHaveLength(1000 - 2);
    expect(short).toMatch(/^diff --git a\/long .*\n\++\.\.\.\ndiff/);
    expect(short.endsWith(`${file("kürzer", 50)}+Käse\ndiff --git a/yarn.lock b/yarn.lock\n`)).toBe(true);
  });
});
