import { mkdir, mkdtemp, realpath, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { PermissionMode, type PlannedTask } from "../../contract";
import { needsProgram } from "../../tests/support/programs";
import { GIT_ENV, shellIn } from "../../tests/support/repository";
import { threadsInPlace } from "../../tests/support/threadsInPlace";
import type { Caller } from "../channels";
import { createFileChanges, type FileChanges } from "../fileChanges/fileChanges";
import { listChanges } from "../fileChanges/listChanges";
import { createRenames } from "../fileChanges/renames";
import { revertAll } from "../fileChanges/revertFile";
import type { ReviewedChat } from "../fileChanges/reviewedChat";
import { writeReviewed } from "../fileChanges/writeReviewed";
import { allSaved } from "../storage/createSaver";
import { UnfinishedWork } from "../taskGraph/unfinishedWork";
import type { RunningTurn, TurnListener } from "../turns/turns";
import { Windows } from "../windows/windows";
import { type AutoCommitServices, commitAfterTurns } from "./autoCommit";
import { commitOwnFiles } from "./commitOwnFiles";

needsProgram("git");

test("a turn's commits are pushed when it ends, with both paths of a renamed file, but the user's own start no push, and none lands on another branch", async () => {
  for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
  const folder = await realpath(await mkdtemp(join(tmpdir(), "auto-push-")));
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
  shellIn(folder)(
    "git init -q --bare remote; git init -qb main repo; cd repo; git remote add origin ../remote",
  );
  const root = join(folder, "repo");
  const sh = shellIn(root);
  sh("echo 1 > a; save First");

  let turn: RunningTurn | null = null;
  let listener: TurnListener | undefined;
  let follower: Parameters<FileChanges["followWrites"]>[0] | undefined;
  const pushed: string[] = [];
  const failures: string[] = [];
  let whileDescribed = () => {};
  const renames = createRenames();
  commitAfterTurns({
    dataDir: folder,
    settings: { preferences: () => ({ autoCommitEnabled: true, autoPushEnabled: true }) },
    chats: { record: async () => ({ permissionMode: PermissionMode.EverythingYes }) },
    turns: {
      running: () => turn,
      onTurn: (given: TurnListener) => {
        listener = given;
      },
    },
    fileChanges: {
      ...renames,
      followWrites: (given: typeof follower) => {
        follower = given;
      },
    },
    windows: {
      has: () => true,
      send: (_page: unknown, channel: string, { success, error }: { success: boolean; error: string }) => {
        if (!success) failures.push(error);
        if (channel === "auto-push:completed" && success)
          pushed.push(sh("git log -1 --format=%s origin/main"));
      },
    },
    hostModels: { helper: () => whileDescribed() },
  } as unknown as AutoCommitServices);

  async function runTurn(token: string, work: () => unknown) {
    turn = { chatId: "chat", token, project: { id: "p", folder: root }, page: {} } as RunningTurn;
    listener?.admitted(turn);
    await work();
    listener?.ended(turn);
    turn = null;
  }
  const edit = async (file: string) => {
    await follower?.mayWrite?.("chat", "edit");
    await writeFile(join(root, file), file);
    follower?.written?.({ chatId: "chat", filePath: join(root, file) });
  };

  await runTurn("1", () => sh("echo 2 > a; save 'By the user'"));
  await runTurn("2", async () => {
    await edit("b");
    sh("save 'By the user, with what the agent wrote'");
  });
  await runTurn("3", async () => {
    await follower?.mayWrite?.("chat", "command");
    sh("echo 3 > a; save 'By a command'");
  });
  await vi.waitFor(() => expect(pushed).toEqual(["By a command"]), 10_000);
  await runTurn("4", () => edit("c"));
  await vi.waitFor(() => expect(pushed).toEqual(["By a command", "Update c"]), 10_000);

  const renameInTree = async (from: string, to: string) => {
    await rename(join(root, from), join(root, to));
    renames.add(join(root, from), join(root, to));
  };
  await runTurn("5", async () => {
    await edit("a");
    await renameInTree("a", "d");
  });
  await vi.waitFor(() => expect(pushed.at(-1)).toBe("Update a, d"), 10_000);
  await renameInTree("b", "e");
  await renameInTree("c", "f");
  await writeFile(join(root, "c"), "another file of the user");
  await runTurn("6", async () => {
    await edit("e");
    await edit("f");
  });
  await vi.waitFor(() => expect(pushed.at(-1)).toBe("Update b, e, f"), 10_000);
  expect(sh("git status --short")).toBe(" M c");
  await writeFile(join(root, "f"), "the user's own change");
  await runTurn("7", async () => {
    await edit("c");
    await edit("g");
  });
  await vi.waitFor(() => expect(pushed.at(-1)).toBe("Update g"), 10_000);
  expect(sh("git status --short")).toBe(" M f");

  sh("git clone -qb main ../remote ../other; cd ../other; echo 1 > theirs; save Theirs; git push -q");
  await runTurn("8", () => edit("g2"));
  await vi.waitFor(
    () => expect(failures).toEqual([expect.stringContaining("The remote has commits")]),
    10_000,
  );

  whileDescribed = () => void sh("git switch -qc other");
  await runTurn("9", () => edit("h"));
  await vi.waitFor(() => expect(failures.at(-1)).toMatch("left the branch main"), 10_000);
  expect(sh("git log -1 --format=%s; git status --short")).toBe("Update g2\n M f\n?? h");

  sh("git switch -q main; git rev-parse HEAD~1 > .git/MERGE_HEAD");
  await runTurn("10", () => edit("i"));
  await vi.waitFor(() => expect(failures.at(-1)).toMatch("merge is in progress"), 10_000);
  sh("git merge --quit; git switch -q --detach");
  await runTurn("11", () => edit("i"));
  await vi.waitFor(() => expect(failures.at(-1)).toMatch("No branch"), 10_000);
  expect(sh("git log -1 --format=%s; git status --short")).toBe("Update g2\n M f\n?? h\n?? i");
});

const PAGE = "The opening hours of the club\n";

/** Commits automatically in a new repository that holds `page`. `whileDescribed` runs while a model writes the message. */
async function openRepository(whileDescribed = async () => {}) {
  for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
  const folder = await realpath(await mkdtemp(join(tmpdir(), "auto-commit-")));
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
  const sh = shellIn(folder);
  await writeFile(join(folder, "page"), `${PAGE}old\n`);
  sh("git init -qb main; echo .vantre > .gitignore; save First");
  const fileChanges = createFileChanges({
    dataDir: join(folder, ".vantre"),
    windows: new Windows(),
    threads: threadsInPlace,
    reportDamage: () => {},
  });
  let listener: TurnListener | undefined;
  const left: string[][] = [];
  /** The pages that were told of a commit. */
  const told: string[] = [];
  let pages = ["page"];
  const whenShown = new Set<(chatId: string) => void>();
  const services = {
    dataDir: join(folder, ".vantre"),
    settings: { preferences: () => ({ autoCommitEnabled: true }) },
    chats: { record: async () => undefined, folder: () => undefined },
    turns: {
      running: () => null,
      onTurn: (given: TurnListener) => {
        listener = given;
      },
      pagesThatShow: () => pages.map((pageId) => ({ pageId })),
      onShown: (given: (chatId: string) => void) => {
        whenShown.add(given);
        return () => whenShown.delete(given);
      },
    },
    fileChanges,
    windows: {
      has: (pageId: string) => pages.includes(pageId),
      send: ({ pageId }: Caller, _channel: string, made: { left: string[] }) => {
        left.push(made.left);
        told.push(pageId);
      },
    },
    hostModels: { helper: () => ({ apiEndpoint: "http://localhost" }) },
    async *callModel() {
      await whileDescribed();
      yield { type: "text", text: "By the agent" };
    },
  } as unknown as AutoCommitServices;
  let autoCommits = commitAfterTurns(services);
  const startedAt = Date.now();
  const turnOf = (chatId: string) =>
    ({ chatId, project: { id: "p", folder }, page: { pageId: "page" }, startedAt }) as RunningTurn;
  return {
    sh,
    folder,
    fileChanges,
    autoCommits,
    turnOf,
    left,
    told,
    show: (chatId: string, ...pageIds: string[]) => {
      pages = pageIds;
      if (pageIds.length) for (const listener of whenShown) listener(chatId);
    },
    restart: async () => {
      await allSaved();
      autoCommits = commitAfterTurns(services);
    },
    beginTurn: (chatId: string) => listener?.admitted(turnOf(chatId)),
    write: (chatId: string, name: string, content: string) => {
      const filePath = join(folder, name);
      return fileChanges.writeForChat({ chatId, filePath, content }, () => writeFile(filePath, content));
    },
    endTurn: async (chatId: string) => {
      listener?.ended(turnOf(chatId));
      // The commits of a chat are made one after another.
      await autoCommits.commit(turnOf(chatId), async () => []);
    },
  };
}

const renameInTree = async (files: FileChanges, from: string, to: string) => {
  await rename(from, to);
  await files.followRename(from, to);
};
/** The user answers a conflict in the editor with their own text. */
const overwrite = (files: FileChanges, path: string) =>
  files.writeForUser(path, () => writeFile(path, `${PAGE}by both\n`), `${PAGE}old\n`);

test.each([
  { user: "renames it in the file tree", text: "all new\n", now: "letter", work: renameInTree },
  { user: "renames it with git mv", now: "letter", command: "git mv page letter" },
  { user: "renames it with mv", now: "letter", command: "mv page letter" },
  { user: "moves it to another folder", now: "old/page", command: "mkdir old; mv page old" },
  { user: "replaces the agent's line", now: "page", work: overwrite },
])(
  "a file that a task has changed is committed whole, without its tests and only when it's done, also if the user $user",
  async ({ text = `${PAGE}new\n`, now, command = "", work }) => {
    const { sh, folder, fileChanges, autoCommits, turnOf, write, endTurn } = await openRepository();
    const task = { firstChildId: "agent", status: "in_progress" } as PlannedTask;
    const unfinished = new UnfinishedWork(fileChanges);
    autoCommits.leaveOut(() => unfinished.filesOf([task]));

    await mkdir(join(folder, "tests/dag-runs"), { recursive: true });
    await write("agent", "tests/dag-runs/run-tests.sh", "grep new page");
    await write("agent", "page", text);
    sh(command);
    await work?.(fileChanges, join(folder, "page"), join(folder, now));
    await write("another chat", now, `${text}more\n`);
    for (const chatId of ["agent", "another chat"]) await endTurn(chatId);
    expect(sh("git log --format=%s")).toBe("First");
    const files = await unfinished.finish(task);
    await autoCommits.commit(turnOf("agent"), async () => files);
    expect(sh("git status --short; git ls-files")).toBe(`?? tests/\n.gitignore\n${now}`);
  },
);

test.each([
  { what: "all changes of the chat", review: "agent", revert: revertAll },
  { what: "the last reply", review: "agent.reply", revert: revertAll },
  {
    what: "the only change in the file",
    review: "agent",
    revert: (chat: ReviewedChat) =>
      writeReviewed(chat, { filePath: chat.snapshots.rows[0].filePath, decisions: { 0: false } }),
  },
])(
  "when the user has reverted $what, nothing that they write there then is committed automatically",
  async ({ review, revert }) => {
    const revertAndWrite = async () => {
      await fileChanges.review(review, listChanges);
      await fileChanges.decide<unknown>(review, revert);
      await writeFile(join(folder, "page"), `${PAGE}old\nby the user\n`);
    };
    let whileDescribed = revertAndWrite;
    const { sh, folder, fileChanges, write, endTurn } = await openRepository(() => whileDescribed());
    await writeFile(join(folder, "page"), `By the user\n${PAGE}old\n`);
    await write("agent", "page", `By the user\n${PAGE}new\n`);
    await endTurn("agent");
    expect(sh("git log --format=%s; git status --short")).toBe("First\n M page");

    whileDescribed = async () => {};
    await write("agent", "page", `${PAGE}new\n`);
    await revertAndWrite();
    await write("agent", "other", "new\n");
    await endTurn("agent");
    expect(sh("git log --format=%s; git status --short")).toBe("By the agent\nFirst\n M page");
  },
);

test("nothing stays staged after a commit whose hook has tidied the files", async () => {
  const root = await realpath(await mkdtemp(join(tmpdir(), "hook-")));
  onTestFinished(() => rm(root, { recursive: true, maxRetries: 10 }));
  const sh = shellIn(root);
  sh(
    "git init -q; printf '#!/bin/sh\\nsed -i s/two/2/ a; git add a' > .git/hooks/pre-commit; echo one > a; save One",
  );
  sh("chmod +x .git/hooks/pre-commit; echo two > a");
  for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
  onTestFinished(() => void vi.unstubAllEnvs());
  const made = await commitOwnFiles(
    root,
    async () => ({ written: [join(root, "a")] }),
    async () => "Two",
  );
  expect(made).toEqual({ files: ["a"], message: "Two" });
  expect(sh("git show HEAD:a; git status --short")).toBe("2");
});

test.each([
  { by: "a commit", begin: "" },
  { by: "a merge", begin: "git commit-tree -m Merged HEAD^{tree} > .git/MERGE_HEAD" },
])(
  "what couldn't be committed goes into the chat's next commit, unless the user has committed it with $by",
  async ({ begin }) => {
    const { sh, write, beginTurn, endTurn, restart } = await openRepository();
    sh("echo exit 1 > .git/hooks/pre-commit; chmod +x .git/hooks/pre-commit");
    await write("agent", "page", "new\n");
    await write("agent", "other", "new\n");
    await endTurn("agent");
    expect(sh("git log --format=%s; git status --short")).toBe("First\n M page\n?? other");

    sh(`rm .git/hooks/pre-commit; ${begin}\ngit add other`);
    sh(`GIT_COMMITTER_DATE="$(($(date +%s) + 2)) +0000" git commit -qm "By the user"; echo more >> other`);
    await restart();
    beginTurn("agent");
    await write("agent", "third", "new\n");
    await endTurn("agent");
    expect(sh("git log --first-parent --format=%s; git show --format= --name-only; git status --short")).toBe(
      "By the agent\nBy the user\nFirst\npage\nthird\n M other",
    );
  },
);

test("a commit leaves out what a command has only written anew, and names it", async () => {
  const { sh, folder, fileChanges, write, endTurn, left } = await openRepository();
  sh("echo 1 | tee built earlier; save Second; echo 2 | tee built earlier new; touch -d yesterday earlier");
  await fileChanges.noteCommandWrites("agent", [
    { filePath: join(folder, "built"), before: Buffer.from("2\n") },
  ]);
  await write("agent", "page", "new\n");
  await endTurn("agent");
  expect(left).toEqual([["built"]]);
});

test("when a page was reloaded, the next one that shows the chat is told of its commits", async () => {
  const { write, endTurn, show, told } = await openRepository();
  await write("chat", "a", "A");
  show("chat");
  await endTurn("chat");
  show("other chat", "new page");
  expect(told).toEqual([]);
  show("chat", "new page");
  expect(told).toEqual(["new page"]);
  await write("chat", "b", "B");
  await endTurn("chat");
  expect(told).toEqual(["new page", "new page"]);
});
