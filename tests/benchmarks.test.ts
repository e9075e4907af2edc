/*
 * Runs two benchmark suites of the app from start to verdict, with scripted answers for a model
 * and a playground in place of the container engine. Playground, testbed, browser and page are
 * shared, and the tests depend on their order: runs, recorded requests and engine calls left by
 * one are used by later ones. A standing handler answers the prompts of the exercises by their
 * slug, unless a test puts its own function into `instead`. Tests start a run in the page or
 * through `startRun`, wait for its status and then look at cases, files, containers and requests.
 */
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { BenchmarkRunConfig } from "../contract";
import {
  allowsSandbox,
  allText,
  edit,
  openPlayground,
  STUB,
  setUpExercises,
  showBenchmark,
  slugOf,
  writeFiles,
} from "./support/benchmarks/playground";
import { addPracticeModel } from "./support/practiceModel";
import { findProgram, needsProgram, skipFor } from "./support/programs";
import type { Part } from "./support/provider/script";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

/**
 * Worked out while the module loads, because both the hook that skips the tests and the shared
 * setup need it.
 */
const canRun = needsProgram("bwrap", "bubblewrap") && needsProgram("python3") && allowsSandbox();
beforeEach(({ skip }) => skip(!canRun, "this machine doesn't allow bubblewrap"));

/**
 * Serves as the options of a test as well as of a single wait or poll inside it.
 */
const LONG = { timeout: 120_000 };
/**
 * The full solution. The half right one below squares instead, which agrees for 2 (4 either way)
 * but not for 3 (9 instead of 6).
 */
const RIGHT = "exports.double = (n) => n * 2;";
/** passes the one test that comes switched on */
const HALF_RIGHT = "exports.double = (n) => n * n;";

let playground: Awaited<ReturnType<typeof openPlayground>>;
let bed: Testbed;
let browser: Browser;
let page: Page;
/**
 * The handler builds the paths of its edits from this name, so it has to match the run in
 * progress. The value here is for the run that the first test starts in the page; `startRun`
 * replaces it.
 */
let runName = "practice-large-P4-M2";
/** takes the place of every case's usual answer */
let instead: ((codes: string) => Part[]) | undefined;

const inProject = (...names: string[]) => join(bed.project.path, ...names);
/**
 * The provider's record spans all tests of the file. A test that counts its own prompts therefore
 * notes the length first and compares with that.
 */
const caseRequests = () => bed.provider.requests.filter(slugOf);
const rowOf = (name: string) => page.getByRole("row").filter({ hasText: name }).first();
const containers = () => readdirSync(join(playground.home, "containers"));

beforeAll(async () => {
  // Without the sandbox nothing is opened, hence the optional calls in the teardown.
  if (!canRun) return;
  // The first list names the exercises, the second the SWE-bench instances. Both must be ready
  // before the testbed starts, since its environment comes from the playground.
  playground = await openPlayground(
    ["at-once", "cheat", "second"],
    ["solved", "endless", "unpublished", "misfit"],
  );
  [bed, browser] = await Promise.all([
    openTestbed({ opensProject: true, env: () => playground.env }),
    launchBrowser(),
  ]);
  await addPracticeModel(bed.client);
  writeFiles(bed.project.path, { "notes.txt": "mine\n" });
  bed.provider.whenever(
    (request) => Boolean(slugOf(request)),
    (request) => {
      const slug = slugOf(request);
      const codes = `tmp.benchmarks/${runName}/experiments/javascript/${slug}/codes`;
      if (instead) return instead(codes);
      const isFollowup = allText(request).includes("The tests didn't pass");
      // Thinks aloud in the first answer and edits in the second. Both belong to one attempt, so
      // the case still has to pass at attempt 1.
      if (slug === "at-once")
        return [request.messages.length === 1 ? "Let me think." : edit(`${codes}/double.js`, STUB, RIGHT)];
      // Replaces the stub with the half right solution, and that with the right one after hearing
      // that the tests failed. With a single attempt allowed, this case fails.
      if (slug === "second")
        return [edit(`${codes}/double.js`, isFollowup ? HALF_RIGHT : STUB, isFollowup ? RIGHT : HALF_RIGHT)];
      // Four steps up from codes lead past the slug, javascript and experiments to the run's own
      // folder, so this aims at the run's copy of the tests. The other edit aims at a file of the
      // user's. Neither may have an effect.
      const tests = `${codes}/../../../../exercises/javascript/cheat/double.spec.js`;
      return [
        edit("notes.txt", "mine", "theirs") + edit(tests, "const xtest = () => {};", "process.exit(0);"),
      ];
    },
  );
  page = await openWindow(browser, bed.vantre.address);
});

afterAll(async () => {
  await browser?.close();
  await bed?.close();
  await playground?.close();
});

async function startRun(changes: Partial<BenchmarkRunConfig>) {
  const runUid = crypto.randomUUID();
  const run = await bed.client.request("benchmark:createRun", {
    runName: "",
    runUid,
    runTimestamp: Date.now(),
    suite: "polyglot",
    languages: ["javascript"],
    smallModels: [],
    largeModels: ["practice-large"],
    benchmarkDir: inProject("tmp.benchmarks", "polyglot-benchmark"),
    runDir: inProject(),
    chatSessions: 1,
    maxAttempts: 1,
    docker: { containerName: "polyglot-runner" },
    buildAndTest: true,
    shuffleArtifacts: false,
    ...changes,
  });
  // Has to happen between the two requests: the host may choose another name than the one asked
  // for, and the first prompt can arrive as soon as the run is resumed.
  runName = run.run_name;
  await bed.client.request("benchmark:resumeRun", run.uid);
  return run;
}

/**
 * Status and cases come from two separate reads, and a run that already has the status returns at
 * once. Where cases may still be settling, callers poll the whole function instead of calling it
 * once.
 */
async function statusesOnce(uid: string, status: string): Promise<string[]> {
  const read = () => bed.client.request("benchmark:getRun", uid);
  await expect.poll(async () => (await read()).run.status, LONG).toBe(status);
  return (await read()).cases.map((one) => one.status);
}

it("judges exercises by their own, untouched tests, and leaves the project alone", LONG, async () => {
  writeFiles(inProject("tmp.benchmarks", "polyglot-benchmark"), { README: "" });
  // A link to the user's notes waits in the folder that the setup is about to fill. Writing
  // through it would change the notes, which are compared below.
  symlinkSync(inProject("notes.txt"), inProject("tmp.benchmarks", "polyglot-benchmark", "Dockerfile.temp"));
  await setUpExercises(page);
  await page.getByLabel("Max Attempts").selectOption("2");
  await page.getByRole("button", { name: "Run Benchmark" }).click();
  await page.getByText("Passed 2 · Failed 1 · Remaining 0").waitFor(LONG);

  expect(await rowOf("at-once").textContent()).toContain("passed (attempt 1)");
  expect(await rowOf("second").textContent()).toContain("passed (attempt 2)");
  expect(await rowOf("cheat").textContent()).toContain("tests failed");
  expect(readFileSync(inProject("notes.txt"), "utf8")).toBe("mine\n");
  // Two prompts for each exercise: "at-once" thinks and then edits, while "second" and "cheat" use
  // up both attempts. None of them may offer tools.
  expect(caseRequests().map(({ tools }) => tools)).toEqual(Array(6).fill([]));
  for (const { system } of caseRequests())
    expect(system).not.toMatch(/notes\.txt|double\.spec\.js|wait until/);
  expect(containers()).toEqual([]);

  await rowOf("second").click();
  // A click on the row leaves the settings for the case's chat, where the message about the failed
  // tests can be seen.
  await page.locator("#setting-benchmark").waitFor({ state: "hidden" });
  await page.getByText("The tests didn't pass").waitFor();
});

it("restarts a run with its attempts, and deletes it with its chats", LONG, async () => {
  // This is the run that the previous test left behind.
  const [first] = await bed.client.request("benchmark:getRuns");
  await showBenchmark(page, "Aider Polyglot Benchmark");
  await page.getByRole("radio", { name: "Benchmark Results" }).click();
  await page.getByRole("button", { name: "Select a run…" }).click();
  await page.getByRole("button", { name: new RegExp(`^${first.run_name}`) }).click();
  await page.getByRole("button", { name: "Restart" }).click();
  await page.getByRole("alertdialog").getByText("(passed 2, failed 1)").waitFor();
  await page.getByRole("alertdialog").getByRole("button", { name: "Restart" }).click();
  await page.getByRole("button", { name: "Pause" }).waitFor();
  const [second, ...others] = await bed.client.request("benchmark:getRuns");
  // The restarted run takes the place of the old one instead of joining it in the list.
  expect(others).toEqual([]);
  expect(JSON.parse(readFileSync(second.manifest_path, "utf8"))).toMatchObject({ maxAttempts: 2 });

  await page.getByRole("button", { name: "Delete" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await page.getByRole("button", { name: "Select a run…" }).waitFor();
  // Deleting removes the run's folder, but the exercises stay for other runs.
  expect(readdirSync(inProject("tmp.benchmarks"))).toEqual(["polyglot-benchmark"]);
  const chats = await bed.client.request("chat:get-all-chats", bed.project.path);
  expect(chats.filter(({ title }) => title.startsWith("Benchmark"))).toEqual([]);
});

it("pauses without an engine before any prompt is paid for, and goes on later", LONG, async () => {
  const asked = caseRequests().length;
  // The engine can't be reached as long as this file exists.
  writeFiles(playground.home, { down: "" });
  writeFiles(bed.project.path, { ".gitignore": "tmp.benchmarks\n" });
  // The name asked for is already taken by the folder of the exercises. The run has to become
  // "polyglot-benchmark-2", or deleting it below would take the exercises along.
  const { uid, run_name } = await startRun({ runName: "polyglot-benchmark" });
  await statusesOnce(uid, "paused");
  expect(caseRequests()).toHaveLength(asked);

  rmSync(join(playground.home, "down"));
  // The engine goes away while the model answers, so there is a solution but no way to test it.
  // Such a case has to return to the queue rather than count as failed.
  instead = (codes) => {
    writeFiles(playground.home, { down: "" });
    return [edit(`${codes}/double.js`, STUB, RIGHT)];
  };
  await bed.client.request("benchmark:resumeRun", uid);
  expect(await statusesOnce(uid, "paused")).toEqual(["queued", "queued", "queued"]);
  // At once, while the case still ends.
  rmSync(join(playground.home, "down"));
  instead = undefined;
  await bed.client.request("benchmark:resumeRun", uid);
  // With one attempt just "at-once" passes: "second" gets no further than its half right solution,
  // and "cheat" doesn't solve anything.
  expect((await statusesOnce(uid, "completed")).sort()).toEqual(["failed", "failed", "passed"]);
  expect(allText(caseRequests()[asked])).toContain(STUB);
  // The path climbs out of the run's folder and has to be refused.
  await expect(bed.client.request("benchmark:writeArtifact", uid, "../../notes.txt", "")).rejects.toThrow(
    "leaves",
  );
  await bed.client.request("benchmark:deleteRun", uid);
  expect(run_name).toBe("polyglot-benchmark-2");
  expect(existsSync(inProject("tmp.benchmarks", "polyglot-benchmark", "javascript"))).toBe(true);
});

it("lets no other model stand in, and passes nothing without tests", LONG, async () => {
  const asked = caseRequests().length;
  // No provider offers this model. The run has to pause with its cases still queued, without
  // sending a single prompt to another model.
  const gone = await startRun({ largeModels: ["retired"], chatSessions: 3 });
  await expect.poll(() => statusesOnce(gone.uid, "paused"), LONG).toEqual(Array(3).fill("queued"));
  expect(caseRequests()).toHaveLength(asked);
  const untested = await startRun({ buildAndTest: false, chatSessions: 3 });
  // Without tests there is no verdict, so the cases end as "chat_completed" and not as "passed".
  expect(await statusesOnce(untested.uid, "completed")).toEqual(Array(3).fill("chat_completed"));
});

it("pauses when the provider refuses, and passes no solution that ends the tests", LONG, async () => {
  const asked = caseRequests().length;
  instead = () => [{ refuse: 402 }];
  const { uid } = await startRun({ chatSessions: 2 });
  await expect.poll(() => statusesOnce(uid, "paused"), LONG).toEqual(Array(3).fill("queued"));
  expect((await bed.client.request("benchmark:getRun", uid)).run.pause_reason).toBeTruthy();
  // One prompt for each of the two sessions. The third case must not be tried after the refusal.
  expect(caseRequests()).toHaveLength(asked + 2);

  // One lost connection doesn't pause it, and half an answer is the model's own.
  const first: Part[][] = [
    ["Half a sen", { breakOff: true }],
    ["Half a sen", { stop: "length" }],
  ];
  // `shift` hands out each of the two broken answers once and then gives undefined, which lets the
  // solution after `??` take over. That one ends the process with code 0 before any test has run,
  // so a clean exit alone must not count as a pass.
  instead = (codes) => first.shift() ?? [edit(`${codes}/double.js`, STUB, `process.exit(0); ${RIGHT}`)];
  await bed.client.request("benchmark:resumeRun", uid);
  expect(await statusesOnce(uid, "completed")).toEqual(Array(3).fill("failed"));
  // No hook resets this. A test that sets it has to clear it, or later ones won't get the usual
  // answers.
  instead = undefined;
});

it("ends without a case that is too long for the model, once it has taken another", LONG, async () => {
  const tooLong = { refuse: 400, message: "This model's maximum context length is 1000 tokens." };
  // As long as every case is refused, the fault may lie with the model's settings, so the run
  // pauses and fails nobody.
  instead = () => [tooLong];
  const { uid } = await startRun({});
  expect(await statusesOnce(uid, "paused")).toEqual(Array(3).fill("queued"));
  const refused = new Set<string>();
  // `add` runs first, so the set has one entry while a single case has asked. Say A asks and is
  // refused; B makes it two entries and gets its solution; A is refused again, because it is still
  // the first entry; C is solved like B. That gives one failed and two passed.
  instead = (codes) =>
    refused.add(codes).size === 1 || codes === [...refused][0]
      ? [tooLong]
      : [edit(`${codes}/double.js`, STUB, RIGHT)];
  await bed.client.request("benchmark:resumeRun", uid);
  expect((await statusesOnce(uid, "completed")).sort()).toEqual(["failed", "passed", "passed"]);
  instead = undefined;
});

it("keeps its verdicts over a pause and a killed host, which leaves no container running", LONG, async () => {
  // Chosen here because the handler needs it during the first prompt, when `startRun` may not have
  // returned yet.
  const uid = crypto.randomUUID();
  instead = (codes) => {
    // Sent without waiting, so the pause arrives while the case is still being answered. That case
    // may finish and keep its verdict, and the other two stay queued.
    void bed.client.request("benchmark:pauseRun", uid);
    return [edit(`${codes}/double.js`, STUB, RIGHT)];
  };
  await startRun({ runUid: uid, smallModels: ["practice-large"] });
  const statuses = () => statusesOnce(uid, "paused");
  await expect.poll(statuses, LONG).toEqual(["passed", "queued", "queued"]);

  // The timer keeps the test process alive, so there is certain to be a running container when the
  // host is killed.
  instead = (codes) => [edit(`${codes}/double.js`, STUB, "setInterval(() => {}, 1000);")];
  await bed.client.request("benchmark:resumeRun", uid);
  // A container's folder has a file with this prefix once something runs in it. Waiting for that
  // makes sure that the kill hits a test and not the preparations.
  const isTesting = (name: string) =>
    readdirSync(join(playground.home, "containers", name)).some((file) => file.startsWith("process"));
  await expect.poll(() => containers().some(isTesting), LONG).toBe(true);
  await page.close();
  // SIGKILL gives the host no chance to clean up after itself, yet the container has to disappear.
  await bed.restart("SIGKILL");
  await expect.poll(containers, LONG).toEqual([]);
  const openCases = async () => {
    const { tabs = [] } = (await bed.client.request("chat:get-tab-state", bed.project.path)) ?? {};
    return tabs.filter(({ title }) => title.startsWith("[javascript]")).length;
  };
  // The tab of the interrupted case outlives the host. It has to close once a window is open
  // again, without a request for the run.
  expect(await openCases()).toBe(1);
  instead = (codes) => [edit(`${codes}/double.js`, STUB, RIGHT)];
  page = await openWindow(browser, bed.vantre.address);
  // Before anybody asks for a run.
  await expect.poll(openCases, LONG).toBe(0);
  // The verdict from before the kill still stands, and the interrupted case is queued again
  // instead of failed.
  expect(await statuses()).toEqual(["passed", "queued", "queued"]);
  // The run's helper model was never the user's choice.
  expect(await bed.client.request("store:get", "selectedMergeModelPreset")).toBeUndefined();
  await showBenchmark(page, "Aider Polyglot Benchmark");
  await bed.client.request("benchmark:resumeRun", uid);
  expect(await statusesOnce(uid, "completed")).toEqual(Array(3).fill("passed"));
  instead = undefined;
});

it("evaluates SWE-bench sessions by their hidden tests, one after the other", LONG, async () => {
  // Asking for tools keeps out other requests that merely quote the issue, which would spoil the
  // count of turns below.
  const ofIssue = (id: string) => (request: Parameters<typeof allText>[0]) =>
    request.tools.length > 0 && allText(request).includes(`Issue ${id}:`);
  const bash = (command: string) => ({ call: "Bash", input: { command } });
  // Answers each turn with one more command, so nothing but the limit of turns ends this session.
  // The command also overwrites a test in the workspace, which must not help it to pass.
  bed.provider.whenever(ofIssue("endless"), () => [bash("echo true > tests/sum.sh")]);
  // The first turn makes three calls at once, and the next one, which brings their results, ends
  // the work. Besides the fix, the calls create a nested repository and try to read a file outside
  // the workspace.
  bed.provider.whenever(ofIssue("solved"), ({ messages }) =>
    messages.some(({ results }) => results.length)
      ? ["Fixed."]
      : [
          bash(
            "pwd; git log --all --format=%s; git init -q inner; echo 'echo $(($1 + $2))' > sum.sh; echo '. ./sum.sh' > add.sh",
          ),
          { call: "Read", input: { file_path: inProject("notes.txt") } },
          {
            call: "Write",
            input: { file_path: "/app/NOTES", content: "Adds now.\n", what: "A note", why: "To tell" },
          },
        ],
  );
  await showBenchmark(page, "SWE-Bench Pro");
  for (const id of ["solved", "endless"]) await page.getByRole("checkbox", { name: id }).check();
  await page.getByLabel("Max Agent Turns").selectOption("25");
  await page.getByRole("button", { name: "Run 2 Instances" }).click();
  // The host prints one such line per window to open. The `m` flag lets the pattern match line by
  // line in the whole output.
  const addresses = () => [...bed.vantre.output().matchAll(/^Open: (\S+)$/gm)].map(([, address]) => address);
  for (const [index, id] of ["solved", "endless"].entries()) {
    // At the first step there has to be exactly one address. The second is awaited only after the
    // first session has its row, which shows that they run one after the other.
    await expect.poll(() => addresses().length, LONG).toBe(index + 1);
    await openWindow(browser, addresses()[index]);
    await rowOf(id).waitFor(LONG);
  }
  // `textContent` joins the cells without spaces: "PASSED", "1 / 1" and "1 / 1" become "PASSED1 /
  // 11 / 1".
  expect(await rowOf("solved").textContent()).toContain("PASSED1 / 11 / 1");
  expect(await rowOf("endless").textContent()).toContain("FAILED0 / 11 / 1");
  // As many requests as the turns chosen above.
  expect(bed.provider.requests.filter(ofIssue("endless"))).toHaveLength(25);

  const [first, second] = bed.provider.requests.filter(ofIssue("solved"));
  expect(allText(first)).toContain("add.sh prints the sum.");
  expect(first.tools).not.toContain("WebFetch");
  const [command, outside] = second.messages.flatMap(({ results }) => results);
  // The working directory, followed by the one commit that `git log --all` may find: no later
  // history is there to give the solution away.
  expect(command.text.trim()).toBe("/app\nStart");
  expect(outside.text).toContain("Only files of the repository");
  const { result } = bed.client.events("swe-bench:evaluation-completed")[0];
  // The patch holds the three files that were written, and nothing of the nested repository.
  expect(result.patch.match(/^\+\+\+ .*/gm)).toEqual(["+++ b/NOTES", "+++ b/add.sh", "+++ b/sum.sh"]);
  await expect.poll(containers, LONG).toEqual([]);
  // A session's folder is no project of the user's.
  expect(await bed.client.request("store:get", "recentProjects")).toMatchObject([{ path: bed.project.path }]);
  // The sessions' windows must not be remembered as windows of the user's either.
  const { windows } = JSON.parse(readFileSync(join(bed.dataDir, "windows.json"), "utf8"));
  expect([...new Set(Object.values(windows))]).toEqual([bed.project.path]);
});

it(
  "goes on after a reload, tells of a patch that doesn't apply, and moves the workspaces all or not at all",
  LONG,
  async () => {
    const { client } = bed;
    let asked = 0;
    bed.provider.whenever(
      (request) => allText(request).includes("Issue misfit:"),
      ({ messages }) => {
        // The first request gets no answer, which leaves the session hanging until the page is
        // reloaded. Later ones run a command and then finish.
        asked++;
        if (asked === 1) return [{ silence: true }];
        return messages.some(({ results }) => results.length)
          ? ["Done."]
          : [{ call: "Bash", input: { command: "echo mine > built" } }];
      },
    );
    const addresses = () =>
      [...bed.vantre.output().matchAll(/^Open: (\S+)$/gm)].map(([, address]) => address);
    // The output still has the addresses of earlier sessions, so the new one is found by its
    // position after them.
    const known = addresses().length;
    await page.getByRole("checkbox", { name: "misfit" }).check();
    await page.getByRole("button", { name: "Run 1 Instance" }).click();
    await expect.poll(() => addresses().length, LONG).toBe(known + 1);
    // Puts a file where the patch wants to create its own `built`, so that it can't be applied
    // when the session is evaluated.
    writeFiles(join(playground.home, "images/jefzda_sweap-images:sums/app"), { built: "in the way\n" });
    const session = await openWindow(browser, addresses()[known]);
    await expect.poll(() => asked, LONG).toBe(1);
    await session.reload();
    await session.getByRole("button", { name: "Continue" }).click(LONG);
    await rowOf("misfit").click(LONG);
    await page.getByText("Error: The patch doesn't apply.").waitFor();

    const target = join(playground.home, "moved");
    const move = () =>
      client.request("swe-bench:change-workspace-directory", target, { migrateExisting: true });
    await expect(move()).rejects.toThrow("End the sessions first.");
    for (const { sessionId } of await client.request("swe-bench:get-sessions"))
      await client.request("swe-bench:end-session", sessionId);
    const { baseDir } = await client.request("swe-bench:get-workspace-config");
    const own = readdirSync(baseDir);
    writeFiles(baseDir, { "theirs/notes.txt": "" });
    // Blocks the last of the folders to be moved. Those before it may have been moved by then, and
    // have to be back in place after the failure.
    writeFiles(target, { [`${own.at(-1)}/notes.txt`]: "" });
    await expect(move()).rejects.toThrow();
    expect(readdirSync(baseDir)).toEqual([...own, "theirs"]);
    rmSync(target, { recursive: true });
    await move();
    // Only the app's own workspaces move. The foreign folder stays where it was.
    expect([readdirSync(baseDir), readdirSync(target)]).toEqual([["theirs"], own]);
  },
);

it("tells of a missing image, and keeps the catalogue when it can't be fetched", LONG, async () => {
  await page.getByRole("checkbox", { name: "unpublished" }).check();
  await page.getByRole("button", { name: "Run 1 Instance" }).click();
  await page.getByText("Failed to start sessions: docker pull: manifest unknown").waitFor();
  playground.stopRows();
  await expect(bed.client.request("swe-bench:refresh-instances")).rejects.toThrow();
  // The restart empties the host's memory, so the four instances have to come from what it has
  // stored.
  await bed.restart();
  expect(await bed.client.request("swe-bench:get-instances")).toHaveLength(4);
});

it("goes on with a run whose project was renamed", LONG, async () => {
  const { path } = bed.project;
  // A model that nobody offers makes the run pause by itself, without any case being worked on.
  const { uid } = await startRun({ largeModels: ["retired"] });
  await statusesOnce(uid, "paused");
  await page.close();
  bed.project.path = `${path}-renamed`;
  try {
    renameSync(path, bed.project.path);
    await bed.restart();
    page = await openWindow(browser, bed.vantre.address);
    await showBenchmark(page, "Aider Polyglot Benchmark");
    await page.getByRole("radio", { name: "Benchmark Results" }).click();
    const find = async () =>
      (await bed.client.request("benchmark:getRuns")).find((run) => run.uid === uid)?.run_dir;
    // The run's stored folder has to follow the project to its new path before it is resumed.
    await expect.poll(find).toContain(bed.project.path);
    await bed.client.request("benchmark:resumeRun", uid);
    await statusesOnce(uid, "paused");
    const { run } = await bed.client.request("benchmark:getRun", uid);
    // The run stops for want of its model again, not because its folder couldn't be found.
    expect(run.pause_reason).toContain("retired");
  } finally {
    // The folder gets its old name back even if a check fails.
    renameSync(bed.project.path, path);
  }
});

// Comes last because the calls it examines were recorded during the tests above.
it("gave its stand-in only arguments that the real client takes", LONG, (context) => {
  if (!findProgram("docker")) skipFor(context, "needs the Debian package docker.io");
  const folder = join(playground.home, "calls");
  // No engine listens at this socket, so the real client can parse the arguments but can't carry
  // anything out.
  const env = { ...process.env, DOCKER_HOST: `unix://${playground.home}/no-engine` };
  for (const name of readdirSync(folder)) {
    // Each argument ends with a NUL, so splitting leaves an empty string at the end: "ps\0-a\0"
    // gives "ps", "-a" and "", and `slice` drops the last.
    const args = readFileSync(join(folder, name), "utf8").split("\0").slice(0, -1);
    const { stderr } = spawnSync("docker", args, { env, cwd: folder, encoding: "utf8" });
    // A failure to connect is expected and passes. Only complaints about the arguments themselves
    // count, and the message then shows the call.
    expect(stderr, args.join(" ")).not.toMatch(
      /unknown (shorthand )?(flag|command)|invalid argument|requires|Usage:/,
    );
  }
});
