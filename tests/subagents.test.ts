/*
 * Drives the host through a socket client while a scripted provider plays the model, and checks
 * what spawned agents and background commands do to the chat, its tasks and its files. Before each
 * test a new testbed opens and the chat is created in it. A test scripts the provider first, with
 * `whenever` for the requests of an agent and `next` for those of the chat itself, and then starts
 * a run. It judges the outcome by the run's own events, by the events the client has collected or
 * by asking the host again.
 */
import { readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { applyChange } from "../contract/valueChange";
import { message } from "../host/chats/history/testTree";
import { practicePreset, runAgent } from "./support/agentRun";
import type { Part, ScriptedProvider } from "./support/provider";
import { connectClient, type SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

/**
 * Set anew before each test. The helpers below read these when they are called, so they can't be
 * used while the module is still loading.
 */
let testbed: Testbed;
let project: Testbed["project"];
let provider: ScriptedProvider;
let client: SocketClient;

beforeEach(async () => {
  testbed = await openTestbed();
  ({ project, provider, client } = testbed);
  // `chatId` is declared further down, which works because this hook runs only after the whole
  // module has been evaluated.
  await client.request("chat:create-chat", project.path, "Chat", chatId);
});
afterEach(() => testbed.close());

const chatId = "parent";
/**
 * With mode 2 the tests answer permission requests for Bash; with the default 4 they run commands
 * without answering any. The promise resolves once the request is accepted, not when the reply has
 * ended.
 */
const run = (prompt: string, mode: 2 | 4 = 4) =>
  runAgent(client, prompt, { projectDir: project.path, chatId, permissionMode: mode });
const spawn = (prompt: string) => ({ call: "SpawnAgent", input: { name: "Helper", prompt } });
const bash = (command: string) => ({ call: "Bash", input: { command, description: "Try" } });
/**
 * The system prompt tells an agent from the chat, whose prompt in `runAgent` lacks this phrase.
 * The first message stays the same through all tool rounds, so one matcher serves an agent's whole
 * conversation.
 */
const byAgent = (prompt: string) => (request: { system: string; messages: { text: string }[] }) =>
  request.system.includes("You are an agent") && request.messages[0].text === prompt;

it("lets an agent ask in its parent's chat, and remembers what was allowed for the next one", async () => {
  // Both agents get the prompt "Work" and share this queue: the first takes `echo one` and
  // "First.", the second the other two. That holds because the second is spawned only after the
  // first has ended.
  const answers = [[bash("echo one")], ["First."], [bash("echo two")], ["Second."]];
  provider.whenever(byAgent("Work"), () => answers.shift() ?? []);
  provider.next(spawn("Work"));
  provider.next(spawn("Work"));
  provider.next("Both are done.");
  const agent = await run("Go", 2);
  const request = await vi.waitFor(() => {
    // Before the request has come, `asked` is undefined and the expectation throws, which makes
    // `vi.waitFor` try again.
    const [asked] = client.events("llm:permission-request");
    expect(asked).toMatchObject({
      parentSessionId: chatId,
      subagentName: "Helper",
      permissionInfo: { type: "bash" },
    });
    return asked;
  });
  expect(request.chatId).toBe(request.subagentChatId);
  expect(client.events("task:status-changed").at(-1)?.task.status).toBe("running");
  // No second answer is ever sent, so the run can end only if what is saved here also lets `echo
  // two` through.
  client.send("llm:permission-response", {
    requestId: request.requestId,
    approved: true,
    saveToChat: true,
  });
  await agent.end();
  const results = agent.events().flatMap(({ toolResult }) => (toolResult ? [toolResult] : []));
  expect(results).toMatchObject([
    { raw: { status: "completed", result: "First.", name: "Helper", session_id: request.chatId } },
    { raw: { status: "completed", result: "Second.", metadata: { tool_use_count: 1 } } },
  ]);
  const offered = provider.requests.find(byAgent("Work"))?.tools;
  expect(offered).toContain("Bash");
  // An agent isn't offered the tool that spawned it, so it can't start agents of its own.
  expect(offered).not.toContain("SpawnAgent");
});

it("takes what was allowed to one agent for those that have asked the same meanwhile", async () => {
  // The two agents run at the same time, so each needs its own queue; with a shared one they could
  // take each other's answers.
  for (const side of ["Left", "Right"]) {
    const answers = [[bash("echo one")], ["Done."]];
    provider.whenever(byAgent(side), () => answers.shift() ?? []);
  }
  const inBackground = (prompt: string) => ({
    call: "SpawnAgent",
    input: { name: prompt, prompt, background: true },
  });
  provider.next(inBackground("Left"), inBackground("Right"));
  provider.next("Both are at work.");
  await (await run("Go", 2)).end();
  // Counts distinct ids, so a request that is announced twice still counts once.
  const asking = () => new Set(client.events("llm:permission-request").map(({ requestId }) => requestId));
  // Both must be asking before the answer goes out. Otherwise the later one could find the
  // permission already saved and the case of a pending request wouldn't be tested.
  await vi.waitFor(() => expect(asking().size).toBe(2));
  client.send("llm:permission-response", { requestId: [...asking()][0], approved: true, saveToChat: true });
  const done = () =>
    client.events("task:status-changed").filter(({ task }) => task.status === "completed").length;
  await vi.waitFor(() => expect(done()).toBe(2));
});

it("lets an agent go on without the turn that waits for it, and ends it with the chat", async () => {
  // The command sleeps for 64 seconds, longer than the 60 that `end` waits, so the run can't pass
  // by simply outlasting it.
  provider.whenever(byAgent("Wait"), [bash("sleep 64")]);
  provider.next(spawn("Wait"));
  provider.next("It goes on.");
  const agent = await run("Go");
  const { task } = await vi.waitFor(() => {
    const running = client.events("task:status-changed").find(({ task }) => task.status === "running");
    if (!running) throw new Error("The agent doesn't run.");
    return running;
  });
  // Moving the task to the background frees the tool call that waits for it: the chat gets the
  // result "backgrounded", and its next scripted reply ends the run.
  await client.request("task:background", task.id);
  await agent.end();
  expect(await agent.event("toolResult")).toMatchObject({
    raw: { status: "backgrounded", task_id: task.id },
  });
  expect(await client.request("task:get", task.id)).toMatchObject({ status: "running", background: true });

  // The same stop is sent twice: with the option the background task survives it, without the
  // option the task is cancelled.
  await client.request("workflow:cancelled", chatId, { keepBackgroundTasks: true });
  expect(await client.request("task:get", task.id)).toMatchObject({ status: "running" });
  await client.request("workflow:cancelled", chatId);
  expect(await client.request("task:get", task.id)).toMatchObject({ status: "cancelled" });
  expect(client.events("notification:enqueued")).toEqual([]);
});

it("ends with a stopped reply what it has started, and nothing that earlier replies left running", async () => {
  // Plays one whole turn that leaves an agent and a command running. `side` is the turn's token as
  // well as the mark by which the tasks are told apart later.
  const reply = async (side: string) => {
    const turn = { chatId, token: side, prompt: side, cwd: project.path, sentByUser: true };
    await client.request("chat:prepare-turn", turn);
    // The agent's command polls for a file, so the test decides when it may finish.
    const asks = `until [ -e ${join(project.path, "goes")} ]; do sleep 0.1; done`;
    const answers = [[bash(asks)], ["Done."]];
    provider.whenever(byAgent(side), () => answers.shift() ?? []);
    provider.next(
      { call: "Bash", input: { command: `sleep 64 # ${side}`, description: "Serve", background: true } },
      { call: "SpawnAgent", input: { name: side, prompt: side, background: true } },
    );
    provider.next("Both are at work.");
    await (await run(side)).end();
  };
  const states = async () =>
    (await client.request("task:list")).map(({ name, status }) => `${name} ${status}`).sort();
  await reply("old");
  // Releasing the token closes the old turn, so its tasks belong to an earlier reply when the stop
  // comes. The new turn is still open then, and only its two tasks are cancelled.
  await client.request("chat:release-turn", chatId, "old");
  await reply("new");
  await client.request("workflow:cancelled", chatId);
  const left = ["new cancelled", "old running", "sleep 64 # new cancelled", "sleep 64 # old running"];
  expect(await states()).toEqual(left);

  // The file ends the old agent's loop, which shows that it was really still at work and not just
  // listed as running.
  await writeFile(join(project.path, "goes"), "");
  await vi.waitFor(async () => expect(await states()).toContain("old completed"));
  await client.request("chat:release-turn", chatId, "new");
  await client.request("workflow:cancelled", chatId);
  expect(await states()).toContain("sleep 64 # old running");
});

it("lets what waited at a stop wake the chat no more, and tells it with the next turn", async () => {
  const news = { id: "found", sessionId: chatId, taskId: "finder", type: "agent_completed" };
  await client.request("notification:enqueue", news);
  await client.request("workflow:cancelled", chatId);
  // The stop reports the notification as drained, yet the host keeps it: the drain for a turn
  // below still hands it over.
  expect(client.events("notification:drained")).toEqual([{ sessionId: chatId, drainedIds: ["found"] }]);
  const reloaded = await connectClient(testbed.vantre.address);
  reloaded.send("page:listens", "notification:enqueued");
  expect(await reloaded.request("notification:drain", chatId, "turn")).toMatchObject([news]);
  expect(reloaded.events("notification:enqueued")).toEqual([]);
  reloaded.close();
});

it("gives the work to the chat's own model if the one for small tasks can't use tools", async () => {
  const small = { ...practicePreset, name: "Small", model: "small" };
  const asked: string[] = [];
  // The refusal depends on the model named in the request, so the same matcher serves both
  // attempts.
  provider.whenever(byAgent("Work"), ({ model }) => {
    asked.push(model);
    return model === "small" ? [{ refuse: 400, message: "small does not support tools" }] : ["Done."];
  });
  provider.next(spawn("Work"));
  provider.next("It is done.");
  const agent = await runAgent(client, "Go", { projectDir: project.path, chatId, helperModelPreset: small });
  const { raw } = await agent.event("toolResult");
  expect(raw).toMatchObject({ status: "completed", result: "Done.", metadata: { model: "Practice" } });
  // The small model is asked once and not again after its refusal; the second request already
  // names the chat's model.
  expect(asked).toEqual(["small", practicePreset.model]);
  await agent.end();
});

it("tells only the windows that show an agent's chat what it does: everything at first, then what is new", async () => {
  const goes = join(project.path, "goes");
  // The first command is over before anyone watches, and the second is held until the file exists.
  // So the watcher joins midway, with something behind it and something to come.
  const answers = [
    [bash("echo first")],
    [bash(`until [ -e ${goes} ]; do sleep 0.1; done; echo second`)],
    ["Done."],
  ];
  provider.whenever(byAgent("Work"), () => answers.shift() ?? []);
  provider.next(spawn("Work"));
  provider.next("It is done.");
  const agent = await run("Go");
  const other = await connectClient(testbed.vantre.address);
  const { childSessionId } = await vi.waitFor(() => {
    // Until a first event has come there is no task; the fallback keeps the destructuring from
    // throwing, and the expectation fails and is tried again.
    const { task } = client.events("task:status-changed").at(-1) ?? {};
    expect(task?.toolUseCount).toBe(2);
    return task as { childSessionId: string };
  });
  expect(client.events("subagent:live-event")).toEqual([]);
  client.send("remote-session:watch", childSessionId);
  const changes = () => client.events("subagent:live-event").map(({ change }) => change);
  await vi.waitFor(() => expect(JSON.stringify(changes()[0])).toContain("first"));
  await writeFile(goes, "");
  await agent.end();
  // Folds the changes in order, starting from nothing. This only gives the full state if the first
  // change carries everything so far and none is missing.
  const shown = () => changes().reduce<unknown>(applyChange, undefined);
  await vi.waitFor(() => expect(shown()).toMatchObject({ status: "completed", userPrompt: "Work" }));
  // The empty objects match whatever the two command segments hold; only the closing text is
  // compared.
  expect(shown()).toMatchObject({ segments: [{}, {}, { type: "raw_text", content: "Done." }] });
  expect(JSON.stringify(changes().slice(1))).not.toContain("first");
  expect(other.events("subagent:live-event")).toEqual([]);
  other.close();
});

it("tells why an agent waits for its model, until that answers", async () => {
  const answers: Part[][] = [[{ refuse: 503 }], ["Done."]];
  provider.whenever(byAgent("Work"), () => answers.shift() ?? []);
  provider.next(spawn("Work"));
  provider.next("It is done.");
  const agent = await run("Go");
  const retry = async () => (await client.request("task:list"))[0]?.retry;
  // After the one refusal with 503 the task reports attempt 2, the one still to come.
  await vi.waitFor(async () => expect(await retry()).toMatchObject({ kind: "overloaded", attempt: 2 }));
  await agent.end();
  expect(await retry()).toBeUndefined();
});

it("deletes a chat with all that its agents and commands have left, unless a copy shows them", async () => {
  const chats = join(project.path, ".vantre/chats");
  // Gathers what deletion has to clear: the chats in the project's folder and the task records in
  // the data folder.
  const left = async () => [
    ...(await readdir(chats)).filter((name) => name.startsWith("chat-")),
    ...(await readdir(join(testbed.dataDir, "tasks"))),
  ];
  provider.whenever(byAgent("Read"), ["The figure is 4711."]);
  provider.whenever(byAgent("Wait"), [bash("sleep 64")]);
  provider.next(spawn("Read"));
  provider.next({ call: "SpawnAgent", input: { name: "Slow", prompt: "Wait", background: true } });
  provider.next({ call: "Bash", input: { command: "sleep 65", description: "Try", background: true } });
  provider.next("Both work on.");
  const agent = await run("Go");
  await agent.end();
  // Events without a raw result are dropped, so the first one left is that of the "Read" agent,
  // which ran first.
  const [read] = agent.events().flatMap(({ toolResult }) => toolResult?.raw ?? []) as {
    session_id: string;
  }[];
  // Only the "Read" result goes into the reply, and the fork follows, so the copy shows that agent
  // but not the slow one. Hence its chat and record outlive the parent.
  await client.request("chat:append-conversation-node", {
    projectPath: project.path,
    chatId,
    message: { ...message("reply", null), messageData: { responseContent: [read] } as never },
  });
  const copy = (await client.request("chat:fork-chat", project.path, chatId, "Copy")) ?? "";
  // The chat of the agent in the background, and the records of tasks, come a moment later.
  await vi.waitFor(async () => expect(await left()).toHaveLength(7));

  await client.request("chat:delete-chat", project.path, chatId);
  await vi.waitFor(async () => expect(await left()).toHaveLength(3), 10_000);
  expect(await left()).toEqual(
    expect.arrayContaining([`chat-${copy}`, `chat-${read.session_id}`, expect.stringMatching(/^agent-/)]),
  );
  await client.request("chat:delete-chat", project.path, copy);
  await vi.waitFor(async () => expect(await left()).toEqual([]), 10_000);
});

it("finds past conversations with its tool and from its shell", async () => {
  provider.whenever(byAgent("Count"), ["There are seven dwarfs."]);
  provider.next(spawn("Count"));
  provider.next("Seven.");
  await (await run("Count them")).end();
  // The query is in capitals here and in small letters in the shell, and both must find the same
  // sentence.
  provider.next({ call: "SearchHistory", input: { query: "DWARFS", scope: "all" } });
  provider.next(
    bash('"$VANTRE_SEARCH_HISTORY" --query dwarfs --scope all; head -1 "$VANTRE_SEARCH_HISTORY_DOC"'),
  );
  provider.next("Found.");
  const agent = await run("Search");
  await agent.end();
  const [byTool, byShell] = agent.events().flatMap(({ toolResult }) => (toolResult ? [toolResult.raw] : []));
  // The `s` flag lets the dot cross line breaks between the heading of the agent's chat and the
  // text found in it.
  expect(byTool).toMatch(/chat_id \S+ "Helper".*There are seven dwarfs\./s);
  expect(byShell).toMatchObject({ stdout: `${byTool}\n# Searching past conversations from a shell\n` });
});
