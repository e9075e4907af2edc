/*
 * Puts requests to one testbed through a socket client and checks what it answers about opening
 * files, opening outside addresses and judging commands. The first test depends on its order: the
 * same project file is refused until a project folder is set, and a file elsewhere is refused
 * until a routine has run there.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { addRoutine, runToEnd } from "./support/routines";
import type { SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { makeFolder } from "./support/vantre";

let testbed: Testbed;
let project: string;
let client: SocketClient;

beforeAll(async () => {
  testbed = await openTestbed();
  client = testbed.client;
  project = testbed.project.path;
  await mkdir(join(project, "src"));
  await writeFile(join(project, "a.txt"), "1");
});
afterAll(() => testbed.close());

it("opens the project's files in the editor and says why it can't", async () => {
  const open = (path: string) => client.request("file:open-in-editor", path, "chat", 3, 4, true);
  expect(await open("a.txt")).toEqual({ success: false, reason: "no_project" });
  await client.request("set-project-dir", project);
  // The path is resolved before it is judged: the detour through src ends at a.txt directly under
  // the project, which is the filePath in the event.
  expect(await open("./src/../a.txt")).toEqual({ success: true });
  expect(client.events("file:open-in-editor")).toEqual([
    {
      filePath: join(project, "a.txt"),
      sourceChatId: "chat",
      planSeed: null,
      startLine: 3,
      endLine: 4,
      fromInlineFileLink: true,
    },
  ]);
  expect(await open("gone.txt")).toEqual({ success: false, code: "FILE_NOT_FOUND" });
  expect(await open("../data/settings.json")).toEqual({ success: false, reason: "outside_project" });

  // The report of a routine that works in another of the user's projects.
  const other = await makeFolder();
  // Registered at once, so the folder also goes when a later expectation fails.
  onTestFinished(other.remove);
  await writeFile(join(other.path, "b.txt"), "2");
  expect(await open(join(other.path, "b.txt"))).toEqual({ success: false, reason: "outside_project" });
  // Nothing but this finished routine lies between the refusal above and the success below for the
  // same path.
  await runToEnd(client, await addRoutine(client, { targetProject: other.path }));
  expect(await open(join(other.path, "b.txt"))).toEqual({ success: true });
});

it("opens nothing outside but web pages and local files", async () => {
  for (const address of ["file:///etc/passwd", "javascript:alert(1)", "-version", "vantre-file://other/etc"])
    await expect(client.request("browser:open-external", address)).rejects.toThrow("Only web pages");
});

it("blocks a command that would do harm, not one that asks for a password", async () => {
  const isSafe = async (command: string) => (await client.request("terminal:check-safety", command)).safe;
  expect(await isSafe("sudo apt install jq && npm test")).toBe(true);
  // The harmful part stands behind &&, so judging only the first command would miss it.
  expect(await isSafe("cd .. && sudo rm -rf /")).toBe(false);
});
