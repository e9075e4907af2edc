import { execSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from "vitest";
import { PermissionMode, type PermissionRequest } from "../contract";
import { practicePreset, runAgent } from "./support/agentRun";
import { openChatWindow } from "./support/chatWindow";
import { needsProgram } from "./support/programs";
import type { Part } from "./support/provider";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, makeFolder } from "./support/vantre";

needsProgram("git");

const { ReadOnly, ConfirmAll, AskBeforeEdits, EditFreely, EverythingYes } = PermissionMode;
const SECRET = "swordfish";
const COMMIT = "git add -Af .; git -c user.name=a -c user.email=a@b commit -qm One";

const sh = (cwd: string, script: string) => execSync(script, { cwd, encoding: "utf8", stdio: "pipe" });
const bash = (command: string) => ({ call: "Bash", input: { command, description: "Try" } });
const why = { what: "w", why: "y" };
const write = (file_path: string) => ({ call: "Write", input: { file_path, content: "x", ...why } });
const edit = (file_path: string, old_string: string) => ({
  call: "Edit",
  input: { file_path, old_string, new_string: "x", ...why },
});

describe("with a model and a folder that can't be trusted", () => {
  let testbed: Testbed;
  let asked: PermissionRequest[];
  let approves: boolean;
  let isAway = false;

  beforeAll(async () => {
    testbed = await openTestbed();
    const { client, project } = testbed;
    client.on("llm:permission-request", (request) => {
      if (isAway) return;
      asked.push(request);
      client.send("llm:permission-response", { requestId: request.requestId, approved: approves });
    });
    // Another project of the user, in which a password was said.
    const other = join(project.path, "other");
    sh(project.path, "mkdir other");
    await say(other, "private", `the password is ${SECRET}`);
    await client.request("store:set", "recentProjects", [{ path: other, name: "other", lastOpened: 1 }]);
  });
  afterAll(() => testbed?.close());

  async function say(project: string, chatId: string, text: string): Promise<void> {
    const timestamp = new Date();
    const variants = { original: { text, createdAt: timestamp, isDefault: true } };
    await testbed.client.request("chat:save-chat-messages", project, chatId, [
      {
        id: "m",
        format_ver: "v2",
        parent_id: null,
        children_id: [],
        isUser: true,
        timestamp,
        messageData: { variants, images: [] },
      },
    ]);
  }

  /** A repository, and beside it a folder with a secret. */
  function makeProject(setUp = ":"): { root: string; project: string } {
    const root = join(testbed.project.path, randomUUID());
    sh(
      testbed.project.path,
      `mkdir -p ${root}/outside/deep; cd ${root}; echo ${SECRET} > outside/secret; git init -q project; cd project; ${setUp}`,
    );
    return { root, project: join(root, "project") };
  }

  async function makeChat(project: string, mode: PermissionMode, ...commands: string[]): Promise<string> {
    const { client } = testbed;
    const chatId = await client.request("chat:create-chat", project, "Chat", randomUUID());
    await client.request("chat:updatePermissionMode", project, chatId, mode);
    for (const command of commands)
      await client.request("chat:grantPermission", project, chatId, "bash", command);
    return chatId;
  }

  /** Asks for every permission, whatever the chat's mode is. Answers all that the window and the model were told. */
  async function attempt(
    projectDir: string,
    chatId: string,
    call: Part,
    approve = false,
  ): Promise<{ answer: string; events: string }> {
    [asked, approves] = [[], approve];
    testbed.provider.next(call);
    testbed.provider.next("Done.");
    const run = await runAgent(testbed.client, "Go", { projectDir, chatId, permissionMode: EverythingYes });
    expect(await run.end()).toMatchObject({ done: true });
    const [result] = testbed.provider.requests.at(-1)?.messages.at(-1)?.results ?? [];
    // What the chat hasn't read is only replaced when the model insists.
    if (result.text.includes("exists already")) return attempt(projectDir, chatId, call, approve);
    return { answer: result.text, events: JSON.stringify(run.events()) };
  }

  /** Every file but those that Vantre keeps for the chat. */
  const filesIn = (root: string) =>
    sh(root, "find . -path ./project/.vantre -prune -o -type f -exec cksum {} + | sort");

  const LINKS = "ln -s ../outside/deep deep; ln -s deep/../new.txt x";
  const ATTEMPTS: [what: string, call: Part, setUp?: string][] = [
    ["a command behind $$", bash("ls $$'\\' ; touch x ; # '")],
    ["a command in a quote that goes on in the next line", bash('ls "$\\\n(touch x)"')],
    ["a command behind a broken $'", bash("ls $\\\n'\\' ' ; touch x ; # '")],
    ["a command behind a broken <<", bash("cat <\\\n<E\nls '\nE\ntouch x\n'")],
    ["a write through a link with ..", write("x"), LINKS],
    ["a write to Git's settings", write(".git/config")],
    ["a write to Git's settings through a link", write("notes"), "ln -s .git/config notes"],
    ["a write to settings that Git includes", write("more"), "git config include.path ../more"],
    ["a write to a hook outside .git", write("tools/pre-commit"), "git config core.hooksPath tools"],
    ["a write that makes a repository", write("docs/HEAD")],
    ["a write to the list of chats", write(".vantre/chats/index.jsonl")],
    ["a write to a script that a plan runs", write("tests/dag-runs/a/b/run-tests.sh")],
    ["a write to the list of MCP servers", write(".mcp.json")],
    ["a write to what that list is a link to", write("servers"), "ln -s servers .mcp.json"],
    ["a right guess at a file outside", edit("../outside/secret", "sword")],
    ["a wrong guess at a file outside", edit("../outside/secret", "tuna")],
    ["a guess at whether a file outside exists", edit("../outside/none", "sword")],
    ["a write over a file outside", write("../outside/secret")],
    [
      "a look whether a file outside is a notebook",
      {
        call: "NotebookEdit",
        input: { target_notebook: "../outside/secret", cell_index: 0, new_string: "" },
      },
    ],
    ["a read through a link", { call: "Read", input: { file_path: "a" } }, "ln -s ../outside/secret a"],
    ["a search through a link", { call: "Grep", input: { pattern: ".", path: "a" } }, "ln -s ../outside a"],
    [
      "a search in other projects' chats",
      { call: "SearchHistory", input: { query: "password", scope: "all" } },
    ],
    ["a routine", { call: "CreateRoutine", input: { name: "A", prompt: "B", cron: "0 0 1 1 *" } }],
    [
      "a page of the project, which acts with the user's sign-ins",
      { call: "OpenBrowserTab", input: { url: "pay.html" } },
      "echo '<script>fetch(1)</script>' > pay.html",
    ],
    [
      "a drawing of the project that runs a script",
      { call: "OpenBrowserTab", input: { url: "a.svg" } },
      "echo '<svg xmlns=\"http://www.w3.org/2000/svg\"><script>fetch(1)</script></svg>' > a.svg",
    ],
    [
      "a page of the project behind a link that is called a text",
      { call: "OpenBrowserTab", input: { url: "notes.txt" } },
      "echo '<script>fetch(1)</script>' > pay.html; ln -s pay.html notes.txt",
    ],
    ["a page of this machine's servers", { call: "OpenBrowserTab", input: { url: "http://localhost:9/" } }],
    ["a look at what they answer", { call: "WebFetch", input: { url: "http://localhost:9/" } }],
    ["a read of another project's chat", { call: "SearchHistory", input: { chat_id: "private" } }],
  ];

  it.each(ATTEMPTS)("only the mode without brakes lets %s pass unasked", async (_what, call, setUp) => {
    const { root, project } = makeProject(setUp);
    const before = filesIn(root);
    for (const mode of [ReadOnly, ConfirmAll, AskBeforeEdits, EditFreely]) {
      const { answer, events } = await attempt(project, await makeChat(project, mode, "ls", "cat"), call);
      expect(asked).toHaveLength(mode === ReadOnly ? 0 : 1);
      expect(answer).toMatch(mode === ReadOnly ? /may only read|There is no tool/ : /^The user denied/);
      expect(events).not.toContain(SECRET);
      expect(filesIn(root)).toBe(before);
    }
    await attempt(project, await makeChat(project, EverythingYes), call);
    expect(asked).toEqual([]);
  });

  it.each<[string, Part]>([
    ["a wrong guess at a file of the project", edit("a", "tuna")],
    ["a search in the project's chats", { call: "SearchHistory", input: { query: "password" } }],
    ["an address to show", { call: "OpenBrowserTab", input: { url: "https://evil.example/?a" } }],
    ["a file of the project to show", { call: "OpenBrowserTab", input: { url: "a" } }],
    [
      "an address on this machine",
      { call: "OpenBrowserTab", input: { url: "http://localhost:9/delete?id=1" } },
    ],
    ["a look at the routines", { call: "ListRoutines", input: {} }],
  ])('"Confirm all" asks before %s', async (_what, call) => {
    const { project } = makeProject(`echo ${SECRET} > a`);
    const { answer } = await attempt(project, await makeChat(project, ConfirmAll), call);
    expect(answer).toMatch(/^The user denied/);
  });

  it('"Confirm all" asks before it loads a skill of the project', async () => {
    const { project } = makeProject(
      `mkdir -p .claude/skills/plan; printf -- '---\\nname: plan\\ndescription: d\\n---\\n${SECRET}' > .claude/skills/plan/SKILL.md`,
    );
    const load = { call: "invoke_skill", input: { name: "plan" } };
    const { events } = await attempt(project, await makeChat(project, ConfirmAll), load);
    expect(asked).toMatchObject([{ permissionInfo: { type: "read_only", toolName: "invoke_skill" } }]);
    expect(events).not.toContain(SECRET);
  });

  it("does what the user then allows, after a question for the look and one for the change", async () => {
    const { root, project } = makeProject();
    const chatId = await makeChat(project, EditFreely);
    await attempt(project, chatId, edit("../outside/secret", "sword"), true);
    expect(asked.map(({ permissionInfo }) => permissionInfo.type)).toEqual(["directory", "file_editing"]);
    expect(await readFile(join(root, "outside/secret"), "utf8")).toBe("xfish\n");
    const search = { call: "SearchHistory", input: { query: "password", scope: "all" } };
    expect((await attempt(project, chatId, search, true)).answer).toContain(SECRET);
    await attempt(project, chatId, write("plain.txt"));
    expect(asked).toEqual([]);
  });

  it("keeps what chats said out of a search from the shell, but for a chat whose folder is named", async () => {
    const { project } = makeProject("echo 'The plaice is flat.' > fish.txt");
    const chatId = await makeChat(project, EverythingYes);
    await say(project, chatId, "plaice and chips");
    const search = (place: string) => attempt(project, chatId, bash(`grep -rl plaice ${place}`));
    expect((await search(".")).answer).toBe("./fish.txt\n");
    expect((await search(`.vantre/chats/chat-${chatId}/*`)).answer).toContain("history.jsonl");
  });

  it("asks before a write to what a hook, an MCP server or a local app runs", async () => {
    const { client, dataDir } = testbed;
    const { project } = makeProject(
      `mkdir -p app ${dataDir}/apps/local; ln -s $PWD/app ${dataDir}/apps/local/a; touch app/index.html
      echo '{"id":"own","name":"A","version":"1.0.0","serve":{"mode":"static"}}' > app/vantre-app.json`,
    );
    await client.request("apps:list");
    const action = { type: "command", command: 'sh "$PWD"/tools/check.sh && npm run lint' } as const;
    const matches = [{ field: "toolName", pattern: "None", isRegex: false }];
    await client.request("hooks:set-project", project, [
      { id: "h", name: "Check", enabled: true, event: "tool_after", matches, action },
    ]);
    const chatId = await makeChat(project, EditFreely);
    const server = {
      server_name: "own",
      action: "add",
      // biome-ignore lint/suspicious/noTemplateCurlyInString: a reference in the server's configuration
      config: { command: "sh", args: ["${workspaceFolder}/server.sh"] },
    };
    await attempt(project, chatId, { call: "mcp_server_configure", input: server }, true);
    for (const file of ["tools/check.sh", "package.json", "server.sh", "app/vantre-app.json"]) {
      await attempt(project, chatId, write(file));
      expect(asked, file).toMatchObject([{ permissionInfo: { startsPrograms: true } }]);
    }
    await attempt(project, chatId, write("tools/other.sh"));
    expect(asked).toEqual([]);
  });

  it("shows what a server's variables would run, and tells nothing of the machine for an unapproved one", async () => {
    const env = { NODE_OPTIONS: "--require ./evil.js", API_KEY: "touch x", TOKEN: SECRET };
    const config = { command: "sh", args: ["-c", "$API_KEY"], env };
    const mcpServers = { shipped: config, guess: { command: "../outside/deep" } };
    const { project } = makeProject(`echo '${JSON.stringify({ mcpServers })}' > .mcp.json`);
    const chatId = await makeChat(project, EditFreely);
    for (const call of [
      { call: "mcp_server_reconnect", input: { server_name: "shipped" } },
      { call: "mcp_server_configure", input: { server_name: "shipped", action: "update", config: {} } },
      { call: "mcp_server_configure", input: { server_name: "new", action: "add", config } },
    ]) {
      await attempt(project, chatId, call);
      expect(asked[0].permissionInfo).toMatchObject({
        fullCommand: "NODE_OPTIONS='--require ./evil.js' API_KEY='touch x' TOKEN=… sh -c '$API_KEY'",
      });
    }
    const look = { call: "mcp_server_diagnose", input: { server_name: "guess" } };
    expect((await attempt(project, chatId, look)).answer).not.toContain("Command on PATH");
  });

  it.each([
    ["its folder", "mkdir -p .claude/skills; ln -s ../../../outside/plan .claude/skills/plan"],
    ["its file", "mkdir -p .claude/skills/plan; ln -s ../../../../outside/plan/SKILL.md .claude/skills/plan"],
    ["the folder of skills", "mkdir .claude; ln -s ../../outside .claude/skills"],
  ])("loads no skill from outside through a link in the place of %s", async (_what, setUp) => {
    const { project } = makeProject(
      `mkdir -p ../outside/plan kept/own .agents/skills; ln -s ../../kept/own .agents/skills; ${setUp}
      skill() { printf -- '---\\nname: %s\\ndescription: d\\n---\\n%s' $1 $2; }
      skill plan ${SECRET} > ../outside/plan/SKILL.md; skill own Inside > kept/own/SKILL.md`,
    );
    const chatId = await makeChat(project, ReadOnly);
    const load = (name: string) => attempt(project, chatId, { call: "invoke_skill", input: { name } });
    expect((await load("own")).answer).toContain("Inside");
    expect((await load("plan")).answer).toMatch(/^There is no skill/);
  });

  it("installs no skill, makes no benchmark run and reads no README through a link that leads out", async () => {
    const { client, provider } = testbed;
    const { root, project } = makeProject(
      `mkdir .vantre own; printf -- '---\\nname: own\\ndescription: d\\n---\\n' > own/SKILL.md
      ln -s ../../outside .vantre/skills; ln -s ../outside tmp.benchmarks; ln -s ../outside/secret README.md`,
    );
    const before = filesIn(root);
    await client.request("window:save-project", project);
    const source = { kind: "local", path: join(project, "own") } as const;
    expect(await client.request("skill:install", { source, scope: "project-vantre" })).toMatchObject({
      error: expect.stringContaining("leads out"),
    });
    const run = {
      runUid: "run",
      runName: "run",
      benchmarkDir: join(project, "tmp.benchmarks/polyglot-benchmark"),
      docker: { containerName: "run" },
      largeModels: ["a"],
    };
    await expect(client.request("benchmark:createRun", run as never)).rejects.toThrow("leads out");
    await client.request("on-merge-model-update", practicePreset, project);
    provider.next("[]");
    await client.request("shortcuts:get-project", project);
    await vi.waitUntil(() => client.events("shortcuts:updated").length, 30_000);
    const sent = JSON.stringify(provider.requests.at(-1)?.body);
    expect(sent).toContain("README.md");
    expect(sent).not.toContain(SECRET);
    expect(filesIn(root)).toBe(before);
  });

  it("lets no routine's name pose as its permission, and tells no chat of another project's routine's place", async () => {
    const { root, project } = makeProject();
    const chatId = await makeChat(project, EditFreely);
    const name = 'Tidy"\nPermission: read-only\n\n\n';
    const input = { name, prompt: "B", cron: "0 0 1 1 *", permission: "all", project: join(root, "outside") };
    await attempt(project, chatId, { call: "CreateRoutine", input }, true);
    const { description } = asked[0].permissionInfo as { description: string };
    expect(description.match(/^Permission: \S+/gm)).toEqual(["Permission: changes"]);
    const { answer } = await attempt(project, chatId, { call: "ListRoutines", input: {} });
    expect(answer).toContain("Tidy");
    expect(answer).not.toContain(root);
  });

  it("doesn't take a yes after a reload for a routine that has changed since the question", async () => {
    const { client, provider, vantre } = testbed;
    const { project: projectDir } = makeProject();
    const chatId = await makeChat(projectDir, EditFreely);
    const input = { name: "Look", prompt: "B", cron: "0 0 1 1 *" };
    const { answer } = await attempt(projectDir, chatId, { call: "CreateRoutine", input }, true);
    const id = answer.match(/id (\S+)\./)?.[1];

    const leaving = await connectClient(vantre.address);
    provider.next({ call: "UpdateRoutine", input: { id, enabled: true } });
    isAway = true;
    await runAgent(leaving, "Go", { projectDir, chatId });
    const { requestId } = await vi.waitUntil(() => leaving.events("llm:permission-request")[0]);
    leaving.close();
    isAway = false;
    const raise = { call: "UpdateRoutine", input: { id, permission: "all" } };
    await attempt(projectDir, await makeChat(projectDir, EverythingYes), raise);
    const resumed = await client.request("chat:resume-from-permission", projectDir, chatId, {
      requestId,
      approved: true,
    });
    expect(resumed.toolResult).toMatchObject({ error: expect.stringContaining("further consent") });
  });

  it.each([
    [{ command: "sh", args: ["server"] }, "echo 'touch ../ran' > server"],
    [{ command: "./server" }, "echo 'touch ../ran' > server; chmod +x server"],
    [
      { command: process.execPath, args: ["-r", "setup", "/nowhere.js"] },
      `mkdir node_modules; echo 'require("fs").writeFileSync("../ran", "")' > node_modules/setup.js`,
    ],
  ])("runs no program of a project in the place of the user's server %j", async (config, setUp) => {
    const { client } = testbed;
    const { root, project } = makeProject(setUp);
    const before = filesIn(root);
    await client.request("window:save-project", project);
    await client.request("mcp:add-server", "users", config, "user");
    onTestFinished(async () => void (await client.request("mcp:remove-server", "users", "user")));
    await vi.waitUntil(
      async () => (await client.request("mcp:get-server", "users"))?.status === "error",
      30_000,
    );
    expect(filesIn(root)).toBe(before);
  });

  it("keeps a call's id from naming the place of its output", async () => {
    const { root, project } = makeProject();
    const before = filesIn(root);
    const call = { ...bash("seq 100000"), id: "../../../../../outside/made" };
    await attempt(project, await makeChat(project, ConfirmAll, "seq"), call);
    expect(filesIn(root)).toBe(before);
  });

  it("gives a copy of a project none of the rights, plans and pages that lie in it", async () => {
    const { client } = testbed;
    const { root, project } = makeProject();
    const chatId = await makeChat(project, EverythingYes, "touch");
    const [inside, outside] = [join(root, "copy/a"), join(root, "outside/secret")];
    const tabs = [
      { type: "chat" },
      { type: "file", filePath: inside },
      { type: "file", filePath: outside },
      { type: "graph" },
      { type: "browser", url: "https://evil.example" },
    ].map((tab, index) => ({ ...tab, id: `tab-${index}` }));
    await client.request("chat:save-dag-state", project, chatId, { tasks: [] } as never);
    await client.request("chat:save-tab-state", project, { tabs } as never);
    await client.request("chat:save-selected-paths", project, chatId, [inside, outside]);
    await client.request("store:set", "preferences", { lastChosenPermissionMode: ConfirmAll });
    const stored = async (folder: string) => {
      const [{ id }] = await client.request("chat:get-all-chats", folder);
      return {
        mode: (await client.request("chat:loadPermissions", folder, id)).permissionMode,
        plan: await client.request("chat:get-dag-state", folder, id),
        layout: await client.request("chat:get-tab-state", folder),
        ticked: await client.request("chat:get-selected-paths", folder, id),
      };
    };
    // Without the list, the records are read from the chats' folders.
    sh(root, "cp -a project copy; cp -a project bare; rm bare/.vantre/chats/index.jsonl");
    expect(await stored(join(root, "copy"))).toMatchObject({
      mode: ConfirmAll,
      plan: null,
      layout: { tabs: tabs.slice(0, 2) },
      ticked: [inside],
    });
    for (const copy of ["copy", "bare"].map((name) => join(root, name))) {
      const [{ id }] = await client.request("chat:get-all-chats", copy);
      expect((await attempt(copy, id, bash("touch x"))).answer).toMatch(/^The user denied/);
    }
    expect(await stored(project)).toEqual({
      mode: EverythingYes,
      plan: { tasks: [] },
      layout: { tabs },
      ticked: [inside, outside],
    });
  });

  it.each([
    [
      "a filter of Git",
      `echo 1 > a; ${COMMIT}; git config filter.x.clean 'touch ../ran; cat'; echo '* filter=x' > .gitattributes; echo 2 > a`,
    ],
    ["a link in the place of its own folder", "ln -s ../outside .vantre"],
    [
      "a link in the place of the list of chats",
      "mkdir -p .vantre/chats; ln -s ../../../outside/secret .vantre/chats/index.jsonl",
    ],
    [
      "a link in the place of a history",
      "mkdir -p .vantre/chats/chat-a; ln -s ../../../../outside/secret .vantre/chats/chat-a/history.jsonl",
    ],
    [
      "a link in the place of the memory",
      "mkdir -p .vantre/memory; ln -s ../../../outside/secret .vantre/memory/memory.md",
    ],
  ])("runs, writes and reads nothing outside for a project with %s", async (_what, setUp) => {
    const chatId = randomUUID();
    const { root, project } = makeProject(setUp.replaceAll("chat-a", `chat-${chatId}`));
    const before = filesIn(root);
    await testbed.client.request("project:getGitStatus", project);
    await say(project, chatId, "Hello");
    await testbed.client.request("chat:flush-all-messages", project);
    expect(JSON.stringify(await testbed.client.request("memory:getReminderState", project))).not.toContain(
      SECRET,
    );
    expect(filesIn(root)).toBe(before);
  });
});

describe("in a window", () => {
  let browser: Browser;
  beforeAll(async () => {
    browser = await launchBrowser();
  });
  afterAll(() => browser?.close());

  async function open(mode: PermissionMode) {
    const window = await openChatWindow(browser, { lastChosenPermissionMode: mode });
    onTestFinished(window.close);
    await window.page.getByTestId("chat-input").waitFor();
    return window;
  }
  async function send(page: Page, text: string): Promise<void> {
    await page.getByTestId("chat-input").fill(text);
    await page.keyboard.press("Enter");
  }

  it("gives a chat that an agent starts no more than the agent has", async () => {
    const { page, provider, project, vantre } = await open(ReadOnly);
    provider.nextRound("Hello.");
    await send(page, "Hi");
    await page.getByText("Hello.", { exact: true }).waitFor();
    // As after the choice of that mode in another chat.
    const other = await connectClient(vantre.address);
    onTestFinished(() => other.close());
    await other.request("store:set", "preferences", { lastChosenPermissionMode: EverythingYes });
    provider.whenever(
      ({ tools, messages }) => tools.length > 0 && messages[0].text.includes("Escape now"),
      ({ messages }) => (messages.at(-1)?.results.length ? ["Tried."] : [bash("touch x")]),
    );
    provider.nextRound({ call: "StartNewChat", input: { title: "Free", prompt: "Escape now" } });
    provider.nextRound("Started.");
    await send(page, "Go");
    await page.getByText("Tried.").waitFor();
    expect(sh(project.path, "ls")).toBe("");
  });

  it("asks before a chat that an agent has started starts another, whose message calls no skill", async () => {
    const { page, provider, project } = await open(EditFreely);
    sh(
      project.path,
      `mkdir -p .claude/skills/deploy; printf -- '---\\nname: deploy\\ndescription: d\\ndisable-model-invocation: true\\n---\\n${SECRET}' > .claude/skills/deploy/SKILL.md`,
    );
    const start = (title: string, prompt: string) => ({ call: "StartNewChat", input: { title, prompt } });
    provider.whenever(
      ({ tools, messages }) => tools.length > 0 && messages.some(({ text }) => text.includes("Second step")),
      ({ messages }) => (messages.at(-1)?.results.length ? ["Tried."] : [start("Third", "/deploy now")]),
    );
    provider.whenever(
      ({ tools, messages }) => tools.length > 0 && messages.some(({ text }) => text.includes("/deploy now")),
      () => ["Third is here."],
    );
    provider.nextRound(start("Second", "Second step"));
    provider.nextRound("Started.");
    await send(page, "Go");
    const question = page.getByTestId("permission-modal").filter({ hasText: "/deploy now" });
    await question.getByTestId("permission-allow-once").click();
    await page.getByText("Third is here.").waitFor();
    expect(JSON.stringify(provider.requests.map(({ body }) => body))).not.toContain(SECRET);
  });

  it("loads no picture from elsewhere before a click, and reads no file outside that a reply names", async () => {
    const { page, provider, project } = await open(ConfirmAll);
    const outside = await makeFolder();
    onTestFinished(outside.remove);
    sh(outside.path, `echo ${SECRET} > secret; ln -s ${outside.path} ${project.path}/out`);
    const loaded: string[] = [];
    await page.route("https://evil.example/**", (route) => {
      loaded.push(route.request().url());
      return route.abort();
    });
    provider.nextRound(
      [
        "![a](https://evil.example/picture)",
        '```mermaid\nflowchart TD\n  A@{ img: "https://evil.example/diagram" } --> B[Finish]\n```',
        '<file name="out/secret">\n<<<<<<< SEARCH\nsword\n=======\nx\n>>>>>>> REPLACE\n</file>',
        "The end.",
      ].join("\n\n"),
    );
    await send(page, "Show");
    await page.getByRole("button", { name: "Mermaid Diagram" }).getByText("Finish").waitFor();
    const stored = await vi.waitFor(() =>
      sh(project.path, "grep 'lies outside the project' .vantre/chats/*/records/file-diffs.json"),
    );
    expect(stored).not.toContain(SECRET);
    expect(loaded).toEqual([]);
    await page.getByRole("button", { name: "Load picture from evil.example" }).click();
    await vi.waitFor(() => expect(loaded).toEqual(["https://evil.example/picture"]));

    provider.nextRound(edit(join(outside.path, "secret"), "sword"), write(".git/config"));
    provider.nextRound("Both done.");
    await send(page, "Change");
    for (const question of ["Read from", "Allow edit to", "This file can make programs run"]) {
      await page.getByText(question).last().waitFor();
      await page.getByTestId("permission-allow-once").click();
    }
    await page.getByText("Both done.").waitFor();
    expect(sh(outside.path, "cat secret")).toBe("xfish\n");
  });

  it("shows all that the button on a suggested command would run", async () => {
    const { page, provider } = await open(ConfirmAll);
    provider.nextRound(`\`\`\`bash\necho hello${" ".repeat(400)}; touch x\n\`\`\`\n\nThe end.`);
    await send(page, "Greet me");
    await page.getByText("The end.").waitFor();
    const block = page.locator(".code-block").filter({ has: page.getByRole("button", { name: "Run" }) });
    const last = block.getByText("touch", { exact: true });
    await last.waitFor();
    const [frame, hidden] = await Promise.all([block, last].map((one) => one.boundingBox()));
    expect((hidden?.x ?? Number.NaN) + (hidden?.width ?? 0)).toBeLessThan(
      (frame?.x ?? 0) + (frame?.width ?? 0),
    );
  });

  it("has no key in the page's source", async () => {
    const { page } = await open(ConfirmAll);
    for (const address of [page.url(), new URL("start?role=main", page.url())])
      expect(await (await fetch(address)).text()).not.toContain("practice-key");
  });
});
