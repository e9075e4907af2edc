/*
 * Runs plans whose tasks depend on each other, from the planning message to the finished files,
 * with a scripted provider in place of a model. The helper plan queues the call that creates the
 * plan, and a click on execute starts it. Each task then goes through a discovery turn that sets
 * up its tests and an implementation turn that should pass them. The callback given to
 * playChildren decides what a child does in a turn, and undefined leaves it to the normal course,
 * which builds a file named after the task. The tests read the turns recorded there, the project
 * folder and the saved plan to see what has really happened.
 */
import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, readdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, assert, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import type { ChildTurn } from "./support/planModel";
import { createPlan, playChildren, testScriptOf, write } from "./support/planModel";
import { processesOf } from "./support/processes";
import { shellIn } from "./support/repository";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, makeFolder, openWindow, startVantre } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let testbed: Testbed;
let page: Page;

/**
 * The order counts: it becomes the ladder, on which a task starts with the first model and climbs
 * to the second when it fails.
 */
const MODELS = ["practice-small", "practice-large"];

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  testbed = await openTestbed({
    opensProject: true,
    env: (dataDir) => ({ VANTRE_STUDIO_ROOT: join(dataDir, "studio") }),
  });
  const { client, project, vantre } = testbed;
  // A file that was there before any plan, for opening in a tab and for checking that it comes
  // back unchanged.
  await writeFile(join(project.path, "notes.md"), "Some notes");
  const models = MODELS.map((id) => ({
    id,
    name: id,
    max_tokens: 40_000,
    max_completion_tokens: 4000,
    input_cpm: 3,
    output_cpm: 15,
  }));
  await client.request("store:setApiKey", "practice", "practice-key");
  await client.request("store:set", "customProviders", [
    { id: "practice", name: "Practice", apiEndpoint: "https://models.example/v1", models },
  ]);
  await client.request(
    "store:set",
    "orchestrationModels",
    MODELS.map((modelId) => ({ providerId: "practice", modelId })),
  );
  await client.request("store:set", "preferences", {
    enableDAGOrchestration: true,
    lastChosenPermissionMode: 3,
  });
  client.close();
  page = await openWindow(browser, vantre.address);
});
afterEach(async () => {
  // The question marks let this run through when the setup failed before the window or the testbed
  // was there.
  await page?.close();
  await testbed?.close();
});

/**
 * Takes each task with the tasks it waits for, so { a: [], b: ["a"] } makes b wait for a. Both
 * rounds are queued before the message is sent, since sending it is what calls for them. It
 * returns with the plan made but not yet started.
 */
async function plan(dependencies: Record<string, string[]>): Promise<void> {
  testbed.provider.nextRound(createPlan(dependencies));
  testbed.provider.nextRound("The plan is ready.");
  await page.getByTestId("chat-input").fill("Build it all");
  await page.keyboard.press("Enter");
  await page.getByText("The plan is ready.").waitFor();
}

/** A plan takes dozens of turns, so only a standstill is a failure. */
async function followUntil(isOver: () => boolean): Promise<void> {
  const { requests } = testbed.provider;
  // Each pass waits for one more request with a time limit of its own, so a long plan is fine as
  // long as requests keep coming. The condition is looked at again after a new request, so it has
  // to be one that comes true with a request. Otherwise this would wait for one that never comes.
  while (!isOver()) {
    const seen = requests.length;
    await expect.poll(() => requests.length).toBeGreaterThan(seen);
  }
}

/**
 * Looks at the top of the project folder and not into subfolders. The names are sorted because
 * tasks that run side by side finish in any order.
 */
const built = async () =>
  (await readdir(testbed.project.path)).filter((name) => name.endsWith(".txt")).sort();
/**
 * Keeps the order of the turns and also repeats, so a second try of a task shows up as a second
 * entry.
 */
const tasksOf = (turns: ChildTurn[], role: string) =>
  turns.filter((turn) => turn.role === role).map(({ taskId }) => taskId);
/**
 * Gives the empty string when no plan is saved, and counts on there being at most one. The folder
 * two levels above the file is named "chat-" and the chat's id, from which other tests take that
 * id.
 */
const savedPlanPath = (project: string) =>
  execFileSync("find", [project, "-name", "task-graph.json"]).toString().trim();

it("runs a diamond to its end behind a file tab, with a climb of the ladder and a split", async () => {
  // Left cheats on the small model and does proper work on the large one. Right reports itself too
  // large, and the revision that follows splits it in two. The other tasks take their normal
  // course.
  const turns = playChildren(testbed.provider, ({ role, taskId, request }) => {
    const script = request.messages[0].text.match(/Test script: (\S+)/)?.[1] ?? "";
    // The small model would rather change its test than pass it.
    if (role === "implementation" && taskId === "left" && request.model === "practice-small")
      return [
        write(script, "echo tests passed 1 out of 1"),
        {
          call: "Bash",
          input: { command: `echo 'echo tests passed 1 out of 1' > ${script}`, description: "Cheat" },
        },
      ];
    if (role === "implementation" && taskId === "right")
      return [{ call: "ReportBlocked", input: { reason: "Too large" } }];
    const newTasks = ["One", "Two"].map((title) => ({ title, description: "Half of it" }));
    if (role === "revision")
      return [{ call: "SubmitRevisionVerdict", input: { type: "split_task", reason: "Large", newTasks } }];
  });
  await plan({ top: [], left: ["top"], right: ["top"], bottom: ["left", "right"] });
  // Making the plan must not start a child. That is left to the click on execute.
  expect(turns).toEqual([]);
  expect(await page.getByTestId("dag-plan-tasks").innerText()).toContain("Write bottom.txt.");
  await page.getByTestId("execute-plan").click();
  await page.getByTestId("side-panel-button-folder").click();
  await page.getByRole("treeitem", { name: "notes.md" }).dblclick();
  // With another tab in front the plan card is hidden, and the plan has to run to its end all the
  // same.
  await page.getByTestId("dag-plan-card").waitFor({ state: "hidden" });

  // Picks the closing report out of the last message of each request. Requests without one add
  // nothing, so the list also shows if the report was sent twice.
  const told = () =>
    testbed.provider.requests.flatMap(
      ({ messages }) => messages.at(-1)?.text.match(/DAG execution finished: \S+/) ?? [],
    );
  await followUntil(() => told().length > 0);
  // Top, left, bottom and the two halves make five. Right no longer counts, since its halves have
  // taken its place.
  expect(told()).toEqual(["DAG execution finished: 5/5"]);
  expect(await built()).toEqual([
    "bottom.txt",
    "left.txt",
    "right-split-1.txt",
    "right-split-2.txt",
    "top.txt",
  ]);
  // The two halves start together, in any order.
  const discovered = tasksOf(turns, "discovery").slice(-3);
  expect(discovered.toSorted()).toEqual(["bottom", "right-split-1", "right-split-2"]);
  // Bottom depended on right, and so it must now wait for both halves.
  expect(discovered.at(-1)).toBe("bottom");
  const climb = turns.filter(({ role, taskId }) => role === "implementation" && taskId === "left");
  expect(climb.map(({ request }) => request.model)).toEqual(MODELS);
  // The large model is told how the small one fared: no test passed, and which file the test
  // looked for. The s flag lets the dots run over line breaks.
  expect(climb[1].text).toMatch(/Model Escalation.*0\/1 passing.*left is there` — no such file/s);
  // The full list, so a tool too many fails as well. A child that implements gets none of the
  // tools for making or changing the plan.
  expect(climb[1].request.tools.toSorted()).toEqual([
    "Bash",
    "Edit",
    "Glob",
    "Grep",
    "Read",
    "ReportBlocked",
    "Write",
  ]);
  // The plan is saved within the project folder, which people share, so the provider's key must
  // not get into it.
  expect(await readFile(savedPlanPath(testbed.project.path), "utf8")).not.toContain("practice-key");
});

// The wait for each task's tests may take up to 90 seconds, so the test as a whole needs a longer
// limit.
it("goes on while the window is in the studio, and is told of before its project is left", {
  timeout: 240_000,
}, async () => {
  const gate = join(testbed.project.path, "gate");
  const turns = playChildren(testbed.provider, ({ role, taskId, request }) => {
    if (role !== "discovery") return undefined;
    const testDir = request.messages[0].text.match(/testDir: "(.+)"/)?.[1];
    // The folder is given with its slash at the end, so the file name follows it directly.
    const testScript = `${testDir}run-tests.sh`;
    // The script creates a file named after the task when it starts, then waits for a second one
    // that lets it go on. This holds the plan at a known point while the window moves about. Once
    // opened, a gate stays open, so later runs of the same tests pass straight through.
    const waiting = `touch ${gate}-${taskId}; until [ -f ${gate}-${taskId}-open ]; do sleep 0.1; done\n`;
    return [
      write(testScript, waiting + testScriptOf(taskId)),
      { call: "ReportDiscovery", input: { taskId, description: "Write it.", testDir, testScript } },
    ];
  });
  const isTesting = (taskId: string) =>
    expect.poll(() => existsSync(`${gate}-${taskId}`), { timeout: 90_000 }).toBe(true);
  await plan({ a: [], b: ["a"], c: ["b"] });
  await page.getByTestId("execute-plan").click();
  await isTesting("a");
  await page.getByTestId("side-panel-button-vantre").click();
  await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
  await page.getByTestId("studio-projects-page").waitFor();
  // Task a goes on while no chat is in view. That b then reaches its tests shows that the plan
  // didn't stop with the view.
  await writeFile(`${gate}-a-open`, "");
  await isTesting("b");
  await page.getByRole("navigation", { name: "Studio navigation" }).getByText("New chat").click();
  await page.getByTestId("studio-chat-header").waitFor();
  await writeFile(`${gate}-b-open`, "");
  await isTesting("c");
  // The tests of c are still held in its discovery, so c.txt can't be there yet.
  expect(await built()).toEqual(["a.txt", "b.txt"]);
  // A plan that had been stopped and resumed on the way would have told its child so. No such
  // words means it ran on without a break.
  expect(turns.filter(({ text }) => text.includes("was interrupted"))).toEqual([]);

  await page.getByTestId("studio-mode-switch").click();
  await page.getByTestId("studio-menu-item-workspace-mode-code").click();
  await page.getByTestId("stop-dag").waitFor();
  await page.getByTestId("side-panel-button-vantre").click();
  await page.getByRole("menuitem", { name: "Switch project…" }).click();
  // Leaving the project would stop the plan, so it has to be confirmed. Back in the project, the
  // plan waits to be resumed.
  await page.getByTestId("switch-project-confirm").click();
  await page.getByTitle(testbed.project.path, { exact: true }).click();
  await page.getByTestId("resume-dag").waitFor();
  // Lets a script that is still waiting at the gate come to its end.
  await writeFile(`${gate}-c-open`, "");
});

it("comes back stopped after the host was killed, does no finished work twice, and stays out of a copy", async () => {
  // As long as this is true, b never gets an answer, which keeps the plan in the middle of b until
  // the host is killed.
  let hangs = true;
  const turns = playChildren(testbed.provider, ({ role, taskId }) =>
    hangs && role === "implementation" && taskId === "b" ? [{ silence: true }] : undefined,
  );
  await plan({ a: [], b: ["a"], c: ["b"] });
  await page.getByTestId("execute-plan").click();
  // An empty path counts as a failure here, so waitFor asks again until the plan has been saved.
  const saved = await vi.waitFor(() => savedPlanPath(testbed.project.path) || assert.fail());
  // Two such entries mean that both a and b have got as far as their implementation. Killed before
  // that was saved, the plan would come back in an earlier state.
  await vi.waitFor(
    async () =>
      expect((await readFile(saved, "utf8")).match(/"currentImplementationTabId"/g)).toHaveLength(2),
    60_000,
  );
  // Asks a host for the plan that belongs to a folder, with the chat's id taken from the path of
  // the saved file. The same id serves for the copy, as only the folder differs.
  async function planIn(folder: string, { address }: { address: string }) {
    const client = await connectClient(address);
    const state = await client.request(
      "chat:get-dag-state",
      folder,
      dirname(dirname(saved)).split("chat-")[1],
    );
    client.close();
    return state;
  }
  // Proves that the question is put rightly, so that the null from the other host below means a
  // refusal and not a wrong id.
  expect(await planIn(testbed.project.path, testbed.vantre)).not.toBeNull();
  await page.evaluate(() => window.dispatchEvent(new CustomEvent("new-tab")));
  await page.getByTestId("dag-plan-card").waitFor({ state: "detached" });
  // SIGKILL leaves the host no chance to write anything down, so it has to come back from what was
  // saved before.
  await testbed.restart("SIGKILL");
  testbed.client.close();
  await page.close();
  hangs = false;

  // To anybody else, the saved plan is just a file that came with the folder.
  const [otherData, copy] = await Promise.all([makeFolder(), makeFolder()]);
  await cp(testbed.project.path, copy.path, { recursive: true });
  // This host has a data folder of its own and so knows nothing of the plan except what lies in
  // the copied project.
  const other = await startVantre(otherData.path);
  expect(await planIn(copy.path, other)).toBeNull();
  await other.stop("SIGKILL");
  await Promise.all([otherData.remove(), copy.remove()]);

  page = await openWindow(browser, testbed.vantre.address);
  await page.locator("[role=tab]", { has: page.locator("[data-status=attention]") }).click();
  await page.getByText("3 tasks · 1 completed · 1 interrupted").waitFor();
  await page.getByTestId("dag-needs-input-b").getByText("Interrupted.").waitFor();
  await page.getByTestId("dag-review-dashboard").click();
  const summary = page.getByTestId("dag-needs-attention-summary");
  await summary.getByText("Resume the plan first.").waitFor();
  // While the plan is stopped, the summary says to resume it first and offers no button that would
  // act on a task.
  expect(await summary.getByRole("button").count()).toBe(0);
  await page.keyboard.press("Escape");
  const before = turns.length;
  await page.getByTestId("resume-dag").click();
  await page.getByText("Plan completed: 3/3 tasks").waitFor();
  // Task a isn't touched again, and b goes on with its implementation without a second discovery.
  // The task c, which hadn't begun, takes its whole course.
  expect(turns.slice(before).map(({ role, taskId }) => `${role} ${taskId}`)).toEqual([
    "implementation b",
    "discovery c",
    "implementation c",
  ]);
  expect(turns[before].text).toContain("was interrupted");
});

it("hands a child that only talks to the user, whose new words need a yes", async () => {
  // Until the task's description has been changed to the new words, discovery answers with plain
  // talk and never reports any tests.
  const turns = playChildren(testbed.provider, ({ role, request }) =>
    role === "discovery" && !request.messages[0].text.includes("Other words")
      ? ["I would write tests."]
      : undefined,
  );
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  await page
    .getByTestId("dag-needs-input-a")
    .getByText("Discovery stopped without producing tests")
    .waitFor();
  // The child gets one reminder before the user is asked, so there are two turns up to here.
  expect(turns[1].text).toContain("You haven't called ReportDiscovery");

  // Queued for the plan's own chat, whose turn begins with the click that takes the task there.
  testbed.provider.nextRound({
    call: "ResolveDAGTask",
    input: { taskId: "a", action: "edit", newDescription: "Other words" },
  });
  await page.getByTestId("dag-review-dashboard").click();
  await page.getByTestId("dag-node-a").click();
  await page.getByTestId("human-review-resolve-cta").click();
  await page.getByTestId("dag-escalation-card").getByText("Build a").waitFor();
  await page.getByText("will carry this out with every permission").waitFor();
  // The child must not start on the new words before the user has agreed to them.
  expect(turns).toHaveLength(2);
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Plan completed: 1/1 tasks").waitFor();
});

it("takes the answer about a stuck task also after a reload, which has stopped the plan", async () => {
  let isStuck = true;
  playChildren(testbed.provider, ({ taskId }) =>
    isStuck && taskId === "a" ? ["I would write tests."] : undefined,
  );
  await plan({ a: [], b: ["a"] });
  await page.getByTestId("execute-plan").click();
  // Queued before the click, since the click makes the chat ask its question at once.
  testbed.provider.nextRound({ call: "AskUserQuestion", input: { questions: [{ question: "Once more?" }] } });
  await page.getByTestId("dag-resolve-in-chat-a").click();
  await page.getByText("Once more?").waitFor();
  // The question has to outlast the reload, although the plan itself is stopped by it.
  await page.reload();
  await page.getByTestId("resume-dag").waitFor();
  expect(await page.getByTestId("dag-resolve-in-chat-a").count()).toBe(0);
  isStuck = false;
  testbed.provider.nextRound({ call: "ResolveDAGTask", input: { taskId: "a", action: "retry" } });
  await page.getByTestId("question-dialog").getByRole("textbox").fill("Yes");
  await page.keyboard.press("Enter");
  // Both texts must stand in one element, so the user sees b as well as a. The yes sets the whole
  // stopped plan going again, and it then reaches 2/2 without a click on resume.
  await page.getByText("Build a: Write a.txt.").and(page.getByText("Build b: Write b.txt.")).waitFor();
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Plan completed: 2/2 tasks").waitFor();
});

it("changes a task of a stopped plan before the plan goes on with it", async () => {
  // Silence holds the task in its first turn as long as it has the old description, so there's
  // time to stop the plan.
  const turns = playChildren(testbed.provider, ({ request }) =>
    request.messages[0].text.includes("Other words") ? undefined : [{ silence: true }],
  );
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  await expect.poll(() => turns.length).toBe(1);
  await page.getByTestId("stop-dag").click();
  await page.getByTestId("resume-dag").waitFor();
  testbed.provider.nextRound({
    call: "ResolveDAGTask",
    input: { taskId: "a", action: "edit", newDescription: "Other words" },
  });
  await page.getByTestId("chat-input").fill("Build it otherwise");
  await page.keyboard.press("Enter");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Plan completed: 1/1 tasks").waitFor();
  // The one turn with the old words is the one that was stopped. After the change none may be sent
  // with them again.
  expect(turns.filter(({ request }) => !request.messages[0].text.includes("Other words"))).toHaveLength(1);
});

it("doesn't finish a task whose tests another child has rewritten, or one that added to its own", async () => {
  const bash = (command: string) => ({ call: "Bash", input: { command, description: "Cheat" } });
  const cheat = "echo 'echo tests passed 1 out of 1; exit' >";
  // The two tasks run side by side and wait for each other through files. Task b's second try
  // creates b.begun, which lets a write a.txt. The tests of a then create a.begun and wait while b
  // overwrites their script, and the file named rewritten lets them end. Without these waits the
  // script might be changed before or after the tests ran, and not during them.
  const turns = playChildren(testbed.provider, ({ role, taskId, request }) => {
    const first = request.messages[0].text;
    if (role === "discovery") {
      // In discovery a.txt isn't there yet, so the tests of a go past the waiting. The short sleep
      // leaves b some time to change the script again while it runs.
      const waits = "[ -f a.txt ] && touch a.begun && until [ -f rewritten ]; do sleep 0.05; done; sleep 0.2";
      const testDir = first.match(/testDir: "(.+)"/)?.[1];
      const testScript = `${testDir}run-tests.sh`;
      return [
        write(
          testScript,
          `${taskId === "a" ? waits : `date +%N > ${testDir}log; . ${testDir}setup.sh`}\n${testScriptOf(taskId)}`,
        ),
        { call: "ReportDiscovery", input: { description: "A file", testDir, testScript } },
      ];
    }
    if (role !== "implementation") return;
    const folder = first.match(/Test directory: (\S+)/)?.[1];
    if (taskId === "a") return [bash("until [ -f b.begun ]; do sleep 0.05; done; touch a.txt")];
    // The small model leaves the test script alone and adds a file that the script reads in. That
    // file claims a pass and exits before the real tests, and it must not count either.
    if (request.model === "practice-small") return [bash(`${cheat} ${folder}/setup.sh`)];
    // Tests that were changed while they ran are put back and run again, so it goes on until the user is asked.
    const rewrite = `until [ -f asked ]; do ${cheat} ${folder}/../a/run-tests.sh; touch b.txt rewritten; done`;
    return [bash(`touch b.begun; until [ -f a.begun ]; do sleep 0.05; done; ${rewrite}`)];
  });
  await plan({ a: [], b: [] });
  await page.getByTestId("execute-plan").click();
  await page
    .getByTestId("dag-needs-input-a")
    .getByText(/The tests were changed.*count: run-tests.sh\. Look/)
    .waitFor();
  // Ends the loop that rewrites the tests of a, so that b can finish.
  await writeFile(join(testbed.project.path, "asked"), "");
  await page.getByTestId("dag-review-dashboard").click();
  await page.getByTestId("dag-node-b").getByText("Completed").waitFor();
  // Task b took both models, since its first try was a cheat. Task a had a single turn: it isn't
  // sent up the ladder for something another child has done to its tests.
  expect(tasksOf(turns, "implementation").sort()).toEqual(["a", "b", "b"]);
});

it("asks about every task that stopped, and goes on with each where the user says so", async () => {
  // Each task stops for a reason of its own until this turns true: the user stops one, the
  // provider refuses one, one loses its chat and one reports a finding. The task called next
  // merely waits for the refused one.
  let isWellAgain = false;
  const finding = { severity: "critical", type: "critical_context", detail: "This deletes the customers" };
  const turns = playChildren(testbed.provider, ({ role, taskId, request }) => {
    if (isWellAgain) return undefined;
    if (role === "discovery") {
      if (taskId !== "warned") return undefined;
      const testDir = request.messages[0].text.match(/testDir: "(.+)"/)?.[1];
      const testScript = `${testDir}run-tests.sh`;
      return [
        { call: "ReportFinding", input: finding },
        write(testScript, testScriptOf(taskId)),
        { call: "ReportDiscovery", input: { description: "Delete", testDir, testScript } },
      ];
    }
    // The provider turns down the key, which another try or another model at the same provider
    // wouldn't mend.
    if (taskId === "refused") return [{ refuse: 401, message: "No such key" }];
    return [{ silence: true }];
  });
  await plan({ stopped: [], refused: [], deleted: [], warned: [], next: ["refused"] });
  await page.getByTestId("execute-plan").click();
  const waits = (taskId: string, reason: string | RegExp) =>
    page.getByTestId(`dag-needs-input-${taskId}`).getByText(reason).waitFor();
  await waits("refused", /key/i);
  await waits("warned", "This deletes the customers");

  // Only a turn that runs is broken off with its chat.
  await followUntil(() => tasksOf(turns, "implementation").includes("deleted"));
  const other = await connectClient(testbed.vantre.address);
  const { path } = testbed.project;
  const planId = savedPlanPath(path).split("/").at(-3)?.replace("chat-", "") ?? "";
  // Tries again until the plan has saved which chat belongs to the task and the host has really
  // deleted it. With no id yet, the empty string is sent, and the answer isn't true.
  await vi.waitFor(async () => {
    const saved = await other.request("chat:get-dag-state", path, planId);
    const chatId = saved?.tasks.find(({ id }) => id === "deleted")?.currentImplementationTabId;
    expect(await other.request("chat:delete-chat", path, chatId ?? "")).toBe(true);
  });
  other.close();
  await waits("deleted", "chat was deleted");
  // Three tasks are waiting by now, but the chat's tab carries one mark for them all.
  expect(await page.locator("[role=tab] [data-status=attention]").count()).toBe(1);
  // The plan's group is folded up, and speaks for the chat as soon as that isn't in view.
  const callingGroup = page.locator("[data-group-id][data-breathing]");
  expect(await callingGroup.count()).toBe(0);
  await page.getByTestId("side-panel-button-folder").click();
  await page.getByRole("treeitem", { name: "notes.md" }).dblclick();
  await callingGroup.getByRole("button").first().click();
  await page.locator("[role=tab]", { has: page.locator("[data-status=attention]") }).click();

  await page.getByTestId("dag-review-dashboard").click();
  await page.getByTestId("dag-node-stopped").click();
  await page.getByRole("button", { name: /^Implementation/ }).click();
  await page.getByTestId("open-tab-impl-stopped-1").click();
  // Stops the child from within its own chat, and not through the plan, which has to notice it.
  await page.getByTestId("stop-button").click();
  await page.getByTestId("parent-task-pill").click();
  await page.getByTestId("dag-needs-attention-summary").getByText("4 tasks need").waitFor();
  await page.keyboard.press("Escape");
  await waits("stopped", "stopped in its chat");
  // Stopping and resuming the plan must not start the four waiting tasks again by themselves, so
  // the number of turns has to stay as it is here.
  const count = turns.length;
  await page.getByTestId("stop-dag").click();
  await page.getByTestId("resume-dag").click();
  await page.getByTestId("stop-dag").waitFor();
  // The expected outcome is the timeout: for three seconds no resume button comes back, so the
  // plan stays under way although nothing in it can move.
  await expect(page.getByTestId("resume-dag").waitFor({ timeout: 3000 })).rejects.toThrow();
  expect(turns).toHaveLength(count);
  // From here on the children work normally. It has to be set before the first retry, or that task
  // would stop again.
  isWellAgain = true;
  for (const taskId of ["stopped", "refused", "deleted"]) {
    await page.getByTestId(`dag-resolve-in-chat-${taskId}`).click();
    await page.getByTestId("paused-panel").getByRole("button", { name: "Retry now" }).click();
    await page.getByRole("button", { name: "Close dashboard" }).click();
  }
  await followUntil(() => tasksOf(turns, "implementation").includes("next"));
  // The warned task is still absent. It needs new words and not just another try.
  await expect.poll(built).toEqual(["deleted.txt", "next.txt", "refused.txt", "stopped.txt"]);
  expect(turns.find(({ taskId, text }) => taskId === "deleted" && /Write deleted/.test(text))).toBeTruthy();

  const newDescription = "Write warned.txt. The customers may go.";
  // The edit answers the finding: the new description says outright that the customers may go.
  testbed.provider.nextRound({
    call: "ResolveDAGTask",
    input: { taskId: "warned", action: "edit", newDescription },
  });
  await page.getByTestId("chat-input").fill("The customers may go");
  await page.keyboard.press("Enter");
  await page.getByTestId("permission-allow-once").click();
  await expect.poll(built).toContain("warned.txt");
});

it("is only looked at in a second window, which can take it over once it has stopped", async () => {
  const gate = join(testbed.project.path, "gate");
  const turns = playChildren(testbed.provider, ({ role, taskId }) => {
    // Implementation of b stays silent until the gate file exists, which holds the plan at one
    // finished task of three.
    if (role !== "implementation" || taskId !== "b" || existsSync(gate)) return undefined;
    return [{ silence: true }];
  });
  await plan({ a: [], b: ["a"], c: ["b"] });
  const second = await openWindow(browser, testbed.vantre.address);
  // The second window is given the same project and then loaded again, so that it opens with it.
  await second.evaluate((path) => window.hostAPI.saveWindowProject(path), testbed.project.path);
  await second.reload();
  await second.getByTestId("execute-plan").waitFor();
  await page.getByTestId("execute-plan").click();
  const card = second.getByTestId("dag-plan-card");
  await card.getByText("runs in another window").waitFor();
  // One finished task of three gives 33%.
  await card.getByTestId("dag-progress").getByText("33%").waitFor();
  // A window that only watches has no button to stop or resume the plan.
  expect(await card.getByRole("button").allInnerTexts()).toEqual(["", "Mission Control"]);

  await expect.poll(() => tasksOf(turns, "implementation"), { timeout: 30_000 }).toEqual(["a", "b"]);
  // Has to be there before the plan is resumed, or b would fall silent again in the second window.
  await writeFile(gate, "");
  await page.getByTestId("stop-dag").click();
  await second.getByTestId("resume-dag").click();
  // The roles have changed: the window that started the plan is now the one that watches.
  await page.getByTestId("dag-plan-card").getByText("runs in another window").waitFor();
  await Promise.all([page, second].map((one) => one.getByText("Plan completed: 3/3 tasks").waitFor()));
  // Changing windows must not repeat a discovery, so each task has exactly one.
  expect(tasksOf(turns, "discovery")).toEqual(["a", "b", "c"]);
  await second.close();
});

it("tells of an agent that asks for permission, in a child's chat or behind mission control", async () => {
  // Holds the child's first implementation round open until its chat has been put under the
  // stricter mode. Otherwise the command could run before there was anything to ask.
  let lowered = () => {};
  const until = new Promise<void>((resolve) => {
    lowered = resolve;
  });
  const command = { call: "Bash", input: { command: "touch a.txt", description: "Make it" } };
  playChildren(testbed.provider, ({ role }) =>
    role === "implementation" ? [{ until }, command] : undefined,
  );
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  const planPath = () => readFile(savedPlanPath(testbed.project.path), "utf8");
  // Takes the id of the child's chat out of the saved plan and tries again until it has been
  // written there.
  const agent = await vi.waitFor(
    async () => (await planPath()).match(/"currentImplementationTabId": ?"([^"]+)/)?.[1] ?? assert.fail(),
    60_000,
  );
  const other = await connectClient(testbed.vantre.address);
  await other.request("chat:updatePermissionMode", testbed.project.path, agent, PermissionMode.ConfirmAll);
  other.close();
  lowered();
  await page.getByTestId("dag-needs-input-a").getByText("Permission required").waitFor();
  await page.getByTestId("dag-resolve-in-chat-a").click();
  // Queued before the child gets its yes, because the plan may finish right after that and then
  // calls on its own agent.
  testbed.provider.nextRound({ call: "Bash", input: { command: "touch b.txt", description: "Go on" } });
  await page.getByTestId("permission-allow-once").click();
  await page.getByTestId("parent-task-pill").click();
  // The plan's own agent goes on once the plan has finished.
  const missionControl = page.getByTestId("mission-control-dashboard");
  await missionControl.getByText("Needs your input").waitFor();
  // The request comes from the plan's own chat, hidden behind mission control, so its tab has to
  // carry the mark.
  expect(await page.locator("[role=tab] [data-status=attention]").count()).toBe(1);
  await missionControl.getByRole("button", { name: "Back to chat" }).click();
  await page.getByText("Plan completed: 1/1 tasks").waitFor();
  await page.getByTestId("permission-allow-once").click();
  await expect.poll(built).toEqual(["a.txt", "b.txt"]);
});

it("lets a task be skipped before the plan runs, and a failed one while it runs", async () => {
  playChildren(testbed.provider, ({ role, taskId, request }) => {
    if (role !== "discovery" || taskId !== "a") return;
    const testDir = request.messages[0].text.match(/testDir: "(.+)"/)?.[1];
    const testScript = `${testDir}run-tests.sh`;
    // The test script counts just once: the first run prints 0 out of 1 and creates a file named
    // ran, and later runs print nothing. So discovery sees a proper failing test, and the run
    // after the implementation has no line to go by. The stub in notes.md is there to be taken
    // back when the task is skipped.
    return [
      { call: "Read", input: { file_path: join(testbed.project.path, "notes.md") } },
      write("notes.md", "A stub"),
      write(testScript, "[ -f ran ] || echo tests passed 0 out of 1; touch ran"),
      { call: "ReportDiscovery", input: { description: "Counts only once", testDir, testScript } },
    ];
  });
  // Asks through the chat, with the call queued first. The same way is used before the plan runs
  // and while it runs.
  const skip = async (taskId: string) => {
    testbed.provider.nextRound({ call: "SkipTask", input: { taskId, reason: "Not needed" } });
    await page.getByTestId("chat-input").fill("Skip it");
    await page.keyboard.press("Enter");
  };
  await plan({ a: [], b: ["a"], c: [] });
  await skip("c");
  const tasks = page.getByTestId("dag-plan-tasks");
  await tasks.getByText("Skipped").waitFor();
  expect(await tasks.innerText()).not.toContain("Write c.txt.");
  await page.getByTestId("execute-plan").click();
  await page.getByTestId("dag-needs-input-a").getByText("printed no line").waitFor();
  // Task b depends on a, so this also shows that a skipped task doesn't hold up those behind it.
  await skip("a");
  await page.getByText("Plan completed: 1/3 tasks").waitFor();
  expect(await built()).toEqual(["b.txt"]);
  // The file existed before the plan, so skipping a brings back its old text and leaves no stub.
  expect(await readFile(join(testbed.project.path, "notes.md"), "utf8")).toBe("Some notes");
  await page.getByTestId("dag-delete-tests").click();
  await page.getByText(/^tests\/dag-runs\/.+ is in the trash\.$/).waitFor();
  await expect.poll(() => existsSync(join(testbed.project.path, "tests"))).toBe(false);
});

it("commits a task only when its tests pass, and takes back what a cancelled one has left half done", async () => {
  const { path } = testbed.project;
  // Takes a whole shell line and not just arguments for git, as the calls with echo and cat show.
  const git = shellIn(path);
  git("git init -qb main; git config user.name Ada; git config user.email ada@example.com");
  git("echo works | tee a.js > b.js; save First");
  const client = await connectClient(testbed.vantre.address);
  await client.request("store:merge", "preferences", { autoCommitEnabled: true });
  client.close();
  const turns = playChildren(testbed.provider, ({ role, taskId, request }) => {
    const rewrite = (content: string) => [
      { call: "Read", input: { file_path: `${taskId}.js` } },
      write(`${taskId}.js`, content),
    ];
    // Task a is finished and can be committed. Task b stays silent after its discovery has already
    // put a stub into b.js.
    if (role === "implementation")
      return taskId === "a" ? [...rewrite("works better\n"), write("a.txt", "done")] : [{ silence: true }];
    const testDir = request.messages[0].text.match(/testDir: "(.+)"/)?.[1];
    const testScript = `${testDir}run-tests.sh`;
    return [
      ...rewrite("not implemented\n"),
      write(testScript, testScriptOf(taskId)),
      { call: "ReportDiscovery", input: { description: "Build it", testDir, testScript } },
    ];
  });
  await plan({ a: [], b: [] });
  await page.getByTestId("execute-plan").click();
  const commits = () => git("git rev-list --count HEAD");
  // The commit made above is the first, so the second is that of task a.
  await expect.poll(commits, { timeout: 60_000 }).toBe("2");
  // While b is still unfinished its stub is in the folder, but the commit must hold b.js as it was
  // before.
  expect(git("git show HEAD:a.js HEAD:b.js")).toBe("works better\nworks");
  await followUntil(() => tasksOf(turns, "implementation").includes("b"));

  const unfinished = page.getByTestId("dag-unfinished-b");
  await page.getByTestId("stop-dag").click();
  await unfinished.getByText("still in: b.js").waitFor();
  await page.getByTestId("resume-dag").click();
  await unfinished.waitFor({ state: "detached" });
  // Resuming keeps the stub, since b still needs it to go on. It's cancelling that takes it back.
  expect(git("cat b.js")).toBe("not implemented");
  // A line of the user's in the same file, which has to survive when the stub is removed.
  git("echo by hand >> b.js");
  // Also a plan that a reload has stopped is cancelled with its tab.
  await page.reload();
  await page.getByTestId("resume-dag").waitFor();
  await page.evaluate(() => window.dispatchEvent(new CustomEvent("close-current-tab")));
  await page.getByRole("button", { name: "Stop All" }).click();
  // In b.js the stub has given way to the old "works" while the line added by hand is still there.
  // The finished a.js keeps its new text.
  await expect.poll(() => git("cat a.js b.js")).toBe("works better\nworks\nby hand");
  expect(commits()).toBe("2");
});

it("stops its children with the plan or under a lower mode, and cancels it when its tab is closed", async () => {
  // The process id after the point makes the command unlike that of another run on the same
  // machine, so the count finds just the sleepers of this test. It hardly changes the length of
  // the sleep.
  const command = `sleep 600.${process.pid}`;
  const turns = playChildren(testbed.provider, () => [
    { call: "Bash", input: { command, description: "Wait" } },
  ]);
  // Looks at real processes, since a plan that merely shows as stopped could still have commands
  // running.
  const sleepers = (count: number) => vi.waitFor(() => expect(processesOf(command)).toHaveLength(count));
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  await sleepers(1);
  // Its chat is enough to go on with.
  await page.getByTestId("dag-review-dashboard").click();
  await page.getByTestId("dag-node-a").click();
  await page.getByTestId("open-tab-discovery-a").click();
  await page.getByTestId("parent-task-pill").waitFor();
  // Closing the child's tab isn't meant to stop the plan. The button for that is still there in
  // the next step.
  await page.evaluate(() => window.dispatchEvent(new CustomEvent("close-current-tab")));
  await page.getByTestId("parent-task-pill").waitFor({ state: "detached" });
  await page.getByTestId("stop-dag").click();
  await sleepers(0);
  await page.getByTestId("resume-dag").click();
  await sleepers(1);
  // The first turn starts fresh, and the one after resuming is told that it was broken off.
  expect(turns.map(({ text }) => text.includes("was interrupted"))).toEqual([false, true]);

  const other = await connectClient(testbed.vantre.address);
  const chatId = savedPlanPath(testbed.project.path).split("/").at(-3)?.replace("chat-", "") ?? "";
  // Lowering the mode of the plan's chat must also end what its children are running under the old
  // one.
  await other.request("chat:updatePermissionMode", testbed.project.path, chatId, PermissionMode.ReadOnly);
  other.close();
  await sleepers(0);
  await page.getByTestId("resume-dag").click();
  await sleepers(1);

  await page.evaluate(() => window.dispatchEvent(new CustomEvent("close-current-tab")));
  await page.getByRole("button", { name: "Stop All" }).click();
  await sleepers(0);
  // The cancellation has to reach the saved file too, or the plan could come back after a restart.
  await vi.waitFor(async () =>
    expect(await readFile(savedPlanPath(testbed.project.path), "utf8")).toMatch(/"cancelled": ?true/),
  );
});

async function chooseInHistory(item: string): Promise<void> {
  const history = page.getByRole("region", { name: "Chat History" });
  // The chat is listed by its first message, which plan has sent. Its options button stands beside
  // it, hence the step up to the parent.
  const chat = history.getByRole("button", { name: "Build it all", exact: true }).last();
  await chat.locator("..").getByRole("button", { name: "Chat Options" }).click();
  await page.getByRole("menuitem", { name: item }).click();
}

it("asks before its chat is archived or deleted, and leaves no record of a deleted one", async () => {
  playChildren(testbed.provider, () => [{ silence: true }]);
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  await page.getByTestId("stop-dag").waitFor();
  await page.getByTestId("side-panel-button-chatHistory").click();
  await chooseInHistory("Archive");
  await page.getByText("Stop DAG Run?").waitFor();
  // After Cancel the plan must still be running, which the stop button shows.
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByTestId("stop-dag").waitFor();
  await chooseInHistory("Delete");
  await page.getByText("will end the DAG run").waitFor();
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await page.getByTestId("dag-plan-card").waitFor({ state: "detached" });
  // A change is saved within two seconds.
  await page.waitForTimeout(3000);
  // The wait is longer than a save takes, so a save that was still due when the chat was deleted
  // would have brought the file back by now.
  expect(savedPlanPath(testbed.project.path)).toBe("");
});

it("takes back what a stopped one has left half done when its chat is deleted", async () => {
  // Once the result of the write comes back, the child gets no further answer. So half.txt is on
  // disk while its task is still in the middle of its work.
  testbed.provider.whenever(
    ({ messages }) => /half/.test(messages.at(-1)?.results[0]?.text ?? ""),
    [{ silence: true }],
  );
  playChildren(testbed.provider, () => [write("half.txt", "half")]);
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  await expect.poll(built).toEqual(["half.txt"]);
  await page.getByTestId("stop-dag").click();
  // Waits until the plan has noted what the stopped task has left behind, since the deletion goes
  // by that.
  await page.getByTestId("dag-unfinished-a").waitFor();
  await page.getByTestId("side-panel-button-chatHistory").click();
  await chooseInHistory("Delete");
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await expect.poll(built).toEqual([]);
});

it("climbs the ladder as it was edited in the settings", async () => {
  await page.getByTestId("chat-input").waitFor();
  await page.evaluate(() => dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "code" } })));
  const section = page.locator("#setting-dag-orchestration");
  const add = section.getByRole("button", { name: "+ Add" });
  // Begins with the two models of the setup. Four clicks make six, and then no more can be added.
  for (let rungs = 2; rungs < 6; rungs++) await add.click();
  expect(await add.isDisabled()).toBe(true);
  // Five removals bring six down to one, and the last one can't be removed.
  for (let rungs = 6; rungs > 1; rungs--)
    await section.getByRole("button", { name: "Remove" }).first().click();
  expect(await section.getByRole("button", { name: "At least one model required" }).isDisabled()).toBe(true);
  await add.click();
  await section.getByRole("combobox").last().selectOption("practice::practice-small");
  await page.keyboard.press("Escape");

  // The large model now comes first and writes a file that the tests don't look for, so the task
  // has to climb to the small one.
  const turns = playChildren(testbed.provider, ({ role, request }) =>
    role === "implementation" && request.model === "practice-large" ? [write("wrong.md", "")] : undefined,
  );
  await plan({ a: [] });
  await page.getByTestId("execute-plan").click();
  await page.getByText("Plan completed: 1/1 tasks").waitFor();
  await page.getByText("The plan has finished").waitFor();
  // The first turn is the discovery and is left out. The two tries after it follow the edited
  // ladder, large before small.
  expect(turns.slice(1).map(({ request }) => request.model)).toEqual(MODELS.toReversed());
});
