/*
 * Drives the planning tools from their offer in the tool table through the argument check and
 * prepare to run, with plans in memory and real files on disk. New graphs, owners and a new table
 * are built before each test, so no plan outlives its test. The temporary project folder is shared
 * by all tests, which is why each test that writes files uses folder names of its own. Sent events
 * are recorded by channel name, and a fake runner answers for test scripts. The later tests wrap
 * fake Write and Bash tools with limitForChild to see what a child's command may do to tests.
 */
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  symlink,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, beforeEach, expect, it } from "vitest";
import { type DagChild, type DagTestResult, PermissionMode, type SavedDagState } from "../../../contract";
import { checkArguments } from "../../agent/tools/checkArguments";
import type { Tool, ToolContext } from "../../agent/tools/tool";
import { createToolTable, type ToolTable } from "../../agent/tools/toolTable";
import { PlanOwners } from "../../chats/planOwners";
import { Graphs } from "../graphs";
import { keepFolder } from "../testFolder";
import { limitForChild } from "./limitForChild";
import { offerGraphTools } from "./offerGraphTools";

/**
 * The system's temporary folder can itself be a link, as on macOS. With the real path, paths whose
 * links were followed still begin with the project's folder.
 */
const project = await realpath(await mkdtemp(join(tmpdir(), "plan-tools-")));
// On Windows, a file that is still open for a moment makes the removal fail, so it's tried again.
afterAll(() => rm(project, { recursive: true, maxRetries: 10 }));

const page = { windowId: "w", pageId: "p" };
let graphs: Graphs;
let owners: PlanOwners;
let table: ToolTable;
let events: string[];
let printed: Partial<DagTestResult>;

beforeEach(() => {
  events = [];
  printed = { total: 1 };
  owners = new PlanOwners();
  // Just the channel of an event is noted, not the page or the data. The fake takeBack reverts
  // nothing, so skipping a task here touches no files.
  graphs = new Graphs(
    { send: (...[, channel]) => void events.push(channel), onPageGone: () => () => {} },
    owners,
    { takeBack: async () => [] },
    () => {},
  );
  table = createToolTable(() => []);
  // The runner reads `printed` when it's called, so a test can set another result between two
  // reports.
  table.addSource(
    offerGraphTools(table, graphs, { run: async () => printed as DagTestResult, stop: () => {} }),
  );
});

const userOf = (chatId: string) => ({
  chatId,
  project: { id: project, folder: project },
  page,
  mode: () => PermissionMode.ConfirmAll,
  options: { disableDAGTools: false },
  preset: {},
});

/**
 * Looks the tool up in what this chat is offered. So a test that calls a tool as "child" also
 * shows that the child's list allows it.
 */
async function prepare(name: string, input: Record<string, unknown>, chatId = "chat") {
  const tool = (await table.offer(userOf(chatId))).find((tool) => tool.name === name);
  if (!tool) throw new Error(`${name} isn't offered`);
  const paths = { resolve: (path: string) => resolve(project, path) };
  const context = {
    ...userOf(chatId),
    paths,
    signal: new AbortController().signal,
  } as unknown as ToolContext;
  return tool.prepare(checkArguments(tool.parameters, input), context);
}
/**
 * Goes straight from prepare to run, without asking for any consent. Tests of the consent call
 * prepare themselves.
 */
const call = async (...about: Parameters<typeof prepare>) => (await (await prepare(...about)).run()).raw;

const task = (id: string, ...dependencies: string[]) => ({ id, title: id, description: id, dependencies });
const createPlan = (...tasks: unknown[]) => call("CreatePlan", { summary: "Goal", tasks });
/**
 * The page has to own the chat's plan before a child can be registered, so the claim comes first.
 * By default the child works on task a of "chat"; `more` comes last and can override each field.
 */
const register = (allowedTools: string[], more: Partial<DagChild> = {}) => {
  owners.claim(page, "chat");
  graphs.register(page, {
    childSessionId: "child",
    parentSessionId: "chat",
    taskId: "a",
    allowedTools,
    ...more,
  });
};

// Ids that differ just in case count as the same. In the row with x, the message must name the
// circle alone: x leads into it but isn't part of it, so the path starts at a.
it.each([
  [[], /at least one/],
  [[task("a"), task("A")], /Two tasks have the id "A"/],
  [[task("a", "gone")], /"a" depends on "gone"/],
  [[task("x", "a"), task("a", "b"), task("b", "a")], /a → b → a/],
  [[task("../a")], /can't be an id/],
  [[{ id: "a", title: "A" }], /description of task "a"/],
])("refuses a plan that couldn't run (%#)", async (tasks, why) => {
  await expect(createPlan(...tasks)).rejects.toThrow(why);
  // A refused plan leaves no trace in the window, not even a first event.
  expect(events).toEqual([]);
});

it("releases a task when all that it needs is completed or skipped, and ends with the last", async () => {
  // The plan lists c before the tasks that it needs, so the order of the list mustn't matter.
  // Completing a leaves c blocked by b, and skipping b then makes c ready.
  await createPlan(task("c", "a", "b"), task("a"), task("b"));
  const plan = graphs.plans.get("chat");
  plan?.complete("a", "me", graphs.teller(page, "chat"));
  expect(plan?.tasks.get("c")?.status).toBe("blocked");
  await call("SkipTask", { taskId: "b", reason: "Not needed" });
  expect(plan?.tasks.get("c")?.status).toBe("ready");
  expect(events).not.toContain("dag:all-complete");
  // c is the last open task: a is completed and b skipped. Completing it ends the plan, which then
  // takes no new tasks.
  plan?.complete("c", "me", graphs.teller(page, "chat"));
  expect(events.at(-1)).toBe("dag:all-complete");
  await expect(call("CreateTask", task("d"))).rejects.toThrow(/has ended/);
});

it("keeps a running plan from being changed behind the user's back", async () => {
  await createPlan(task("a"));
  // With a child at work, the plan counts as running and task a as begun. The refusals below rest
  // on this.
  register([]);
  await expect(createPlan(task("b"))).rejects.toThrow(/still running/);
  await expect(call("CreateTask", task("b"))).rejects.toThrow(/without the user's approval/);
  await expect(call("SkipTask", { taskId: "a", reason: "No" })).rejects.toThrow(/has begun/);
  await expect(call("ResolveDAGTask", { taskId: "a", action: "skip" })).rejects.toThrow(
    /isn't in human_review/,
  );
  expect(() =>
    graphs.register({ windowId: "other", pageId: "other" }, graphs.child("child") as DagChild),
  ).toThrow(/doesn't run the plan/);
});

it("asks for a task that joins a plan which the user approved without it", async () => {
  await createPlan(task("a"));
  // No task has started yet, so the user hasn't approved anything that a new task could slip into.
  expect((await prepare("CreateTask", task("b"))).consent).toBeUndefined();
  register([]);
  const saved = [...(graphs.plans.get("chat")?.tasks.values() ?? [])];
  // The child is gone and the page has let go of the plan, but the approval of its tasks remains.
  // So a new task needs a consent of its own, which shows its title and description, here both
  // "b".
  graphs.unregister("child");
  owners.release(page, "chat");
  const asks = { type: "routine", description: expect.stringContaining("b: b") };
  expect((await prepare("CreateTask", task("b"))).consent).toMatchObject(asks);
  // The same must hold for a plan that is rebuilt from its saved tasks.
  graphs.restore("chat", { tasks: saved } as unknown as SavedDagState);
  expect((await prepare("CreateTask", task("b"))).consent).toMatchObject(asks);
});

it("offers planning only to chats that asked for it, and a child only its list", async () => {
  await createPlan(task("a"));
  register(["ReportBlocked"]);
  const names = async (more: object) =>
    (await table.offer({ ...userOf("chat"), ...more })).map(({ name }) => name);
  // Planning needs disableDAGTools to be explicitly false; a missing option offers nothing. A
  // helper agent gets nothing either, even though the options of its chat allow planning.
  expect(await names({ options: {} })).toEqual([]);
  expect(await names({ agent: { name: "Helper", parentChatId: "chat" } })).toEqual([]);
  expect(await names({ chatId: "child" })).toEqual(["ReportBlocked"]);
});

it("tells the model what became of a decision", async () => {
  await createPlan(task("a"));
  const plan = graphs.plans.get("chat");
  const decide = async (...changes: { taskId: string; xml: string }[][]) => {
    // The brief makes the task wait for the user, as ResolveDAGTask demands. The events are then
    // cleared, so that the poll below sees just the one of this decision.
    plan?.setBriefs([{ taskId: "a", xml: "<reason>Stuck</reason>" }]);
    events.length = 0;
    const answer = call("ResolveDAGTask", { taskId: "a", action: "retry" });
    // The call isn't awaited here, since it settles only after the window has answered with new
    // briefs. Once the event is out, the tool is waiting for them.
    await expect.poll(() => events).toEqual(["dag:human-action"]);
    for (const briefs of changes) setImmediate(() => plan?.setBriefs(briefs));
    return answer;
  };
  expect(await decide([])).toMatch(/Applied/);
  // At first, the reason for waiting stays the same, since the window still runs the task's tests.
  expect(await decide([{ taskId: "a", xml: "<reason>Stuck</reason><evidence/>" }], [])).toMatch(/Applied/);
  // A brief without the task means that the decision was applied. A brief with another reason
  // means that the task waits again, so the new reason is given to the model as the refusal.
  await expect(decide([{ taskId: "a", xml: "<reason>Too deep</reason>" }])).rejects.toThrow(
    /refused: Too deep/,
  );
});

it("takes a report of tests only for a working script in the runs' folder", async () => {
  await createPlan(task("a"), task("b", "a"));
  register(["ReportDiscovery", "SubmitRevisionVerdict"]);
  for (const folder of ["src", "tests/dag-runs/run/a"]) {
    await mkdir(join(project, folder), { recursive: true });
    await writeFile(join(project, folder, "run.sh"), "");
  }
  // The link's target is relative to tests/dag-runs, so it leads to the project's src. By name the
  // folder lies among the runs, but in truth it doesn't, and the report must be refused.
  await symlink("../../src", join(project, "tests/dag-runs/link"));
  const report = (testDir: string, testScript = `${testDir}/run.sh`) =>
    call("ReportDiscovery", { description: "A", testDir, testScript }, "child");
  await expect(report("tests/dag-runs/link")).rejects.toThrow(/"testDir"/);
  await expect(report("tests/dag-runs/run/a", "src/run.sh")).rejects.toThrow(/"testScript"/);
  await expect(report("tests/dag-runs/run", "tests/dag-runs/run/a/run.sh")).rejects.toThrow(/whole plan/);
  const other = graphs.plans.get("chat")?.tasks.get("b") ?? {};
  // Makes b the owner of the folder for one attempt. It's cleared afterwards, so that the next
  // reports get as far as running the script.
  Object.assign(other, { testDir: join(project, "tests/dag-runs/run/a") });
  await expect(report("tests/dag-runs/run/a")).rejects.toThrow(/tests of task "b"/);
  Object.assign(other, { testDir: undefined });
  printed = { total: 0, rawOutput: "nothing found" };
  await expect(report("tests/dag-runs/run/a")).rejects.toThrow(/no tests.*nothing found/s);
  expect(events).not.toContain("dag:tests-ready");
  printed = { total: 2 };
  // The name of a Python test must end with the last two folders of its path, here run and a. Once
  // test_cli.py is renamed to test_cli_run_a.py, the same report passes.
  const python = join(project, "tests/dag-runs/run/a/test_cli");
  await writeFile(`${python}.py`, "");
  await expect(report("tests/dag-runs/run/a")).rejects.toThrow(/"_run_a.py".*test_cli.py/s);
  await rename(`${python}.py`, `${python}_run_a.py`);
  await report("tests/dag-runs/run/a");
  expect(events.slice(-2)).toEqual(["dag:task-updated", "dag:tests-ready"]);

  // The new task has no id yet, so the circle in the message consists of existing tasks alone.
  const newTask = { title: "First", description: "First", deps: ["b"] };
  await expect(
    call("SubmitRevisionVerdict", { type: "add_prerequisite", reason: "R", newTask }, "child"),
  ).rejects.toThrow(/a → b → a/);
});

it("keeps the text of a task that the user approved, with what its agents report last below it", async () => {
  await createPlan({ ...task("a"), description: "A method, its typings and the Readme" });
  register(["UpdateTask"]);
  for (const description of ["Look at cli.py", "Look at app.py"])
    await call("UpdateTask", { patch: { description } }, "child");
  // The pattern is anchored at both ends: the approved text, one heading, then the second report.
  // The first report, about cli.py, must be gone.
  expect(graphs.plans.get("chat")?.tasks.get("a")?.description).toMatch(
    /^A method, its typings and the Readme\n\n#[^\n]*\n\nLook at app.py$/,
  );
});

it("puts tests back that a command changed, deleted or replaced by a link, and removes what it added", async () => {
  const tests = join(project, "kept");
  await mkdir(join(tests, "deep"), { recursive: true });
  const files = ["same", "changed", "linked", "deep/deleted"];
  // Each file contains its own name, so the last check can compare all of them in one loop.
  // "../other" lies outside the kept folder and serves as the target of a link.
  for (const name of [...files, "../other"]) await writeFile(join(tests, name), name);
  await symlink("same", join(tests, "alias"));
  const putBack = await keepFolder(tests, () => {});
  await writeFile(join(tests, "changed"), "CHANGED");
  await Promise.all(["deep", "linked"].map((name) => rm(join(tests, name), { recursive: true })));
  // Writing the old text to this path without removing the link first would overwrite the file
  // outside the folder. The last line checks that this file is unchanged.
  await symlink("../other", join(tests, "linked"));
  await writeFile(join(tests, "conftest.py"), "");
  // This link leads to the project itself, so the removal must delete the link and not follow it.
  await symlink("..", join(tests, "up"));
  const { restored, removed } = await putBack();
  expect(restored.sort()).toEqual(["changed", "deep/deleted", "linked"]);
  expect(removed.sort()).toEqual(["conftest.py", "up"]);
  expect((await readdir(tests)).sort()).toEqual(["alias", "changed", "deep", "linked", "same"]);
  for (const name of [...files, "../other"]) expect(await readFile(join(tests, name), "utf8")).toBe(name);
});

it("keeps every child from writing into another task's tests, in other plans too", async () => {
  await createPlan(task("a"), task("b"));
  await call("CreatePlan", { summary: "Goal", tasks: [task("c")] }, "other");
  owners.claim(page, "other");
  register([]);
  for (const { tasks } of graphs.plans.values())
    for (const task of tasks.values()) task.testDir = join(project, task.id);
  // The fake tool returns a marker, which shows that the limit let the call through.
  const write = { name: "Write", prepare: () => ({ call: "Write" }) } as unknown as Tool;
  const context = {
    paths: { resolve: (path: string) => resolve(project, path), label: String },
  } as unknown as ToolContext;
  const attempt = (file_path: string) =>
    limitForChild(write, graphs.child("child") as DagChild, graphs).prepare({ file_path }, context);
  expect(await attempt("a/new.sh")).toMatchObject({ call: "Write" });
  // The path begins with the child's own folder but ends up in b's, so it must be resolved before
  // it's compared.
  await expect(attempt("a/../b/new.sh")).rejects.toThrow(/tests of task "b"/);
  await expect(attempt("c/new.sh")).rejects.toThrow(/tests of task "c"/);
});

it("knows the tests that a child's commands may not change, in other plans too", async () => {
  await createPlan(task("a"), task("b"), task("c"));
  await call("CreatePlan", { summary: "Goal", tasks: [task("a")] }, "other");
  owners.claim(page, "other");
  register([]);
  for (const [parentSessionId, taskId] of ["chat b", "chat c", "other a"].map((names) => names.split(" ")))
    register([], { childSessionId: `${parentSessionId} ${taskId}`, parentSessionId, taskId });
  // The folder names the plan as well as the task, since both plans have a task a and the result
  // must tell them apart.
  for (const [id, { tasks }] of graphs.plans)
    for (const one of tasks.values()) one.testDir = `${id}/${one.id}`;
  // A task that waits for the user isn't at work, so c drops out. The child's own task a drops out
  // too, which leaves b and the other plan's a.
  graphs.setBriefs("chat", [{ taskId: "c", xml: "Stuck" }]);
  expect(graphs.testsAtWork(graphs.child("child") as DagChild)).toEqual(["chat/b", "other/a"]);
});

it("fails a command that changed its task's tests, but not one that ran them and so rewrote their log", async () => {
  const testDir = join(project, "own-tests");
  await mkdir(testDir);
  for (const name of ["check.sh", "results.xml"]) await writeFile(join(testDir, name), "");
  register([], { protectedPaths: { testDir, testScript: join(testDir, "check.sh") } });
  const run = async (name: string) => {
    const prepare = () => ({
      run: () => writeFile(join(testDir, name), "new").then(() => ({ forModel: "Ran." })),
    });
    const bash = { name: "Bash", prepare } as unknown as Tool;
    return (
      await limitForChild(bash, graphs.child("child") as DagChild, graphs).prepare({}, {} as ToolContext)
    ).run();
  };
  // Both files are put back after the command. A rewritten log just adds a note to the output,
  // while a changed test script makes the command fail.
  expect(await run("results.xml")).toMatchObject({
    forModel: expect.stringMatching(/^Ran\..*put back: results.xml/s),
  });
  await expect(run("check.sh")).rejects.toThrow(/put back: check.sh/);
  expect(await readFile(join(testDir, "check.sh"), "utf8")).toBe("");
});

it("keeps the tests of tasks at work through the overlapping commands of others, but not from their own writers", async () => {
  await createPlan(task("a"), task("b"));
  register([]);
  const testDir = join(project, "tests-of-b");
  const file = join(testDir, "run.sh");
  await mkdir(testDir);
  await writeFile(file, "as given");
  const paths = { testDir, testScript: file };
  graphs.register(page, {
    ...(graphs.child("child") as DagChild),
    childSessionId: "b",
    taskId: "b",
    protectedPaths: paths,
  });
  // The tests are noted on the plan's task too, since commands of other children find them there
  // and not in b's child.
  Object.assign(graphs.plans.get("chat")?.tasks.get("b") ?? {}, paths);
  // Starts a command that goes on until the returned function is called. This lets two commands
  // overlap in a chosen order.
  const begin = async (chatId: string, role: Partial<DagChild> = {}) => {
    let end = () => {};
    const work = new Promise<void>((resolve) => {
      end = resolve;
    });
    const bash = {
      name: "Bash",
      prepare: () => ({ run: () => work.then(() => ({ forModel: "" })) }),
    } as unknown as Tool;
    const child = { ...(graphs.child(chatId) as DagChild), ...role };
    const call = await limitForChild(bash, child, graphs).prepare({}, {} as ToolContext);
    const ended = call.run();
    // Waits until the call has read the folder.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return () => {
      end();
      return ended;
    };
  };
  // b's own command starts when the file is already "formatted". Ending the first command restores
  // "as given", and the end of the second mustn't bring "formatted" back. The second may fail,
  // hence allSettled.
  const formats = await begin("child");
  await writeFile(file, "formatted");
  const ownCommand = await begin("b");
  await formats();
  await Promise.allSettled([ownCommand()]);
  expect(await readFile(file, "utf8")).toBe("as given");

  const other = await begin("child");
  // Without protected paths, this child is a writer of the tests. The other command saw the older
  // text and ends later, but it mustn't undo the correction.
  const revision = await begin("b", { protectedPaths: undefined });
  await writeFile(file, "corrected");
  await revision();
  await other();
  expect(await readFile(file, "utf8")).toBe("corrected");
});
