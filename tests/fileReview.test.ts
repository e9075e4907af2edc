/*
 * Lets a scripted agent change files in a test project and then has the host take the changes
 * back, checking the files on the disk and, in some tests, the host's list of changes. The agent's
 * run ends before the host is asked about the chat. The tests differ in what else happens: the
 * host is killed or restarted, the agent renames the file itself, or it is moved from outside.
 * `client` is shared and has to be taken from the testbed again after each restart.
 */
import { randomUUID } from "node:crypto";
import { mkdir, readFile, rename, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { runAgent } from "./support/agentRun";
import type { ScriptedProvider } from "./support/provider";
import type { SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
let project: Testbed["project"];
let provider: ScriptedProvider;
let client: SocketClient;

beforeAll(async () => {
  testbed = await openTestbed();
  ({ project, provider, client } = testbed);
});
afterAll(() => testbed.close());

it("takes back what an agent edited, wrote and changed by a command, also after the host was killed", async () => {
  const at = (name: string) => join(project.path, name);
  const before = "one\r\ntwo\r\n";
  await writeFile(at("a.txt"), before);
  const why = { what: "Change it", why: "Asked" };
  provider.next({ call: "Read", input: { file_path: "a.txt" } });
  provider.next({ call: "Edit", input: { file_path: "a.txt", old_string: "two", new_string: "2", ...why } });
  provider.next({ call: "Write", input: { file_path: "new/b.txt", content: "b\n", ...why } });
  // This change goes through the shell, not through a file tool, and has to be captured as well.
  // It explains the counts below for a.txt, 2 added and 1 removed: two became 2, and three was
  // appended.
  provider.next({ call: "Bash", input: { command: "echo three >> a.txt", description: "Add a line" } });
  provider.next("Done.");
  const agent = await runAgent(client, "Change files", { projectDir: project.path, chatId: "review" });
  await agent.end();

  const chat = { chatId: "review", projectDir: project.path };
  const entries = () => client.request("fcs:list", chat).then((list) => list.entries);
  // The appended line may reach the list a little after the agent has ended, so it's waited for
  // before the entries are compared.
  await vi.waitFor(async () => expect((await entries())[0]?.currentContent).toContain("three"));
  expect(await entries()).toMatchObject([
    { filePath: at("a.txt"), baselineContent: before, baselineExisted: true, added: 2, removed: 1 },
    { filePath: at("new/b.txt"), baselineExisted: false, added: 1 },
  ]);
  expect(client.events("fcs:captured").every(({ reason }) => reason === "currentChatWrite")).toBe(true);

  // After a kill the host has nothing left in memory, so the texts for the revert must come from
  // what it had stored.
  await testbed.restart("SIGKILL");
  client = testbed.client;
  const reverted = await client.request("fcs:revertAll", chat);
  expect(reverted.map((answer) => answer.reverted)).toEqual([true, true]);
  expect(await readFile(at("a.txt"), "utf8")).toBe(before);
  await expect(stat(at("new/b.txt"))).rejects.toThrow("ENOENT");
});

it.each([
  ["mv old.txt new.txt", "new.txt"],
  ["mkdir lib && cd lib && mv ../old.txt .", "lib/old.txt"],
])("gives a file its old name that the agent has renamed before it edited it: %s", async (command, name) => {
  const chat = { chatId: randomUUID(), projectDir: project.path };
  // Made again for each row; the new chat id keeps the first row's changes out of the second's
  // revert.
  await writeFile(join(project.path, "old.txt"), "one\n");
  const why = { what: "Change it", why: "Asked" };
  provider.next({ call: "Bash", input: { command, description: "Rename it" } });
  provider.next({ call: "Read", input: { file_path: name } });
  provider.next({ call: "Edit", input: { file_path: name, old_string: "one", new_string: "1", ...why } });
  provider.next("Done.");
  await (await runAgent(client, "Rename", chat)).end();
  expect(await readFile(join(project.path, name), "utf8")).toBe("1\n");
  // The revert has to undo both steps: 1 becomes one again, and the file goes back from its new
  // name to old.txt.
  await client.request("fcs:revertAll", chat);
  expect(await readFile(join(project.path, "old.txt"), "utf8")).toBe("one\n");
  await expect(stat(join(project.path, name))).rejects.toThrow("ENOENT");
});

/** Makes the file, and lets an agent change its only line. */
async function letAgentChange(path: string, chat: { chatId: string; projectDir: string }): Promise<void> {
  await writeFile(path, "one\n");
  const why = { what: "Change it", why: "Asked" };
  provider.next({ call: "Read", input: { file_path: path } });
  provider.next({ call: "Edit", input: { file_path: path, old_string: "one", new_string: "1", ...why } });
  provider.next("Done.");
  await (await runAgent(client, "Shorten", chat)).end();
}

it("takes back what an agent has changed in an open file that another program has renamed since", async () => {
  const chat = { chatId: randomUUID(), projectDir: project.path };
  const [from, to] = ["notes.txt", "inspection.txt"].map((name) => join(project.path, name));
  await letAgentChange(from, chat);
  const told = () => client.events("file-change").filter(({ path }) => path === from).length;
  const before = told();
  await client.request("watch-file", from);
  // An event beyond those counted before shows that the watch is at work. A rename made earlier
  // could go unseen.
  await vi.waitFor(() => expect(told()).toBeGreaterThan(before));
  await rename(from, to);
  const entries = () => client.request("fcs:list", chat).then((list) => list.entries);
  await vi.waitFor(async () => expect(await entries()).toMatchObject([{ filePath: to }]));
  await client.request("fcs:revertAll", chat);
  // Only the text goes back. The rename wasn't the agent's, so the file keeps its new name.
  expect(await readFile(to, "utf8")).toBe("one\n");
});

it("opens a file that was moved since an agent changed it, and takes the changes back", async () => {
  const chat = { chatId: randomUUID(), projectDir: project.path };
  const [from, to] = ["letter.txt", "8B/Mill unit/letter.txt"].map((path) => join(project.path, path));
  await client.request("set-project-dir", project.path);
  await letAgentChange(from, chat);
  await mkdir(dirname(to), { recursive: true });
  await rename(from, to);
  // Each request names the old path and must lead to the new one. This is run again after the
  // restart, so the link between the two paths has to hold for a new host process too.
  const open = async () => {
    expect(await client.request("file:open-in-editor", from, chat.chatId)).toEqual({ success: true });
    expect(client.events("file:open-in-editor").at(-1)).toMatchObject({ filePath: to });
    expect(await client.request("find-file", [from], chat.chatId)).toBe(to);
  };
  await open();
  expect((await client.request("fcs:list", chat)).entries).toMatchObject([{ filePath: to }]);
  await testbed.restart();
  client = testbed.client;
  await client.request("set-project-dir", project.path);
  await open();
  await client.request("fcs:revertAll", chat);
  expect(await readFile(to, "utf8")).toBe("one\n");
});
