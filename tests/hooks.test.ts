/*
 * Sets up two global hooks, a command for submitted messages and an injected text after tools, and
 * checks what reaches the model through the provider's recorded requests. The hooks are stored
 * once before the tests and apply to all of them. The command also appends to a file in the
 * project, so the number of its runs can be told apart from the number of requests that carry its
 * output.
 */
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type Hook, PermissionMode } from "../contract";
import { runAgent } from "./support/agentRun";
import { callTools } from "./support/callTools";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;

beforeAll(async () => {
  testbed = await openTestbed();
  const on = { name: "", enabled: true };
  const globalHooks: Hook[] = [
    {
      ...on,
      id: "1",
      event: "user_message_submitted",
      action: { type: "command", command: "echo Heard {{prompt}} | tee -a heard" },
    },
    {
      ...on,
      id: "2",
      event: "tool_after",
      action: { type: "inject", context: "After {{toolName}}: {{success}}" },
    },
  ];
  await testbed.client.request("store:set", "hooksConfig", { globalHooks });
});
afterAll(() => testbed.close());

it("runs once for a user's turn and for a message into it, and never for a hidden turn", async () => {
  const { client, provider, project } = testbed;
  const chatId = randomUUID();
  // Wraps work in one prepared turn: prepare, use the token, release. The token links a model
  // request to the hook output made for that turn.
  const turn = async (prompt: string, sentByUser: boolean, work: (token: string) => Promise<unknown>) => {
    const token = randomUUID();
    await client.request("chat:prepare-turn", { chatId, token, prompt, cwd: project.path, sentByUser });
    await work(token);
    await client.request("chat:release-turn", chatId, token);
  };
  // Runs the agent without tools and gives the text of the first message sent to the model. It is
  // a bare "Go on" if no hook has added anything.
  const read = async (preparationToken?: string) => {
    const { requests } = await callTools(testbed, [], { chatId, preparationToken, disableTools: true });
    return requests[0].messages[0].text;
  };

  await turn("hidden", false, async (token) => expect(await read(token)).toBe("Go on"));
  await turn("first", true, async (token) => {
    // Without the token the request gets nothing, although the turn is prepared.
    expect(await read(undefined)).toBe("Go on");
    // Two runs with the same token both get the words. The file checked at the end has a single
    // "Heard first", so the command must not run again for a retry.
    for (const _ of ["request", "retry"])
      expect(await read(token)).toMatch(/^Go on\s*<system-reminder>\nHeard first\n/);

    // The long pause keeps the run busy while the second message is sent into it. The reply
    // "Seen." is for the request after that.
    provider.next({ pause: 60_000 });
    provider.next("Seen.");
    // Asked for before the run starts, so that its request can't be missed. The injection waits
    // for it and thereby falls into the running turn.
    const waiting = provider.request(provider.requests.length + 1);
    const run = await runAgent(client, "Go on", {
      projectDir: project.path,
      chatId,
      preparationToken: token,
    });
    await waiting;
    await client.request("llm:inject-user-message", "second", run.id, [], "injected");
    await client.request("llm:flush-user-injection", run.id);
    await run.end();
    expect(provider.requests.at(-1)?.messages.at(-1)?.text).toContain("Heard second");
  });
  // The command appends, so two lines mean two runs in all: none for the hidden turn, one for the
  // first message and one for the injected message.
  expect(await readFile(join(project.path, "heard"), "utf8")).toBe("Heard first\nHeard second\n");
});

it("adds its words to the result of a call that ran, for the model alone", async () => {
  const { results, requests } = await callTools(
    testbed,
    [
      ["TodoWrite", { todos: [] }],
      ["Glob", { pattern: "*" }],
      ["Bash", { command: "touch denied", description: "Touch" }],
    ],
    { permissionMode: PermissionMode.EditFreely },
  );
  // The last request holds the results of all three calls. The Bash call gets no words, which
  // gives undefined: it wasn't allowed in this mode and so never ran.
  const read = requests
    .at(-1)
    ?.messages.flatMap(({ results }) => results.map(({ text }) => /After .*/.exec(text)?.[0]));
  expect(read).toEqual(["After TodoWrite: true", "After Glob: true", undefined]);
  // The raw results are what the client receives, and the hook's words must not show there.
  expect(JSON.stringify(results.map(({ raw }) => raw))).not.toContain("After");
});

it("tests a hook on a tool that the agent has, or would have from a server that isn't connected", async () => {
  const { client, project } = testbed;
  const test = (pattern: string) =>
    client.request(
      "hooks:test",
      {
        id: "3",
        name: "",
        enabled: true,
        event: "tool_after",
        matches: [{ field: "toolName", pattern }],
        action: { type: "inject", context: "After {{toolName}}" },
      },
      project.path,
    );
  // Part of a name is enough to match, and the output is filled in with the full name of the tool
  // found.
  expect(await test("Todo")).toMatchObject({ matched: true, output: "After TodoWrite" });
  // No such server is connected, but the mcp__ form alone makes the name possible. The same word
  // without it matches nothing.
  expect(await test("mcp__nowhere")).toMatchObject({ matched: true });
  expect(await test("Nowhere")).toMatchObject({ matched: false });
});
