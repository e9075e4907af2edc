/*
 * Tests unattended runs of routines, from what starts them to the status, note, chat and files
 * they leave. Nearly all of it happens in one testbed, whose client gives the orders and whose
 * provider plays the model. A test queues the provider's rounds, adds a routine, lets it run to
 * its end and compares the run with what the provider was asked. Requests and events pile up in
 * that testbed, so tests count from the number they find at their start. The first test looks at
 * the very first request and the whole list of notifications, so it has to stay first.
 */
import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, readFile, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import {
  hostText,
  PermissionMode,
  ROUTINE_FAILURE_MESSAGES,
  type RoutineInput,
  type RoutineRun,
  readRunConfigSnapshot,
} from "../contract";
import { localModelId } from "../window/catalogue/localModels";
import { LOCAL_PROVIDER } from "../window/catalogue/predefined/local";
import { runAgent } from "./support/agentRun";
import { referenceConfig } from "./support/mcp/referenceServer";
import { addPracticeModel } from "./support/practiceModel";
import { processesWith } from "./support/processes";
import { needsProgram } from "./support/programs";
import { startProvider } from "./support/provider";
import { shellIn } from "./support/repository";
import { accepted, addRoutine, nextEnd, runsOf, runToEnd } from "./support/routines";
import { openTestbed, type Testbed } from "./support/testbed";

let bed: Testbed;

beforeAll(async () => {
  bed = await openTestbed();
  await addPracticeModel(bed.client);
});
afterAll(() => bed.close());

/**
 * `fields` is spread last, so a test can name another `targetProject`.
 */
const add = (fields: Partial<RoutineInput> = {}) =>
  addRoutine(bed.client, { targetProject: bed.project.path, ...fields });
/**
 * The folder that the run worked in, which is the worktree and not the project for a run that has
 * one.
 */
const folderOf = (run: RoutineRun) => readRunConfigSnapshot(run).target_project as string;
/**
 * One string of the whole chat, so that a text can be found wherever it is stored. JSON escapes
 * quotes and line breaks, so search for plain phrases.
 */
const transcriptOf = async (run: RoutineRun) =>
  JSON.stringify(
    await bed.client.request("chat:get-chat-messages", folderOf(run), run.chat_session_id as string),
  );
const write = (file_path: string) => ({
  call: "Write",
  input: { file_path, content: "made", what: "A file", why: "It was asked for" },
});

/** Leaves a run in the middle of a command that never ends; answers what finds that command's process. */
async function startEndlessRun(routineId: string): Promise<string> {
  // Seven random digits behind the 9 make the command unique, and long enough to outlast any test:
  // `sleep 94821937` takes about three years.
  const command = `sleep 9${String(Math.random()).slice(2, 9)}`;
  bed.provider.nextRound({ call: "Bash", input: { command, description: "Wait" } });
  await bed.client.request("routines:runNow", routineId);
  // Waits until the process exists. Otherwise a later check that it has gone could pass before it
  // had even begun.
  await expect.poll(() => processesWith(command)).not.toEqual([]);
  return command;
}

test("a routine comes due with no window open, and its chat holds the result", async () => {
  const { client, provider, project, dataDir } = bed;
  // The rounds are queued before the routine exists, as nobody steps in once it comes due.
  provider.nextRound(write("digest.txt"));
  provider.nextRound("The digest is written.");
  // Due three seconds from now, so the schedule itself starts the run; `routines:runNow` is not
  // used here.
  const routineId = await add({ triggers: [{ kind: "once", runAt: Date.now() + 3000, tz: "UTC" }] });
  const run = await nextEnd(client, routineId);

  expect(run).toMatchObject({ status: "done", note: null, label: "Digest" });
  expect(await transcriptOf(run)).toContain("The digest is written.");
  expect(await readFile(join(project.path, "digest.txt"), "utf8")).toBe("made");
  // Index 0 is the first request the testbed ever got, which holds only while no other test runs
  // before this one.
  const { system, tools } = provider.requests[0];
  expect(system).toContain("[Unattended scheduled run]");
  expect(tools).toContain("ListRoutines");
  // With nobody there, tools that ask or that change routines must be missing. `Routine$` matches
  // `CreateRoutine` and `DeleteRoutine`, but not `ListRoutines`, which the run does get.
  expect(tools.filter((name) => /AskUser|StartNewChat|Routine$/.test(name))).toEqual([]);
  await expect
    .poll(() => client.events("routines:notify"))
    .toEqual([{ code: "runFinished", level: "success", params: { name: "Digest" } }]);
  // Its page has left no trace of a window.
  expect(client.events("routines:due")).toEqual([]);
  expect(existsSync(join(dataDir, "windows.json"))).toBe(false);
  expect(await client.request("chat:get-tab-state", project.path, "code")).toBeNull();
  expect(await client.request("chat:get-active-chats", project.path)).toEqual([]);
  // The history shows only what the user began.
  expect(await client.request("chat:get-all-chats", project.path)).toMatchObject([
    { title: "Digest", sessionType: "routine" },
  ]);
});

// The third column is what the note has to name, so that the user learns what the run was stopped
// at.
test.each([
  ["runs a command", { call: "Bash", input: { command: "git log", description: "Log" } }, "git log"],
  ["writes", write("forbidden.txt"), "Write forbidden.txt"],
  ["asks", { call: "AskUserQuestion", input: { questions: [{ question: "Which?" }] } }, "Which?"],
  ["says what it lacks", { call: "FailRun", input: { lacks: "the tracker" } }, "the tracker"],
])("a read-only run that %s fails at once, and says why", async (what, call, named) => {
  const { client, provider, project } = bed;
  provider.nextRound(call);
  // Counted before the run, so `requests[asked]` is the run's first request.
  const asked = provider.requests.length;
  const run = await runToEnd(client, await add({ permissionMode: "readonly" }));
  const note =
    what === "asks"
      ? hostText("runHadToAsk", { question: named })
      : hostText("runMayOnlyRead", { what: named });
  expect(run).toMatchObject({ status: "failed", note });
  // One request and no more: the forbidden call ends the run, and the model isn't given another
  // turn.
  expect(provider.requests).toHaveLength(asked + 1);
  expect(provider.requests[asked].tools).toContain("FailRun");
  // The scripted model calls `Bash` although it was never offered, so leaving a tool off the list
  // isn't enough: the call itself has to be refused too.
  expect(provider.requests[asked].tools).not.toContain("Bash");
  expect(existsSync(join(project.path, "forbidden.txt"))).toBe(false);
});

test("a run describes its edits with the helper model of its project", async () => {
  const { client, provider, project } = bed;
  // A second provider beside the practice one. What the project asks it shows up in
  // `provider.requests` as well, under the model name "small".
  const model = { id: "small", name: "small", max_tokens: 40_000, max_completion_tokens: 4000 };
  const helper = { id: "helper", name: "Helper", apiEndpoint: "https://helper.example/v1", models: [model] };
  const { customProviders } = await client.request("store:getAll");
  await client.request("store:setApiKey", "helper", "practice-key");
  await client.request("store:set", "customProviders", [...(customProviders as object[]), helper]);
  await client.request("project:set-merge-model", project.path, { provider_id: "helper", model_id: "small" });
  // The testbed is shared, so without this later runs would go on using the helper model.
  // Registered before the run, it also happens when the test fails.
  onTestFinished(async () => {
    await client.request("project:set-merge-model", project.path, null);
    await client.request("store:set", "customProviders", customProviders);
  });
  const asked = provider.requests.length;
  // Has no `what` and `why`, unlike the calls that `write` makes, so the description has to come
  // from elsewhere.
  provider.nextRound({ call: "Write", input: { file_path: "plain.txt", content: "made" } });
  // The pause keeps the run going for a second, which leaves the request for the description time
  // to arrive.
  provider.nextRound({ pause: 1000 }, "Done.");
  await runToEnd(client, await add());
  // A request for a description offers no tools, which sets it apart from the run's own requests.
  const described = provider.requests.slice(asked).filter(({ tools }) => tools.length === 0);
  expect(described.map(({ model }) => model)).toEqual(["small"]);
});

test("a routine is paused when the model has given up three times in a row", async () => {
  const { client, provider } = bed;
  const id = await add();
  // Each turn waits for the end of its run, so the three failures follow one another with no
  // success between them.
  for (let count = 0; count < 3; count++) {
    provider.nextRound({ call: "FailRun", input: { lacks: "the tracker" } });
    await runToEnd(client, id);
  }
  expect(accepted(await client.request("routines:get", id)).routine.enabled).toBe(0);
});

test("a read-only run goes on without a file outside the project", async () => {
  const { client, provider } = bed;
  // Unlike a forbidden write, this doesn't end the run: the model gets the refusal as the tool's
  // result and may go on, hence the second round.
  provider.nextRound({ call: "Read", input: { file_path: "/etc/hosts" } });
  provider.nextRound("It goes without.");
  expect(await runToEnd(client, await add({ permissionMode: "readonly" }))).toMatchObject({ status: "done" });
  // The last message of the last request carries the result of the `Read` call.
  expect(provider.requests.at(-1)?.messages.at(-1)?.results[0].text).toContain("outside the project");
});

test("a read-only run reads the documentation that its instructions name", async () => {
  const { client, provider } = bed;
  // This file lies outside the project too, but it must be readable, as the run's instructions
  // refer to it.
  provider.nextRound({ call: "Read", input: { file_path: resolve("docs/routines.md") } });
  provider.nextRound("I know it now.");
  expect(await runToEnd(client, await add({ permissionMode: "readonly" }))).toMatchObject({ status: "done" });
  expect(provider.requests.at(-1)?.messages.at(-1)?.results[0].text).toContain("# Routines");
});

test.each([
  ["done", "The count is in.", "The count is in."],
  ["failed", { refuse: 400, message: "No more counting" }, "No more counting"],
] as const)(
  "a run lasts until the chat has taken up what its background agent found, and is %s",
  async (status, lastRound, text) => {
    const { provider } = bed;
    // The status makes the prompt differ between the two rows, so the answer set up for one row
    // doesn't match the agent of the other.
    const prompt = `Count the owls until it's ${status}.`;
    // The agent ends after the chat's second request, which would otherwise hold its result already. The chat's first
    // request comes before both, and the agent's own one beside the second.
    const secondCame = provider.request(provider.requests.length + 3);
    // Only the agent is sent this prompt as its latest message, so the rounds queued below are
    // left for the chat.
    provider.whenever(
      ({ messages }) => messages.at(-1)?.text.includes(prompt) ?? false,
      [{ until: secondCame }, { pause: 1000 }, "Seven owls."],
    );
    // The chat starts the agent, ends its turn, and gets `lastRound` once the agent's result is
    // in. A run that ended with the second round would be "done" in both rows, and the refusal in
    // the second row would go unnoticed.
    provider.nextRound({ call: "SpawnAgent", input: { name: "counter", prompt, background: true } });
    provider.nextRound("I have asked for it.");
    provider.nextRound(lastRound);
    const run = await runToEnd(bed.client, await add());
    expect(run.status).toBe(status);
    expect(await transcriptOf(run)).toContain(text);
  },
);

describe("in a repository", () => {
  needsProgram("git");
  test("a run on another branch works in a worktree, and leaves the checkout alone", async () => {
    // Name and address are passed with each command, so commits work on a machine where git has no
    // identity set.
    const git = (...args: string[]) =>
      execFileSync("git", ["-c", "user.name=T", "-c", "user.email=t@example.com", ...args], {
        cwd: bed.project.path,
        encoding: "utf8",
      });
    git("init", "-q", "-b", "main");
    // A branch needs a commit to point at, and an empty one will do.
    git("commit", "-q", "--allow-empty", "-m", "First");
    git("branch", "release");
    bed.provider.nextRound(write("notes.txt"));
    bed.provider.nextRound("Noted.");
    const run = await runToEnd(bed.client, await add({ targetBranch: "release" }));

    // Nobody asked for a worktree; naming another branch than the one checked out is enough to get
    // one.
    expect(readRunConfigSnapshot(run).use_worktree).toBe(true);
    expect(accepted(await bed.client.request("routines:getRunArtifacts", run.id)).files).toEqual([
      join(folderOf(run), "notes.txt"),
    ]);
    // The file is in the run's folder and not in the project's, which is still on `main`.
    expect(existsSync(join(folderOf(run), "notes.txt"))).toBe(true);
    expect(existsSync(join(bed.project.path, "notes.txt"))).toBe(false);
    expect(git("branch", "--show-current")).toBe("main\n");
    expect(bed.provider.requests.at(-1)?.system).toContain("only what is committed");
  });

  test("a run in a worktree has the MCP servers of its project, as the user approved them", async () => {
    const { client, provider, project } = bed;
    const git = shellIn(project.path);
    // Running `git init` again in an existing repository changes nothing that matters here, so
    // this works with or without the test before it.
    git("git init -q; git config user.name T; git config user.email t@example.com");
    await client.request("window:save-project", project.path);
    await client.request("mcp:add-server", "ref", referenceConfig, "project");
    // A worktree holds only what is committed, so the server's configuration has to be committed
    // to reach the run.
    git("git add .mcp.json; git commit -qm Server; git checkout -qb changed");
    // On the branch `changed`, the same server name stands for another command.
    await writeFile(
      join(project.path, ".mcp.json"),
      JSON.stringify({ mcpServers: { ref: { command: "other" } } }),
    );
    // `checkout -` returns to the branch that was checked out before, whatever it is called.
    git("git commit -qam Other; git checkout -q -");
    // Tells whether the run was offered the server's tool, judged by the last request that the
    // provider got.
    const offered = async (fields: Partial<RoutineInput>) => {
      provider.nextRound("Done.");
      await runToEnd(client, await add({ useWorktree: true, ...fields }));
      return provider.requests.at(-1)?.tools.some((name) => name === "mcp__ref__echo");
    };
    // The approval holds for the server as the user saw it. A read-only run goes without it, and
    // so does one on `changed`, where the name is the same but the command isn't.
    expect(await offered({})).toBe(true);
    expect(await offered({ permissionMode: "readonly" })).toBe(false);
    expect(await offered({ targetBranch: "changed" })).toBe(false);
  });
});

test("a failed run tells the user and says why: the provider refused, or its model is gone", async () => {
  const { client, provider } = bed;
  provider.nextRound({ refuse: 400, message: "That is no good request" });
  const refused = await runToEnd(client, await add());
  expect(refused).toMatchObject({ status: "failed", note: expect.stringContaining("no good request") });
  expect(await transcriptOf(refused)).toContain("no good request");

  // Who slept meanwhile must still learn of it, also after a run that went well.
  const id = refused.routine_id ?? "";
  provider.nextRound("Done.");
  const { finished_at } = await runToEnd(client, id);
  // The good run must not wipe out the failure: `digest` has the end of the later run and
  // `lastFailed` that of the refused one.
  const { digest, lastFailed } = accepted(await client.request("routines:runDigest"));
  expect([digest[id], lastFailed[id]]).toEqual([finished_at, refused.finished_at]);

  const asked = provider.requests.length;
  // No provider has this id. The run must fail before it asks anybody, so no round is queued and
  // the number of requests stays the same. The note can name the model only because the preset
  // carries its name.
  const modelPreset = JSON.stringify({ provider_id: "gone", model_id: "old", name: "Old One" });
  const orphaned = await runToEnd(client, await add({ modelPreset }));
  expect(orphaned).toMatchObject({ status: "failed", note: expect.stringContaining("Old One") });
  expect(provider.requests).toHaveLength(asked);
  // Only the last event counts, as earlier tests have left theirs in the same list.
  await expect
    .poll(() => client.events("routines:notify").at(-1))
    .toMatchObject({ code: "runFailedReason", params: { reason: orphaned.note } });
});

test("a run that has to ask fails and names the question, and the next one begins", async () => {
  const { client, provider, project } = bed;
  const routineId = await add();
  // Begins to listen before the run starts, so its end can't be missed.
  const ended = nextEnd(client, routineId);
  const asked = provider.requests.length;
  let answer = () => {};
  // Holds the model's reply back until `answer` is called, which leaves the run in the middle of a
  // round while its permission is changed.
  const until = new Promise<void>((resolve) => {
    answer = resolve;
  });
  provider.nextRound({ until }, { call: "Bash", input: { command: "npm publish", description: "Publish" } });
  await client.request("routines:runNow", routineId);
  // The request has arrived, so the run is under way and its chat exists.
  await provider.request(asked + 1);
  // A user who looks in may take the run's permission back, and go away again.
  const [{ chat_session_id }] = await runsOf(client, routineId);
  // From here on the command needs a yes that nobody is there to give, so the run has to fail and
  // name it.
  await client.request(
    "chat:updatePermissionMode",
    project.path,
    chat_session_id as string,
    PermissionMode.ConfirmAll,
  );
  answer();
  expect(await ended).toMatchObject({
    status: "failed",
    note: hostText("runHadToAsk", { question: "npm publish" }),
  });
  // The failed run must not block its routine: the same one runs again and ends well.
  provider.nextRound("Published nothing.");
  expect((await runToEnd(client, routineId)).status).toBe("done");
});

test("a routine on a local default model asks nobody else, whether that is there or not", async () => {
  // Its windows remember the local server.
  const [own, local] = await Promise.all([openTestbed(), startProvider()]);
  onTestFinished(async () => void (await Promise.all([own.close(), local.stop()])));
  const { client, provider, project } = own;
  await addPracticeModel(client);
  // The default points to a local server that the program hasn't found yet. The practice model is
  // available, but the run must fail instead of turning to it.
  await client.request("store:set", "selectedModelPreset", {
    providerId: LOCAL_PROVIDER.id,
    modelId: localModelId(LOCAL_PROVIDER.id, "practice-large"),
  });
  const routineId = await addRoutine(client, { targetProject: project.path });
  expect(await runToEnd(client, routineId)).toMatchObject({
    status: "failed",
    note: hostText("runServerAway", { model: LOCAL_PROVIDER.name }),
  });
  // Once the server is found, the same routine runs without any change to it.
  await client.request("provider:discover-models", { endpoint: local.address, isUsers: true });
  local.nextRound("Written at home.");
  expect((await runToEnd(client, routineId)).status).toBe("done");
  // Covers both runs: the failed one asked nobody, and the good one asked only the local server.
  expect([local.requests.length, provider.requests.length]).toEqual([1, 0]);
});

test("an archived project's routine is skipped, which is told once, until the project is back", async () => {
  const { client, provider } = bed;
  const made = await client.request("studio:create-project", "Books", "");
  // Narrows the result, so that `value` can be read below; a failed creation ends the test with
  // its code.
  if (!made.ok) throw new Error(made.code);
  const { path } = made.value;
  const routineId = await add({ targetProject: path });
  await client.request("studio:update-project-meta", path, { archivedAt: Date.now() });
  const skipped = { status: "stopped", note: ROUTINE_FAILURE_MESSAGES.projectArchived };
  // The second run starts after the first has ended. Both are skipped with the same note, but the
  // user is told only once, as the count at the end shows.
  expect([await runToEnd(client, routineId), await runToEnd(client, routineId)]).toMatchObject([
    skipped,
    skipped,
  ]);

  await client.request("studio:update-project-meta", path, { archivedAt: null });
  // Queued only now, since a skipped run asks the model nothing.
  provider.nextRound("Counted.");
  expect((await runToEnd(client, routineId)).status).toBe("done");
  expect(client.events("routines:notify").filter(({ code }) => code === "projectArchivedSkip")).toHaveLength(
    1,
  );
});

test("a run follows the instructions of the studio and its project, and those of no other folder", async () => {
  const { client, provider, project } = bed;
  const made = await client.request("studio:create-project", "Letters", "");
  if (!made.ok) throw new Error(made.code);
  await client.request("studio:write-instructions", made.value.path, "Sign as the owl.");
  // Puts the same instructions into an ordinary project folder, where a run must not follow them.
  await cp(
    join(made.value.path, ".vantre", "instructions.md"),
    join(project.path, ".vantre", "instructions.md"),
  );
  // Returns which of the two phrases the run was told, so comparing with a list of one also proves
  // that the other is absent.
  const toldIn = async (targetProject: string) => {
    provider.nextRound("Signed.");
    await runToEnd(client, await add({ targetProject }));
    const system = provider.requests.at(-1)?.system ?? "";
    return ["expert coding agent", "Sign as the owl."].filter((words) => system.includes(words));
  };
  expect(await toldIn(made.value.path)).toEqual(["Sign as the owl."]);
  expect(await toldIn(project.path)).toEqual(["expert coding agent"]);
});

test.each(["a stop of the run", "a stop of the chat", "deleting the chat", "deleting the routine"])(
  "%s ends its command",
  async (what) => {
    const routineId = await add();
    // Listens before the run begins, since some of the ways below end it at once.
    const ended = nextEnd(bed.client, routineId);
    const command = await startEndlessRun(routineId);
    const [{ id, chat_session_id }] = await runsOf(bed.client, routineId);
    const chatId = chat_session_id as string;
    if (what === "a stop of the run") await bed.client.request("routines:stopRun", id);
    else if (what === "a stop of the chat") await bed.client.request("workflow:cancelled", chatId);
    else if (what === "deleting the chat")
      await bed.client.request("chat:delete-chat", bed.project.path, chatId);
    else await bed.client.request("routines:delete", routineId);
    // Whichever way it was ended, the run counts as stopped by the user and not as failed.
    expect(await ended).toMatchObject({ status: "stopped", note: ROUTINE_FAILURE_MESSAGES.stoppedByYou });
    await expect.poll(() => processesWith(command)).toEqual([]);
    // A stop leaves the chat to be read later. Deleting takes its folder away, also when only the
    // routine was deleted.
    const folder = join(bed.project.path, ".vantre/chats", `chat-${chatId}`);
    await expect.poll(() => existsSync(folder)).toBe(what.startsWith("a stop"));
  },
);

test("an agent sets a routine up once the user has seen all that it may do", async () => {
  const { client, provider, project } = bed;
  // Must be in place before the agent starts, as its call waits for this answer. What the user is
  // shown is kept for the checks below.
  const asked = new Promise<string>((resolve) =>
    client.on("llm:permission-request", ({ requestId, permissionInfo }) => {
      resolve(JSON.stringify(permissionInfo));
      client.send("llm:permission-response", { requestId, approved: true });
    }),
  );
  provider.nextRound({
    call: "CreateRoutine",
    input: { name: "Owls", prompt: "Look for owls.", cron: "30 7 * * 1-5", timezone: "Asia/Tokyo" },
  });
  provider.nextRound("It's set up.");
  await (
    await runAgent(client, "Set it up", { projectDir: project.path, chatId: "setup", permissionMode: 3 })
  ).end();

  // "Read-only" has to be shown although the call names no permission, as that is what the routine
  // gets.
  for (const shown of ["30 7 * * 1-5", project.path, "Read-only", "Look for owls."])
    expect(await asked).toContain(shown);
  // The tool's result gives the time three times, in the zone that was asked for.
  expect(
    provider.requests
      .at(-1)
      ?.messages.at(-1)
      ?.results[0].text.match(/07:30 \(Asia\/Tokyo\)/g),
  ).toHaveLength(3);
  // The routine just made is the last in the list; the others come from earlier tests.
  const { id } = accepted(await client.request("routines:list")).routines.at(-1) ?? { id: "" };
  expect(await client.request("routines:get", id)).toMatchObject({
    routine: { name: "Owls", permission_mode: "readonly" },
    triggers: [{ kind: "weekdays", params_json: '{"time":"07:30"}' }],
  });

  provider.nextRound({ call: "DeleteRoutine", input: { id } });
  provider.nextRound("It's gone.");
  const deletes = await runAgent(client, "Drop it", {
    projectDir: project.path,
    chatId: "setup",
    permissionMode: 4,
  });
  // The call holds only an id, so the name has to be looked up for the user to see what would be
  // deleted.
  expect((await deletes.event("toolCall")).meta?.subject).toBe("Owls");
  await deletes.end();
});

test("a killed host leaves no process, and no run that seems to go on", async () => {
  const routineId = await add();
  const command = await startEndlessRun(routineId);
  const profile = join(bed.dataDir, "routines", "browser");
  // Processes are found by the profile's path. This proves that a browser is running, without
  // which the check after the restart would mean nothing.
  expect(processesWith(profile)).not.toEqual([]);
  // A process can't catch SIGKILL, so the host has no chance to end its children or close the run
  // itself.
  await bed.restart("SIGKILL");

  await expect.poll(() => [...processesWith(command), ...processesWith(profile)]).toEqual([]);
  expect(await runsOf(bed.client, routineId)).toMatchObject([
    { status: "failed", note: ROUTINE_FAILURE_MESSAGES.interruptedRestart },
  ]);
  // The interruption counts as one failure, which isn't enough to pause the routine.
  expect(await bed.client.request("routines:get", routineId)).toMatchObject({
    routine: { consecutive_failures: 1, enabled: 1 },
  });
});
