/*
 * Registers five projects in folders below one named "silent" while those folders still answer,
 * restarts the host with a preload under which they no longer do, and then checks that its
 * requests still settle. The order matters: the preload script, the projects, the routines and the
 * recent list must all be stored before the flag is set and the host restarts.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { hostText } from "../contract";
import { addRoutine } from "./support/routines";
import { openTestbed, type Testbed } from "./support/testbed";

/**
 * Is loaded into the host before its own code. Folders named "silent" get no answer then, as on a network drive that is
 * out of reach: looking at one holds the program, or one of the four threads that Node has for files.
 */
const SILENT_DRIVE = `
const fs = require("node:fs");
const isSilent = (path) => /[\\\\/]silent([\\\\/]|$)/.test(String(path));
const hold = (own) => Object.assign((path, ...rest) => {
  if (isSilent(path)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
  return own(path, ...rest);
}, own);
for (const name of Object.keys(fs).filter((name) => name.endsWith("Sync"))) fs[name] = hold(fs[name]);
fs.realpathSync.native = hold(fs.realpathSync.native);
let held = 0;
for (const [name, own] of Object.entries(fs.promises))
  if (typeof own === "function")
    fs.promises[name] = (path, ...rest) =>
      held < 4 && !(isSilent(path) && ++held) ? own(path, ...rest) : new Promise(() => {});
require("node:module").syncBuiltinESMExports();
`;

let bed: Testbed;
afterAll(() => bed.close());

it("starts and lists what the user has, while most of their projects lie on a drive that doesn't answer", async () => {
  // The env callback reads this flag when a host starts. It has to be false at first, because the
  // preload script is written into the data folder only after the testbed is open, and because the
  // projects couldn't be made on a drive that doesn't answer.
  let isSilent = false;
  bed = await openTestbed({
    env: (dataDir): Record<string, string> =>
      isSilent ? { NODE_OPTIONS: `--require "${join(dataDir, "silentDrive.cjs")}"` } : {},
  });
  await writeFile(join(bed.dataDir, "silentDrive.cjs"), SILENT_DRIVE);
  const { request } = bed.client;
  const silent = [1, 2, 3, 4, 5].map((number) => join(bed.project.path, "silent", `${number}`));
  const recent = [bed.project.path, ...silent].map((path) => ({ path, lastOpened: 1 }));
  // The last path saved here, silent[4], is the project that the restarted host must still name as
  // the window's.
  for (const path of silent) {
    await mkdir(path, { recursive: true });
    await request("window:save-project", path);
    await request("studio:adopt-folder", path);
    await addRoutine(bed.client, { targetProject: path });
  }
  await request("store:set", "recentProjects", recent);
  isSilent = true;
  await bed.restart();

  const { client } = bed;
  // A rejected request counts as "there": an error leaves open whether the folder exists, while a
  // plain false would declare the project gone.
  const isThere = (path: string) => client.request("directory-exists", path).catch(() => true);
  expect(await client.request("window:get-project")).toBe(silent[4]);
  expect(await Promise.all(recent.map(({ path }) => isThere(path)))).not.toContain(false);
  expect(await client.request("store:get", "recentProjects")).toEqual(recent);
  await client.request("store:set", "recentProjects", recent);
  // Five and not six, since bed.project.path is in the recent list but was never adopted.
  expect(await client.request("studio:list-projects")).toHaveLength(silent.length);
  const chats = client.request("chat:get-all-chats", silent[0]);
  await expect(chats).rejects.toThrow(hostText("projectSilent", { folder: silent[0] }));
  expect(await client.request("routines:list")).toMatchObject({ routines: { length: silent.length } });
  // The project that the user does open is there.
  expect(await client.request("chat:settle-project", bed.project.path)).toMatchObject({
    path: bed.project.path,
  });
});
