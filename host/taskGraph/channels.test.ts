/*
 * Calls the task graph's channels as a window would, and checks what skipped, finished and
 * cancelled tasks leave in the project folder and in the text for the chat's model. `open` builds
 * the channels with small fakes, while `openPlan` adds real change tracking and two registered
 * agents in a temporary folder. There, agents write through `writeForChat` or a tracked command,
 * which ties a change to their chat, and the user writes straight to the disk. The order of the
 * writes matters, since later ones build on what earlier ones left.
 */
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { PermissionMode, type SavedDagState } from "../../contract";
import { runForChat } from "../../tests/support/chatCommands";
import { needsProgram } from "../../tests/support/programs";
import { shellIn } from "../../tests/support/repository";
import { threadsInPlace } from "../../tests/support/threadsInPlace";
import { type CommandChanges, openCommandChanges } from "../agent/changes/commandChanges";
import { createShells } from "../agent/commands/shells";
import type { Tool, ToolContext } from "../agent/tools/tool";
import { createToolTable } from "../agent/tools/toolTable";
import { PlanOwners } from "../chats/planOwners";
import { createFileChanges, type FileChanges } from "../fileChanges/fileChanges";
import { listChanges } from "../fileChanges/listChanges";
import { clearCompleted, setCompleted } from "../fileChanges/writeReviewed";
import { Windows } from "../windows/windows";
import { taskGraphChannels } from "./channels";

function open(
  fileChanges = { share: async () => {} } as unknown as FileChanges,
  commandChanges = { leaveOut: () => {} } as unknown as CommandChanges,
) {
  const tools = createToolTable(() => [{ name: "Read" }, { name: "Forbidden" }] as Tool[]);
  const shells = createShells();
  // Plays the host's end: `ending.before` adds work here, and `end` starts all of it, the stop of
  // the shells first, and waits for it.
  const atEnd: (() => unknown)[] = [() => shells.stopAll()];
  const { requests, tools: own } = taskGraphChannels({
    windows: { send: () => {}, onPageGone: () => () => {}, list: () => [] },
    agent: { tools, shells, commandChanges },
    chats: { plans: new PlanOwners() },
    fileChanges,
    autoCommits: { commit: async () => {}, leaveOut: () => {} },
    known: { at: (folder) => ({ id: folder, folder }) },
    tellUser: () => {},
    ending: { before: (work) => void atEnd.push(work) },
  });
  /** Returns what a chat's model is told of the chat's plan. */
  const inspect = async (chatId: string) => {
    const options = { disableDAGTools: false };
    const offered = await own({ chatId, preset: {}, mode: () => PermissionMode.EverythingYes, options });
    const tool = offered.find(({ name }) => name === "InspectDAGTask") as Tool;
    return (await (await tool.prepare({}, { chatId } as ToolContext)).run()).raw;
  };
  return { tools, inspect, requests, end: () => Promise.all(atEnd.map((work) => work())) };
}

it("tells no result of tests that the host's end breaks off", async () => {
  const project = await mkdtemp(join(tmpdir(), "broken-off-"));
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
  await writeFile(join(project, "run.sh"), "touch begun; sleep 60");
  const { requests, end } = open();
  // Takes a result as well as a failure, since the window must hear neither from tests that were
  // cut off.
  const answered = vi.fn();
  const result = requests["tdd:run-tests"]({ windowId: "a", pageId: "a" }, "run.sh", project);
  Promise.resolve(result).then(answered, answered);
  // The script creates `begun` before it sleeps. Without this wait, the end could come before the
  // tests run, and nothing would be proved.
  await vi.waitFor(() => stat(join(project, "begun")), 5000);
  await end();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(answered).not.toHaveBeenCalled();
});

it("keeps a child's limits when another window lets go of its chat", async () => {
  const { tools, requests } = open();
  const [own, other] = ["own", "other"].map((id) => ({ windowId: id, pageId: id }));
  const child = { childSessionId: "child", parentSessionId: "chat", taskId: "a", allowedTools: ["Read"] };
  const offered = async () =>
    (await tools.offer({ chatId: "child", preset: {}, mode: () => PermissionMode.EverythingYes })).map(
      ({ name }) => name,
    );

  await requests["dag:claim-plan"](own, { sessionId: "chat" });
  await requests["dag:register-child"](own, child);
  // The child was registered by `own`, so this call from `other` must not lift its limits.
  await requests["dag:unregister-child"](other, child);
  expect(await offered()).toEqual(["Read"]);
  await requests["dag:unregister-child"](own, child);
  // After the owner's call, a tool outside `allowedTools` is offered again, so the limit did come
  // from the registration.
  expect(await offered()).toContain("Forbidden");
});

it("tells the chat that a task was skipped, not completed", async () => {
  const { inspect, requests } = open();
  const page = { windowId: "a", pageId: "a" };
  const task = { id: "month", title: "Month", description: "", dependencies: [], status: "in_progress" };
  await requests["dag:restore-state"](page, "chat", { tasks: [task] } as unknown as SavedDagState);
  // This is how a skip arrives: `completedBy` is empty and there is no `doneIn`. The model must
  // not take it for finished work, or it would build on something that isn't there.
  await requests["dag:complete-task"](page, {
    sessionId: "chat",
    taskId: "month",
    completedBy: "",
    projectPath: "/p",
  });
  expect(await inspect("chat")).toBe(
    "month [skipped] Month: Skipped by the user. The plan has built nothing of it.",
  );
});

/** Opens a plan with the tasks "a" and "b". Each has one agent, whose chat has the task's name. */
async function openPlan() {
  // The temporary folder can lie behind a symbolic link, as on macOS. The real path keeps the
  // paths here equal to those that programs such as git report.
  const project = await realpath(await mkdtemp(join(tmpdir(), "plan-files-")));
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
  const threads = threadsInPlace;
  const dataDir = join(project, ".vantre", "data");
  const fileChanges = createFileChanges({ dataDir, windows: new Windows(), threads, reportDamage: () => {} });
  const commandChanges = await openCommandChanges(dataDir, () => {}, fileChanges, threads);
  const { requests, inspect } = open(fileChanges, commandChanges);
  const page = { windowId: "a", pageId: "a" };
  const tasks = ["a", "b"].map((id) => ({ id, dependencies: [], status: "in_progress" }));
  await requests["dag:restore-state"](page, "plan", { tasks } as unknown as SavedDagState);
  await requests["dag:claim-plan"](page, { sessionId: "plan" });
  for (const taskId of ["a", "b"]) {
    const chat = { childSessionId: taskId, firstChildId: taskId, parentSessionId: "plan" };
    await requests["dag:register-child"](page, { ...chat, taskId, allowedTools: [] });
  }
  const skip = (taskId: string) =>
    requests["dag:complete-task"](page, { sessionId: "plan", taskId, completedBy: "", projectPath: project });
  return { project, fileChanges, commandChanges, requests, inspect, page, skip };
}

it("takes what a task's tests write and delete in their folder for no other chat's work", async () => {
  const { project, fileChanges, commandChanges, requests, page, skip } = await openPlan();
  for (const taskId of ["a", "b"])
    await mkdir(join(project, "tests/dag-runs/run", taskId), { recursive: true });
  const testsOfA = join(project, "tests/dag-runs/run/a");
  await writeFile(join(testsOfA, "temporary"), "1");

  const begin = (chatId: string) =>
    commandChanges.beginCommand({ id: "project", folder: project }, "make", chatId);
  // Both commands are open while the files below are written and deleted, so time alone can't tell
  // whose work that is.
  const [ended, endedBesidePlan] = [await begin("b"), await begin("chat beside the plan")];
  for (const name of ["page", "tests/dag-runs/run/b/test.js", "tests/dag-runs/run/a/report"])
    await writeFile(join(project, name), "1");
  await rm(join(testsOfA, "temporary"));
  // The agents' chats are let go before the commands end, so the plan must still account for their
  // work when `ended` runs.
  for (const childSessionId of ["a", "b"]) await requests["dag:unregister-child"](page, { childSessionId });
  await ended();
  await endedBesidePlan();
  // The chat beside the plan gets none of it, not even `page`, which lies outside the tests'
  // folders.
  expect((await fileChanges.review("chat beside the plan", listChanges)).entries).toEqual([]);
  await skip("b");
  // Skipping b removes `page` and its own test.js, but leaves the report in a's folder.
  // `temporary` doesn't come back: if its deletion had counted as b's work, the skip would have
  // undone it.
  expect(await readdir(testsOfA)).toEqual(["report"]);
  expect(await readdir(project)).toEqual([".vantre", "tests"]);
  expect(await readdir(join(project, "tests/dag-runs/run/b"))).toEqual([]);
});

// `byHand` is what the user leaves at the end of booking.js. In the first case it's empty, so the
// file is back at exactly what the agent wrote.
it.each([
  { around: "where two agents worked in one file", byHand: "" },
  { around: "around what the user has written", byHand: "by hand\n" },
])("takes back all that a cancelled plan leaves half done, also $around", async ({ byHand }) => {
  const { project, fileChanges, requests, page, skip } = await openPlan();
  const at = (name: string) => join(project, name);
  const agentWrites = (chatId: string, name: string, content: string) =>
    fileChanges.writeForChat({ chatId, filePath: at(name), content }, () => writeFile(at(name), content));
  await writeFile(at("booking.js"), "book(room)\n\nend\n");
  await writeFile(at("index.js"), "1\n2\n3\n");
  await agentWrites("a", "limits.js", "limits\n");
  await agentWrites("a", "booking.js", "book(room, now)\n\nend\n");
  // b changes the first line, then a changes the third on top of that. The skip of b and the
  // cancelled plan together must bring back 1, 2, 3.
  await agentWrites("b", "index.js", "b\n2\n3\n");
  await agentWrites("a", "index.js", "b\n2\na\n");
  await skip("b");
  // The user's text changes twice, with a review after each write, so the first text is seen
  // before it's replaced. It must not turn up again in the end.
  for (const text of ["for a moment\n", byHand]) {
    await writeFile(at("booking.js"), `book(room, now)\n\nend\n${text}`);
    await fileChanges.review("a", listChanges);
  }
  await requests["dag:release-plan"](page, { sessionId: "plan", isCancelled: true });
  const left = await Promise.all(
    ["booking.js", "index.js", "limits.js"].map((name) => readFile(at(name), "utf8").catch(() => null)),
  );
  expect(left).toEqual([`book(room)\n\nend\n${byHand}`, "1\n2\n3\n", null]);
});

// In the first case, b adds `close()` to the file that a created, so deleting the file would take
// b's line along. In the second, b's greet.js imports that file and would break without it.
it.each([
  { needs: "has changed", file: "hours.js", content: "open()\nclose()\n", left: "close()" },
  { needs: "imports", file: "greet.js", content: 'import "./hours.js";\n', left: "open(now)" },
])("keeps a skipped task's new file that a finished task $needs", async ({ file, content, left }) => {
  const { project, fileChanges, requests, page, skip } = await openPlan();
  const hours = join(project, "hours.js");
  const agentWrites = (chatId: string, filePath: string, content: string) =>
    fileChanges.writeForChat({ chatId, filePath, content }, () => writeFile(filePath, content));
  // Unlike what `skip` sends, this has `doneIn`, so b counts as finished.
  const done = { sessionId: "plan", taskId: "b", completedBy: "", doneIn: "b", projectPath: project };
  await agentWrites("a", hours, "open()\n");
  await agentWrites("b", join(project, file), content);
  await requests["dag:complete-task"](page, done);
  await agentWrites("a", hours, (await readFile(hours, "utf8")).replace("open()", "open(now)"));
  await skip("a");
  expect(await readFile(hours, "utf8")).toContain(left);
});

describe("in a repository", () => {
  needsProgram("git");
  it("deletes the tests of a skipped task, also committed ones, and names a new file that the user went on with", async () => {
    const { project, fileChanges, inspect, requests, page, skip } = await openPlan();
    // On Linux, `moveToTrash` has its home trash under this folder. Whatever lands there is
    // removed with the project, and git ignores it.
    vi.stubEnv("XDG_DATA_HOME", join(project, ".vantre"));
    onTestFinished(() => void vi.unstubAllEnvs());
    const testDir = join(project, "tests/dag-runs/run/a");
    const task = { id: "a", firstChildId: "a", dependencies: [], status: "ready", testDir };
    await requests["dag:release-plan"](page, { sessionId: "plan" });
    await requests["dag:restore-state"](page, "plan", { tasks: [task] } as unknown as SavedDagState);
    const git = shellIn(project);
    git("git init -q; echo .vantre > .gitignore; echo 'works()' > page.js; save First");
    const agentWrites = (name: string, content: string) => {
      const filePath = join(project, name);
      const write = () =>
        mkdir(dirname(filePath), { recursive: true }).then(() => writeFile(filePath, content));
      return fileChanges.writeForChat({ chatId: "a", filePath, content }, write);
    };
    await agentWrites("tests/dag-runs/run/a/a.test.js", "test\n");
    git("save Tests");
    await agentWrites("page.js", "stub()\n");
    await agentWrites("csv.js", "stub()\n");
    // Written past `writeForChat`, so `mine()` is the user's line, and csv.js can't simply be
    // deleted with the stub.
    await writeFile(join(project, "csv.js"), "stub()\nmine()\n");
    await skip("a");
    // No tests folder is listed, although its file was committed. page.js has its content from the
    // first commit again, while csv.js keeps both the stub and the user's line.
    expect(git("ls; cat page.js csv.js")).toBe("csv.js\npage.js\nworks()\nstub()\nmine()");
    expect(await inspect("plan")).toContain(`stay in ${join(project, "csv.js")}.`);
  });

  it("brings a file that a skipped task has moved back, with what the user has written in it since", async () => {
    const { project, fileChanges, inspect, skip } = await openPlan();
    const git = shellIn(project);
    git("git init -q; echo .vantre > .gitignore; echo 'vat()' > vat.js; mkdir rates; save First");
    const [old, present] = [join(project, "vat.js"), join(project, "rates/vat.js")];
    // The task's first agent makes a stub at the new place, since its tests need one.
    await fileChanges.writeForChat({ chatId: "a", filePath: present, content: "stub()\n" }, () =>
      writeFile(present, "stub()\n"),
    );
    // `-f` is needed since the stub already has the new name. The command runs for chat a, so the
    // move belongs to the task.
    await runForChat(fileChanges, project, "a", "git mv -f vat.js rates/");
    await writeFile(present, "vat()\nmine()\n");
    await skip("a");
    expect(await readFile(old, "utf8")).toBe("vat()\nmine()\n");
    // The first column is blank, so nothing is staged: the move that `git mv` put into the index
    // is undone too. The M is for the user's `mine()`.
    expect(git("git status --porcelain")).toBe(" M vat.js");
    expect(await inspect("plan")).not.toContain("stay in");
  });

  it.each(["committed", "accepted", "accepted earlier"])(
    "takes no task apart of which a file was %s, and names what stays",
    async (how) => {
      const { project, fileChanges, inspect, skip } = await openPlan();
      const git = shellIn(project);
      git("git init -q; echo .vantre > .gitignore; echo routes > router.js; save First");
      const agentWrites = (name: string, content: string) => {
        const filePath = join(project, name);
        return fileChanges.writeForChat({ chatId: "a", filePath, content }, () =>
          writeFile(filePath, content),
        );
      };
      await agentWrites("news.js", "news\n");
      await agentWrites("router.js", "routes, news\n");
      // `-a` takes only files that git tracks, so router.js is committed and news.js isn't.
      if (how === "committed") git("git commit -qam Mine");
      else await fileChanges.decide("a", (chat) => setCompleted(chat, join(project, "router.js"), true));
      if (how === "accepted earlier") await fileChanges.review("a", clearCompleted);
      await skip("a");
      // router.js refers to news, so removing only news.js would leave the task half there. Both
      // files stay, and the model is told of both.
      expect(git("cat router.js news.js")).toBe("routes, news\nnews");
      for (const name of ["router.js", "news.js"])
        expect(await inspect("plan")).toContain(join(project, name));
    },
  );
});
