/*
 * Builds a data folder in the first format, converts it, and checks the outcome in the stored
 * files and then through the projects list opened on them. The project folders are real ones in a
 * temporary place, because a project is recognized by its folder's inode number and time of
 * creation. Two records share the folder `app`, so the conversion has to choose between them.
 * Last, a data folder with a higher format number must be refused.
 */
import { cp, mkdir, mkdtemp, readFile, realpath, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { allSaved } from "./createSaver";
import { bringUpToDate } from "./formats";
import { openKnownProjects } from "./knownProjects";
import { createSeals } from "./seals";

it("brings a data folder of the first format to the present one, also when that was cut short", async () => {
  const root = await realpath(await mkdtemp(join(tmpdir(), "formats-")));
  onTestFinished(async () => {
    await allSaved();
    await rm(root, { recursive: true });
  });
  const at = (name: string) => join(root, name);
  const seals = createSeals();
  for (const name of ["data/routines", "app/.vantre/chats", "moved"])
    await mkdir(at(name), { recursive: true });
  const write = (name: string, content: unknown) => writeFile(at(name), JSON.stringify(content));
  const read = async (name: string) => JSON.parse(await readFile(at(name), "utf8"));
  const numberOf = async (name: string) => {
    // `bigint` keeps every digit, so the text equals the one that the projects list later reads
    // from the same folder.
    const { ino, birthtimeNs } = await stat(at(name), { bigint: true });
    return `${ino} ${birthtimeNs}`;
  };
  await write("data/projects.json", {
    projects: [
      { key: at("first"), path: at("moved"), id: await numberOf("moved"), left: [at("first")] },
      { key: at("app?"), path: at("app"), id: await numberOf("app") },
      { key: at("app"), path: at("app"), id: "1 1", isReplaced: true },
    ],
  });
  // The folder `app` fits two projects. The replaced one is passed over, so window 2 must get the
  // id `app?`.
  await write("data/windows.json", { projects: { 1: at("moved"), 2: at("app") }, lastClosed: at("app") });
  await write("data/routines/routines.json", {
    routines: [{ routine: { target_project: at("moved") } }, { routine: { target_project: null } }],
    worktrees: [{ project: at("app") }],
  });
  await write("data/studio.json", { projects: [{ path: at("app") }], loosePins: [] });
  const mark = { project: at("app"), inode: (await numberOf("app")).split(" ")[0] };
  await write("app/.vantre/chats/home.json", { ...mark, seal: seals("/").make("home", at("app")) });

  // Without `format.json`, the format counts as 1, so the second pass converts files that are
  // already converted. Their ids must survive, though `projects.json` then has no `key` to find
  // them by.
  for (const _time of ["cut short", "done"]) {
    await rm(at("data/format.json"), { force: true });
    await bringUpToDate(at("data"));
  }
  expect(await read("data/windows.json")).toEqual({
    windows: { 1: at("first"), 2: at("app?") },
    lastClosed: at("app?"),
  });
  const { routines, worktrees } = await read("data/routines/routines.json");
  expect([...routines, ...worktrees].map(({ projectId }) => projectId)).toEqual([
    at("first"),
    null,
    at("app?"),
  ]);
  expect((await read("data/studio.json")).projects).toMatchObject([{ projectId: at("app?") }]);

  const known = await openKnownProjects({ dataDir: at("data"), seals, reportDamage: console.error });
  expect((await known.open(at("moved"))).id).toBe(at("first"));
  await cp(at("app"), at("copy"), { recursive: true });
  // Both `app` and `app?` have the mark's folder. The inode number decides for `app?`, since the
  // other's is 1.
  expect(known.readMark(at("copy"))).toEqual({ id: at("app?"), folder: at("app") });
  expect((await known.open(at("copy"))).id).toBe(at("copy"));

  await write("data/format.json", { format: 99 });
  await expect(bringUpToDate(at("data"))).rejects.toThrow("newer version");
});
