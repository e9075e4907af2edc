/*
 * Talks to a running host through a socket client, with scripted answers in place of a model's,
 * and checks what it suggests, renames and announces. A fresh testbed is opened before each test
 * and closed after it; its project, provider and client are shared through the variables below.
 * Tests that need an answer queue it first, since the request that follows is what uses it up.
 * Results are read from the reply, from the events sent to the client, or from the requests the
 * provider recorded.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { practicePreset } from "./support/agentRun";
import type { ScriptedProvider } from "./support/provider";
import type { SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
let project: Testbed["project"];
let provider: ScriptedProvider;
let client: SocketClient;
beforeEach(async () => {
  testbed = await openTestbed();
  ({ project, provider, client } = testbed);
});
afterEach(() => testbed.close());

const suggestion = (kind: string, title: string) => ({ kind, emoji: "🔧", title, prompt: `Do ${title}` });
/**
 * The order of the kinds matters: the tests address them by index. Index 1 of `three("first")` has
 * the title "first project-state" and the prompt "Do first project-state".
 */
const three = (title: string) =>
  ["continuation", "project-state", "stretch"].map((kind) => suggestion(kind, `${title} ${kind}`));

it("writes suggestions once, replaces the one that was used, and all when asked to", async () => {
  await writeFile(join(project.path, "README.md"), "A program that counts sheep");
  provider.next(JSON.stringify(three("first")));
  // Another path gets another model first, so the check on `model` below shows whose choice the
  // project's suggestions were written with.
  await client.request("on-merge-model-update", { ...practicePreset, model: "of-the-last" }, "/last");
  expect(await client.request("shortcuts:get-project", project.path)).toEqual({
    suggestions: null,
    isGenerating: true,
  });
  // A window that opens a project tells its helper model only after it has asked.
  await client.request("on-merge-model-update", practicePreset, project.path);
  // Reads the events anew at each call, so `at(-1)` is the latest one at that moment.
  const updates = () => client.events("shortcuts:updated");
  await vi.waitFor(() => expect(updates()).toHaveLength(1));
  const first = { suggestions: three("first"), isGenerating: false };
  expect(updates()[0]).toEqual({ projectPath: project.path, ...first });
  expect(JSON.stringify(provider.requests[0].body)).toContain("counts sheep");
  expect(provider.requests[0].body).toMatchObject({ model: practicePreset.model });
  expect(await client.request("shortcuts:get-project", project.path)).toEqual(first);

  provider.next(JSON.stringify(three("second")));
  const used = three("first")[1];
  await client.request("shortcuts:consume-slot", project.path, used.kind, used.prompt);
  // Only the slot that was used takes its text from the second answer; its neighbours keep theirs
  // from the first.
  const mixed = [three("first")[0], three("second")[1], three("first")[2]];
  expect(updates().at(-1)?.suggestions).toEqual(mixed);

  // An answer that is no list yields null in the reply, but must not wipe out the suggestions
  // stored before.
  provider.next("Sorry, no.");
  expect(await client.request("shortcuts:refresh-project", project.path)).toEqual({
    suggestions: null,
    isGenerating: false,
  });
  expect((await client.request("shortcuts:get-project", project.path)).suggestions).toEqual(mixed);
});

it("tells a hosted helper nothing of a chat that runs on this machine", async () => {
  await client.request("on-merge-model-update", practicePreset, project.path);
  for (const [title, isLocal] of [
    ["Public", false],
    ["Private", true],
  ] as const) {
    // The title serves as the chat's id too, so the next request can address the chat by it.
    await client.request("chat:create-chat", project.path, title, title);
    await client.request("chat:save-model-config", project.path, title, {
      version: 1,
      mainModel: null,
      isLocal,
    });
  }
  provider.next(JSON.stringify(three("first")));
  await client.request("shortcuts:refresh-project", project.path);
  // With the `g` flag, `match` returns each occurrence, so this also proves that "Public" is named
  // just once.
  expect(provider.requests[0].messages[0].text.match(/Public|Private/g)).toEqual(["Public"]);
});

it("renames a chat by its command, also one without a message yet", async () => {
  const rename = (args: string) =>
    client.request("slashcommand:execute-builtin", {
      commandName: "Rename",
      args,
      chatId: "c",
      projectPath: project.path,
    });
  expect(await rename("  ")).toMatchObject({ success: false });
  // No chat "c" exists yet. The name has to wait for it, and then wins over the title "Chat" given
  // at creation.
  expect(await rename("Sheep")).toMatchObject({ success: true });
  expect(await client.request("chat:get-all-chats", project.path)).toEqual([]);
  expect(await client.request("chat:create-chat", project.path, "Chat", "c")).toBe("c");
  expect(await client.request("chat:get-all-chats", project.path)).toMatchObject([{ title: "Sheep" }]);
});

it("tells a window about new command files, of its project and of the user", async () => {
  const names = async () => (await client.request("slashcommand:get-commands")).map(({ name }) => name);
  expect(await names()).toEqual(["docs", "rename", "fix", "implement", "issue", "issue_plan", "review"]);
  await writeFile(join(testbed.dataDir, "commands", "greet.md"), "Say hello to $1");
  await vi.waitFor(() => expect(client.events("slashcommands:updated")).toHaveLength(1));
  expect(await names()).toContain("greet");
  // The file is greet.md, so the lookup has to ignore case.
  expect(await client.request("slashcommand:get-command", "GREET")).toMatchObject({
    content: "Say hello to $1",
  });
});

it("says that phones can't connect, whatever is switched", async () => {
  const off = { isEnabled: false, connection: "off", reason: expect.stringContaining("relay") };
  expect(await client.request("remote-access:get-status")).toMatchObject(off);
  expect(await client.request("remote-access:set-enabled", true)).toMatchObject(off);
});
