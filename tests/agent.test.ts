/*
 * Plays whole turns of the agent against a running host: a scripted provider gives the model's
 * replies, a socket client sends requests and answers, and the assertions read events, files,
 * processes and the requests the provider received. A new testbed is opened before each test, and
 * its project, provider and client are put into module variables that run and the tests use.
 * Replies are queued in the order in which the turn will ask for them. A test that restarts the
 * host has to take the client from the testbed again before it goes on.
 */
import { randomUUID } from "node:crypto";
import { readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PermissionRequest, ToolPayload } from "../contract";
import { type AgentRun, practicePreset, type RunOptions, runAgent } from "./support/agentRun";
import { processesOf } from "./support/processes";
import type { ScriptedProvider } from "./support/provider";
import { connectClient, type SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { waitsForFile } from "./support/toolSteps";

let testbed: Testbed;
let project: Testbed["project"];
let provider: ScriptedProvider;
let client: SocketClient;

beforeEach(async () => {
  testbed = await openTestbed();
  ({ project, provider, client } = testbed);
});
afterEach(() => testbed.close());

const chatId = "chat-of-tests";
/** A command that no other test runs at the same time. */
const sleep = (seconds: number) => `sleep ${seconds}.${process.pid}`;
/**
 * The options come last, so a test can replace the chat's id or add a permission mode. The promise
 * gives a handle on the run; the end of the turn is awaited separately with end().
 */
const run = (prompt: string, options: Partial<RunOptions> = {}): Promise<AgentRun> =>
  runAgent(client, prompt, { projectDir: project.path, chatId, ...options });
/**
 * Keeps the order in which the results arrived and drops events without one, so a test can pick
 * results by position.
 */
const resultsOf = (agent: AgentRun): ToolPayload[] =>
  agent.events().flatMap(({ toolResult }) => (toolResult ? [toolResult] : []));
/**
 * Returns the latest request, even one that has been answered already. A test that waits for a
 * second question therefore has to compare the ids itself.
 */
const openRequest = (from: SocketClient): Promise<PermissionRequest> =>
  vi.waitFor(() => {
    const request = from.events("llm:permission-request").at(-1);
    if (!request) throw new Error("Nothing was asked.");
    return request;
  });

it("reads, edits and runs a failing command in one request", async () => {
  await writeFile(join(project.path, "a.js"), "export const a = 1;\n");
  provider.next("I'll look.", { call: "Read", input: { file_path: "a.js" } });
  provider.next({
    call: "Edit",
    input: { file_path: "a.js", old_string: "a = 1", new_string: "a = 2", what: "Change a", why: "Asked" },
  });
  provider.next({ call: "Bash", input: { command: "echo out; echo bad >&2; exit 3", description: "Fail" } });
  provider.next("It failed, but a is 2.");
  const agent = await run("Make a 2");
  expect(await agent.end()).toMatchObject({ done: true, usage: { finish_reason: "stop" } });

  expect(await readFile(join(project.path, "a.js"), "utf8")).toBe("export const a = 2;\n");
  const [read, edit, bash] = resultsOf(agent);
  // The Read result carries line numbers: the 1 is padded to six characters and followed by a tab.
  expect(read).toMatchObject({ raw: "     1\texport const a = 1;" });
  expect(edit).toMatchObject({ raw: "Edited a.js." });
  // toEqual allows no further field with a value, so a failed command must carry its output in the
  // error alone. The id is made up at run time and is compared with itself.
  expect(bash).toEqual({ toolCallId: bash.toolCallId, error: "Exit code 3\nout\nbad\n" });
  const calls = agent.events().flatMap(({ toolCall }) => (toolCall ? [toolCall] : []));
  expect(calls[1].permissionInfo).toMatchObject({
    type: "file_editing",
    changed: { line: 1, before: "export const a = 1;\n", after: "export const a = 2;\n" },
  });
  // Four replies mean four requests. The last, at index 3, follows the Bash call and must hand its
  // error to the model.
  expect(provider.requests[3].messages.at(-1)?.results[0].text).toContain("Exit code 3\nout\nbad");
});

it("ends everything when the chat is stopped", async () => {
  // With process id 4321 these are `sleep 661.4321` and `sleep 662.4321`, so the search for
  // processes finds only those of this run.
  const commands = [sleep(661), sleep(662)];
  // Joined with `&`, the first sleep runs in the background of the shell and the second in the
  // foreground, so ending just the one the shell waits for wouldn't be enough.
  provider.next({ call: "Bash", input: { command: commands.join(" & "), description: "Wait" } });
  const agent = await run("Wait");
  await agent.event("toolCall");
  // Both processes must be seen running before the abort, or the empty list at the end would prove
  // nothing.
  await vi.waitFor(() => expect(commands.flatMap(processesOf)).toHaveLength(2));
  await client.request("llm:abort", agent.id);
  expect(await agent.end()).toMatchObject({ done: true });
  // Not polled on purpose: by the time the run reports its end, the processes have to be gone
  // already.
  expect(commands.flatMap(processesOf)).toEqual([]);
});

it("takes a message of the user into the running turn, at once if it's urgent", async () => {
  provider.next({ call: "Bash", input: { command: sleep(65), description: "Wait" } });
  provider.next("I stopped it.");
  const agent = await run("Wait");
  await agent.event("toolCall");
  // Injecting hands over the message under an id of the caller's choice. The flush that follows
  // names this id and makes it urgent, which cancels the running command instead of waiting 65
  // seconds for it.
  await client.request(
    "llm:inject-user-message",
    "Stop",
    agent.id,
    [{ type: "text", text: "Stop" }],
    "message-1",
  );
  await client.request("llm:flush-user-injection", agent.id, ["message-1"]);
  expect(await agent.end()).toMatchObject({ done: true });
  expect(resultsOf(agent)[0].error).toBe("tool_cancelled_by_user");
  expect(agent.events().find((event) => event.userInjectionApplied)?.appliedInjectionIds).toEqual([
    "message-1",
  ]);
  // The cancelled call still gets a result, and the user's text travels in the same message, so
  // the model sees both in one request.
  expect(provider.requests[1].messages.at(-1)).toMatchObject({
    results: [
      { text: expect.stringContaining("cancelled this tool call in order to send you a new message") },
    ],
    text: "Stop",
  });
  expect(processesOf(sleep(65))).toEqual([]);
  await expect(client.request("llm:inject-user-message", "Late", agent.id, [], "message-2")).rejects.toThrow(
    "has ended",
  );
});

it("asks before a command, and runs it once though the page was loaded anew before the answer", async () => {
  // The log makes the number of runs visible: one run prints "ran" once, while a second would
  // append to the file and print it twice.
  const command = "echo ran >> log.txt; cat log.txt";
  provider.next({ call: "Bash", input: { command, description: "Log" } });
  const agent = await run("Log it", { permissionMode: 2 });
  const { requestId, toolCall } = await openRequest(client);
  expect(await agent.event("toolCall")).toMatchObject({ permissionRequired: true });
  expect(await client.request("chat:get-pending-permission", project.path, chatId)).toMatchObject({
    isLive: true,
  });

  const reloaded = await connectClient(testbed.vantre.address, "window");
  // Once another page has connected, the same request is still pending under its id but no longer
  // live, so the answer has to go through the resume request. The change is polled for, as it may
  // take a moment.
  await vi.waitFor(async () =>
    expect(await reloaded.request("chat:get-pending-permission", project.path, chatId)).toMatchObject({
      requestId,
      isLive: false,
    }),
  );
  const answer = { requestId, approved: true, saveToChat: false };
  // Two identical answers are sent at the same time. The first one runs the command and the second
  // must be turned down, or the command would run twice.
  const [first, second] = await Promise.all([
    reloaded.request("chat:resume-from-permission", project.path, chatId, answer),
    reloaded.request("chat:resume-from-permission", project.path, chatId, answer),
  ]);
  expect(first).toMatchObject({
    success: true,
    approved: true,
    pendingPermission: { toolCall },
    toolResult: { success: true, output: { stdout: "ran\n" } },
  });
  expect(second).toMatchObject({ success: false });
  // Only the request that led to the question was made; resuming runs the tool without asking the
  // model again.
  expect(provider.requests).toHaveLength(1);
});

it("writes a file anew when the user says yes after a restart, unless it has changed since the question", async () => {
  const at = (name: string) => join(project.path, name);
  // Gives each file a chat of its own, named after it. The first write goes through and leaves
  // "first" on disk; the second, in mode 2, stops at a question, so the end of that run isn't
  // awaited.
  const ask = async (name: string) => {
    provider.next({ call: "Write", input: { file_path: name, content: "first" } });
    provider.next("Written.");
    await (await run("Write it", { chatId: name })).end();
    provider.next({ call: "Write", input: { file_path: name, content: "second" } });
    await run("Write it anew", { chatId: name, permissionMode: 2 });
    return vi.waitUntil(() => client.events("llm:permission-request").find(({ chatId }) => chatId === name));
  };
  // One after the other, because both draw on the same queue of replies and would mix them up if
  // run side by side.
  const asked = [await ask("same.py"), await ask("changed.py")];
  await testbed.restart();
  // The restart leaves the old client behind, and the answers below must go to the new host.
  client = testbed.client;
  // Changes one of the two files between question and answer. That write must be refused so that
  // the user's text survives, while same.py, untouched since, gets its second content.
  await writeFile(at("changed.py"), "the user's");
  const results = [];
  for (const { requestId, chatId } of asked) {
    const answer = { requestId, approved: true };
    results.push(await client.request("chat:resume-from-permission", project.path, chatId, answer));
  }
  expect(results).toMatchObject([
    { toolResult: { success: true } },
    { toolResult: { error: expect.stringContaining("was changed since") } },
  ]);
  expect(await readFile(at("same.py"), "utf8")).toBe("second");
  expect(await readFile(at("changed.py"), "utf8")).toBe("the user's");
});

it("keeps what the user allows, and tells the model of a denial", async () => {
  const bash = (command: string) => ({ call: "Bash", input: { command, description: "Try" } });
  provider.next(bash("echo one"));
  provider.next(bash("echo two"));
  // Two calls in one reply: when the user denies the first, the second is not run either.
  provider.next(bash("date"), bash("npm test"));
  provider.next("All right.");
  await client.request("chat:create-chat", project.path, "Chat", chatId);
  const agent = await run("Go", { permissionMode: 3 });
  const first = await openRequest(client);
  // Allowing "echo one" with saveToChat also covers "echo two", so the next question is about
  // `date`.
  client.send("llm:permission-response", {
    requestId: first.requestId,
    approved: true,
    saveToChat: true,
  });
  // Compares ids, because the request answered above is still the latest until the new one
  // arrives.
  const second = await vi.waitFor(() => {
    const request = client.events("llm:permission-request").at(-1) as PermissionRequest;
    expect(request.requestId).not.toBe(first.requestId);
    return request;
  });
  expect(second.permissionInfo).toMatchObject({ fullCommand: "date" });
  client.send("llm:permission-response", {
    requestId: second.requestId,
    approved: false,
    denialReason: "Not now",
  });
  await agent.end();
  // The last two results belong to `date` and `npm test`. The reason given by the user must reach
  // the model's side in the error of the denied call.
  expect(resultsOf(agent).slice(-2)).toMatchObject([
    { error: "The user denied this call: Not now", ending: "denied" },
    { ending: "notRun" },
  ]);
  expect(client.events("llm:permission-auto-resolved")).toHaveLength(2);
});

it("asks once for calls side by side when the first answer allows them all", async () => {
  await Promise.all(["a.js", "b.js", "c.js"].map((name) => writeFile(join(project.path, name), name)));
  // The three calls come in one reply, so they may be waiting for permission together when the
  // first answer arrives.
  provider.next(...["a.js", "b.js", "c.js"].map((file_path) => ({ call: "Read", input: { file_path } })));
  provider.next("All read.");
  await client.request("chat:create-chat", project.path, "Chat", chatId);
  const agent = await run("Read them", { permissionMode: 1 });
  const { requestId } = await openRequest(client);
  client.send("llm:permission-response", { requestId, approved: true, saveToChat: true });
  await agent.end();
  expect(resultsOf(agent).map(({ raw }) => raw)).toHaveLength(3);
  // One request in total: the saved answer has to settle the calls already waiting as well as
  // later ones.
  expect(client.events("llm:permission-request")).toHaveLength(1);
});

it("follows a change of the chat's mode from the next call on", async () => {
  const bash = { call: "Bash", input: { command: "echo one", description: "Try" } };
  provider.next(bash);
  provider.next(bash);
  provider.next("All right.");
  await client.request("chat:create-chat", project.path, "Chat", chatId);
  const agent = await run("Go", { permissionMode: 2 });
  const { requestId } = await openRequest(client);
  // The mode changes while the question is open, and that question still needs its answer. The
  // answer isn't saved to the chat, so when the second call passes without a question, the new
  // mode is the reason.
  expect(await client.request("chat:updatePermissionMode", project.path, chatId, 4)).toBe(true);
  client.send("llm:permission-response", { requestId, approved: true });
  await agent.end();
  expect(client.events("llm:permission-request")).toHaveLength(1);
});

it("lets a command and an agent end after their turn, and tells the chat", async () => {
  // The spawned agent is recognised by its system prompt and gets a standing reply. Its request
  // and the chat's next one can arrive in either order, so taking both from the queue could swap
  // them.
  provider.whenever(
    ({ system }) => system.includes("You are an agent"),
    ["I found it.", { usage: { input: 50, output: 5 } }],
  );
  // The command is held back until the file `go` exists. The test writes it only after the turn
  // has ended, so the command is sure to finish later than the turn.
  const command = `${waitsForFile("go")}; echo finished`;
  provider.next(
    { call: "Bash", input: { command, description: "Wait", background: true } },
    { call: "SpawnAgent", input: { name: "Finder", prompt: "Find it", background: true } },
  );
  provider.next("They work.");
  const agent = await run("Start both");
  await agent.end();
  await writeFile(join(project.path, "go"), "");
  const news = await vi.waitFor(() => {
    const enqueued = client.events("notification:enqueued");
    expect(enqueued).toHaveLength(2);
    return enqueued.map(({ notification }) => notification);
  });
  // Looked up by type, since either of the two may finish first.
  expect(news.find(({ type }) => type === "agent_completed")).toMatchObject({
    sessionId: chatId,
    outcome: "completed",
    result: "I found it.",
  });
  const ended = news.find(({ type }) => type === "process_completed");
  expect(ended).toMatchObject({ outcome: "completed", result: "finished\n", metadata: { exitCode: 0 } });
  expect(await client.request("task:get", ended?.taskId as string)).toMatchObject({ status: "completed" });
  // Draining hands out the notifications and empties the list: two the first time, none the
  // second.
  expect(await client.request("notification:drain", chatId, "turn")).toHaveLength(2);
  expect(await client.request("notification:drain", chatId, "turn")).toEqual([]);

  const child = (await client.request("task:list")).find(({ type }) => type === "agent")
    ?.childSessionId as string;
  const { messages } = await client.request("chat:get-conversation-history", project.path, child);
  expect(messages.map(({ id }) => id)).toEqual([`${child}::subagent-user`, `${child}::subagent-assistant`]);
});

it("goes on where a provider broke off, and answers the next request of an id that failed", async () => {
  const write = { call: "Write", input: { file_path: "a.txt", content: "a", what: "Add a", why: "Asked" } };
  const textOf = (agent: AgentRun) => agent.events().flatMap(({ delta }) => delta?.text ?? []);
  // The connection breaks after some text and a call. The next reply goes on with "tence." and
  // repeats the call, so the text must join to "Half a sentence." and the write must leave one
  // result, not two.
  provider.next("Half a sen", write, { breakOff: true });
  provider.next("tence.", write);
  provider.next("Written.");
  const broken = await run("Talk");
  expect(await broken.end()).toMatchObject({ done: true });
  expect(textOf(broken).join("")).toBe("Half a sentence.Written.");
  expect(resultsOf(broken)).toHaveLength(1);

  provider.next("Half a sen", { breakOff: true });
  provider.next({ refuse: 401, message: "Bad key" });
  const failed = await run("Talk");
  expect((await failed.end()).error).toContain("Bad key");
  provider.next("A whole sentence.");
  // Uses the id of the failed run again. The text must be the new sentence alone, with nothing of
  // the "Half a sen" that came before.
  const again = await run("Talk", { id: failed.id });
  expect(await again.end()).toMatchObject({ done: true });
  expect(textOf(again).join("")).toBe("A whole sentence.");
});

it("waits for a server that is away for seconds where the program itself has asked, and tells the user at once", async () => {
  const outage = async (sentByUser: boolean) => {
    // The flag is part of the chat's id, so the two turns don't share a chat. It is announced with
    // chat:prepare-turn before the run starts.
    const turn = { chatId: `sent by the user: ${sentByUser}`, token: randomUUID(), prompt: "Go" };
    await client.request("chat:prepare-turn", { ...turn, cwd: project.path, sentByUser });
    provider.next({ breakOff: true });
    provider.next({ breakOff: true });
    return (await run("Go", { chatId: turn.chatId })).end();
  };
  expect((await outage(true)).error).toContain("socket hang up");
  // Registered between the two outages: the first has to end in an error, while the second must
  // find an answer when the host tries again.
  provider.whenever(
    () => true,
    () => ["Back again."],
  );
  expect(await outage(false)).toMatchObject({ done: true });
});

it("keeps 50 MB of output out of memory and out of the chat", async () => {
  // Linux gives VmRSS in kB, so 204800 becomes 200 after the division.
  const rss = async () =>
    Number(/VmRSS:\s+(\d+)/.exec(await readFile(`/proc/${testbed.vantre.process.pid}/status`, "utf8"))?.[1]) /
    1024;
  // A small command first, so that what the host loads for its first turn is part of the starting
  // level and isn't counted as growth.
  provider.next({ call: "Bash", input: { command: "echo small", description: "Warm up" } });
  provider.next("Ready.");
  await (await run("Warm up")).end();
  const before = await rss();
  // A line is 40 digits and a line break, 41 bytes, so 50,000,000 bytes make about 1.2 million
  // lines, which is why more than a million are expected below.
  provider.next({
    call: "Bash",
    input: {
      command: "yes 0123456789012345678901234567890123456789 | head -c 50000000",
      description: "Print",
    },
  });
  provider.next("That was much.");
  const agent = await run("Print");
  let most = 0;
  // Samples the memory every 20 ms while the command runs. A failed reading counts as 0 and so
  // can't raise the maximum.
  const watch = setInterval(async () => {
    most = Math.max(most, await rss().catch(() => 0));
  }, 20);
  await agent.end();
  clearInterval(watch);
  expect(most - before).toBeLessThan(50);
  const { outputFile, outputLineCount, stdout } = resultsOf(agent)[0].raw as Record<string, string>;
  // The file has to hold the output to the last byte, while the result keeps less than 10,000
  // characters and the model is told the path instead.
  expect((await stat(outputFile)).size).toBe(50_000_000);
  expect(outputFile).toContain(join(project.path, ".vantre", "chats", `chat-${chatId}`, "tool-output"));
  expect(outputLineCount).toBeGreaterThan(1_000_000);
  expect(stdout.length).toBeLessThan(10_000);
  expect(provider.requests.at(-1)?.messages.at(-1)?.results[0].text).toContain(outputFile);
});

it("answers questions by itself when the user lets it, and leaves keys out of errors", async () => {
  await client.request("store:set", "preferences", { autoAnswerQuestionsTimeoutSeconds: 10 });
  provider.next({ refuse: 400, message: `Bad key ${practicePreset.apiKey}` });
  const refused = await run("Hello");
  // The lookahead rejects the message if "practice-key" follows anywhere on the line, so the error
  // keeps its wording but not the key.
  expect((await refused.end()).error).toMatch(/^Error 400 Bad key (?!.*practice-key)/);

  provider.next({
    call: "AskUserQuestion",
    input: { questions: [{ question: "Tea?", options: [{ label: "Yes" }] }] },
  });
  const agent = await run("Ask");
  const { requestId, permissionInfo } = await openRequest(client);
  expect(permissionInfo).toMatchObject({ autoAnswerDeadline: expect.any(Number) });
  // Stops the countdown first, so that the answer below is certain to be the user's and not the
  // automatic one.
  client.send("llm:cancel-auto-answer", requestId);
  await vi.waitFor(() =>
    expect(client.events("llm:question-auto-answer-cancelled")).toEqual([{ requestId }]),
  );
  client.send("llm:permission-response", {
    requestId,
    approved: true,
    userAnswers: [{ question: "Tea?", answer: "No" }],
  });
  await agent.end();
  expect(resultsOf(agent)[0].raw).toBe('{"answers":[{"question":"Tea?","answer":"No"}]}');
});

it("leaves a question to the user who has begun to write in its chat, or has just sent something there", async () => {
  const draft = (text: string) => ({ id: "draft", draft: { text }, modifiedAt: Date.now() });
  const cancelled = () => client.events("llm:question-auto-answer-cancelled").length;
  // Names the chat after the number of requests so far: the first call uses the id ending in -0,
  // then -1 and -2. That is how a draft can be written for the first chat before it has asked
  // anything.
  const ask = async () => {
    provider.next({ call: "AskUserQuestion", input: { questions: [{ question: "Tea?" }] } });
    const before = client.events("llm:permission-request").length;
    await run("Ask", { chatId: `${chatId}-${before}` });
    await vi.waitFor(() => expect(client.events("llm:permission-request")).toHaveLength(before + 1));
    return `${chatId}-${before}`;
  };
  await client.request("unsent:write", `${chatId}-0`, draft("Don't"));
  // This chat has a draft already, so its countdown is cancelled as soon as the question comes.
  await ask();
  await vi.waitFor(() => expect(cancelled()).toBe(1));
  const written = await ask();
  const sent = await ask();
  // Neither of the two new chats has a draft, so the count stays at 1 until something is written
  // or sent there.
  expect(cancelled()).toBe(1);
  await client.request("unsent:write", written, draft("Don't"));
  // Read without polling: the event must have arrived by the time the request is answered.
  expect(cancelled()).toBe(2);
  await client.request("unsent:send", sent, draft("No tea"));
  expect(cancelled()).toBe(3);
});

it("tells a page that was loaded later, and a host that was started anew, of the tasks there were", async () => {
  const greet = `${waitsForFile("go")}; echo hi`;
  provider.next({ call: "Bash", input: { command: greet, description: "Greet", background: true } });
  // Runs for 63 seconds unless it is ended, so it is still at work when the later page connects
  // and when the host stops.
  provider.next({ call: "Bash", input: { command: sleep(63), description: "Wait", background: true } });
  provider.next("They run.");
  await (await run("Start")).end();
  await writeFile(join(project.path, "go"), "");
  await vi.waitFor(() => expect(client.events("notification:enqueued")).toHaveLength(1));
  // Asks for the registered tasks as a page does when it begins to listen, and waits until exactly
  // two have been reported to this client.
  const statuses = async (from: SocketClient) => {
    from.send("page:listens", "task:registered");
    return vi.waitFor(() => {
      const tasks = from.events("task:registered").map(({ task }) => task.status);
      expect(tasks).toHaveLength(2);
      return tasks;
    });
  };
  expect(await statuses(await connectClient(testbed.vantre.address))).toEqual(["completed", "running"]);

  // A stop in good order gives exit code 0 and takes the background command with it.
  expect(await testbed.vantre.stop()).toBe(0);
  expect(processesOf(sleep(63))).toEqual([]);
  await testbed.restart();
  client = testbed.client;
  // The finished task keeps its status over the restart, while the one that was cut off is now
  // reported as cancelled.
  expect(await statuses(client)).toEqual(["completed", "cancelled"]);
  // The first notification was never drained before the stop, so it has to outlast the restart and
  // come out together with the one for the cancelled task.
  const news = await client.request("notification:drain", chatId, "turn");
  expect(news.map(({ outcome }) => outcome)).toEqual(["completed", "cancelled"]);
});
