/*
 * Damages the data files of a stopped Vantre, starts it again and asks what is left. Tests that
 * need sound data first make it through the client, then stop the process before planting the
 * damage, so that a running Vantre can't write over it. After the restart, requests must answer
 * with the sound part, while keptOf looks for the original text beside each damaged file. The last
 * test goes the other way: it sends bad input, which must be refused.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { BENCHMARKS_FOLDER, EXERCISES_FOLDER } from "../contract";
import { addRoutine } from "./support/routines";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
beforeEach(async () => {
  testbed = await openTestbed({ opensProject: true });
});
afterEach(() => testbed?.close());

async function put(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, text);
}

/**
 * Finds copies by name: whatever in the same folder starts with the file's name plus .damaged
 * counts. It returns their contents, so a comparison with [text] checks both that the copy is
 * exact and that there is just one.
 */
async function keptOf(path: string): Promise<string[]> {
  const names = (await readdir(dirname(path))).filter((name) => name.startsWith(`${basename(path)}.damaged`));
  return Promise.all(names.map((name) => readFile(join(dirname(path), name), "utf8")));
}

it("starts with what is sound in files of the wrong shape, and keeps each as it was", async () => {
  const { dataDir, project } = testbed;
  const id = await addRoutine(testbed.client, {});
  await testbed.vantre.stop();
  // The stored record is reused, so one list holds null, the sound routine and an entry with a
  // number for a routine. Of these, only the middle one may come back.
  const { routines } = JSON.parse(await readFile(join(dataDir, "routines/routines.json"), "utf8"));
  const provider = { id: "mine", models: [] };
  const files = Object.entries({
    "routines/routines.json": { routines: [null, ...routines, { routine: 7 }], worktrees: 7 },
    [`routines/runs/${id}.json`]: { runs: {} },
    "settings.json": { onboardingDone: true, customProviders: [null, provider, { id: "other" }] },
    "studio.json": { projects: 7 },
    "apps/apps.json": { apps: { a: null, b: { label: "b", installation: 7 } } },
    "mcp-servers.json": { user: null, switchedOff: 7 },
    "skills.json": { switchedOff: 7 },
    "notifications.json": { chat: 7 },
    "project-permissions.json": { [project.path]: { allowedCommands: "rm" } },
    "windows.json": { windows: { 1: {} } },
  }).map(([name, content]) => [join(dataDir, name), JSON.stringify(content)]);
  for (const [path, text] of files) await put(path, text);
  // The record of app b has a number for its installation, yet the app's own files must outlive
  // both starts.
  await put(join(dataDir, "apps/installed/b/1/index.html"), "the app");
  await put(join(dataDir, "port"), "");

  // The second start finds what the first one left. It must answer the same and add no second
  // copy, or keptOf would return two texts.
  for (const _start of [1, 2]) {
    await testbed.restart();
    const { client } = testbed;
    expect(await client.request("routines:list")).toMatchObject({ routines: [{ id }] });
    expect(await client.request("providers:get")).toMatchObject([provider]);
    expect((await client.request("project:loadPermissions", project.path)).allowedCommands).toEqual([]);
    await client.request("skill:get-all");
    for (const [path, text] of files) expect(await keptOf(path), path).toEqual([text]);
  }
  expect(await readFile(join(dataDir, "apps/installed/b/1/index.html"), "utf8")).toBe("the app");
});

it("keeps the sound benchmark runs, dictations and facts beside damaged ones", async () => {
  const { dataDir, project } = testbed;
  for (const uid of ["good", "bad", "astray"]) {
    await testbed.client.request("benchmark:createRun", {
      runName: uid,
      runUid: uid,
      runTimestamp: 1,
      suite: "polyglot",
      languages: ["go"],
      smallModels: [],
      largeModels: ["large"],
      benchmarkDir: join(project.path, BENCHMARKS_FOLDER, EXERCISES_FOLDER),
      runDir: "",
      chatSessions: 1,
      docker: { containerName: "box" },
      buildAndTest: false,
      shuffleArtifacts: false,
    });
  }
  await testbed.client.request("benchmark:appendCase", "good", { language: "go", problem_slug: "bob" });
  await testbed.vantre.stop();
  // This record stays well formed, so no copy of it is expected and it isn't among the files
  // below. Only its runDir now points at the project folder: a deletion that followed it would
  // take the project along.
  const astray = join(dataDir, "benchmarks/runs/astray/run.json");
  const run = JSON.parse(await readFile(astray, "utf8"));
  await put(astray, JSON.stringify({ ...run, config: { ...run.config, runDir: project.path } }));
  const dictation = {
    id: `seg_${crypto.randomUUID()}`,
    startedAt: "2020-01-01",
    durationMs: 1,
    status: "done",
  };
  const fact = { key: "name", value: "Ada", userConfirmed: true, source: "onboarding", updatedAt: 1 };
  const files = Object.entries({
    "benchmarks/runs/bad/run.json": { config: {} },
    "benchmarks/runs/good/7.json": { id: 7, errors: null },
    "dictation/history.json": { entries: [dictation, { ...dictation, transcript: {} }] },
    "profile.json": { facts: [fact, { key: "name", source: {} }] },
  }).map(([name, content]) => [join(dataDir, name), JSON.stringify(content)]);
  for (const [path, text] of files) await put(path, text);
  await testbed.restart();

  const { request } = testbed.client;
  await request("benchmark:deleteRun", "astray");
  expect(await readdir(project.path)).toContain(BENCHMARKS_FOLDER);
  // The run called bad is out because of its record, and astray was deleted. The good one stays
  // listed although one of its cases, 7.json, is damaged.
  expect(await request("benchmark:getRuns")).toMatchObject([{ uid: "good" }]);
  expect(await request("benchmark:listArtifacts", "good")).toMatchObject([{ problem_slug: "bob" }]);
  // Both entries share an id, as the second is spread from the first. The one with an object for a
  // transcript must go without taking the other along.
  expect(await request("dictation:history-list")).toEqual([dictation]);
  expect(await request("profile:getFactsByKey", "name")).toEqual([fact]);
  for (const [path, text] of files) expect(await keptOf(path), path).toEqual([text]);
});

it("opens a project whose list, layout and records are damaged", async () => {
  const project = testbed.project.path;
  const at = (name: string) => join(project, ".vantre/chats", name);
  for (const id of ["a", "b"]) await testbed.client.request("chat:create-chat", project, "Kept", id);
  await testbed.vantre.stop();
  const tab = { id: "a", type: "chat" };
  // One line for each kind of damage: null, a number, a null chat and a title that is an object.
  // The title Kept can't come from here, but chat-a/chat.json is left as it was written.
  await put(at("index.jsonl"), 'null\n7\n{"chat":null}\n{"chat":{"id":"a","title":{}}}');
  await put(at("chat-b/chat.json"), '{"title":{},"updatedAt":1}');
  await put(at("chat-a/records/ui-state.json"), '{"cut');
  await put(at("chat-a/records/branch-selections.json"), JSON.stringify({ a: { b: 1 }, c: 2 }, null, 2));
  await put(at("layout.json"), JSON.stringify({ tabs: [tab], groups: 7, paneTree: { type: "split" } }));
  await put(at("chat-a/records/file-diffs.json"), '{"m":{"fileDiffs":[{"diffId":{"filepath":7}}]}}');
  await testbed.restart();

  const { request } = testbed.client;
  const chats = await request("chat:get-all-chats", project);
  // Chat b has an object for a title in its own record too, so it gets the name Chat instead of
  // vanishing.
  expect(chats.map(({ title }) => title)).toEqual(["Kept", "Chat"]);
  expect(await request("chat:get-tab-state", project)).toEqual({
    tabs: [tab],
    dockedBrowserTabs: {},
    closedTabStack: [],
  });
  expect(await request("chat:get-chat-file-diffs", project, "a")).toEqual({});
  // Saving replaces the cut-off file, so its old text has to be set aside by then.
  await request("chat:save-ui-state", project, "a", { x: 1 });
  expect(await keptOf(at("chat-a/records/ui-state.json"))).toEqual(['{"cut']);
  expect(await request("chat:get-branch-selections", project, "a")).toEqual({ a: { b: 1 }, c: 2 });
});

it("refuses to store what it couldn't read or find again", async () => {
  const project = testbed.project.path;
  // The cast loosens the types of the channels, so that wrong arguments can be sent at all.
  const request = testbed.client.request as (channel: string, ...args: unknown[]) => Promise<unknown>;
  const calls: [string, ...unknown[]][] = [
    ["store:set", "customProviders", [null]],
    ["app-behavior:set-minimize-to-tray", {}],
    ["chat:create-chat", project, {}, "a"],
    ["chat:create-chat", project, "Title", "../a"],
    ["notification:enqueue", { sessionId: 7 }],
    ["write-file-content", "../nowhere/a.txt", null],
    ["deleteFolder", "../nowhere"],
  ];
  for (const call of calls) await expect(request(...call), call[0]).rejects.toThrow();
  // Two of the refused calls would have created a chat, so the empty list shows that neither left
  // one behind.
  expect(await request("chat:get-all-chats", project)).toEqual([]);
});
