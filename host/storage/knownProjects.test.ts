/*
 * Renames, copies, swaps and deletes real folders, then checks which project id each folder gets
 * and which departures the listener hears of. Before each test, `app` is opened and gets a mark,
 * so it can be recognized both by its number and by that file. Ids and folders are compared
 * relative to a temporary root. The tests in the `describe` block run with and without a restart,
 * so that the stored list must lead to the same answers as the one in memory.
 */
import { cp, mkdir, mkdtemp, realpath, rename, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { allSaved } from "./createSaver";
import { type KnownProjects, openKnownProjects } from "./knownProjects";
import { createSeals } from "./seals";

const seals = createSeals();
let root: string;
let known: KnownProjects;
/** the folders that projects have left */
let left: string[];
const at = (name: string) => join(root, name);
/** finds out where the project is now */
const find = async (id: string) => {
  const project = known.get(id);
  // `look` changes the project object itself, so its folder must be read afterwards.
  await known.look(project);
  return project.folder;
};
const open = async (name: string) => (await known.open(at(name))).id.slice(root.length + 1);

async function start(dataDir = "data"): Promise<void> {
  // The new instance reads `projects.json`, so pending writes must end first.
  await allSaved();
  left = [];
  known = await openKnownProjects({ dataDir: at(dataDir), seals, reportDamage: console.error });
  known.onLeft((_project, folder) => left.push(folder.slice(root.length + 1)));
}

beforeEach(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), "projects-")));
  for (const name of ["data", "app/.vantre/chats", "far"]) await mkdir(at(name), { recursive: true });
  await start();
  await known.leaveMark(await known.open(at("app")));
});
afterEach(async () => {
  await allSaved();
  await rm(root, { recursive: true, force: true });
});

describe.each([true, false])("with a restart: %s", (restarts) => {
  // A restart also empties `left`, so later checks see what was reported since then.
  const goOn = () => (restarts ? start() : undefined);

  it("knows a renamed folder, and nobody else in its old place", async () => {
    const app = known.at(at("app"));
    await rename(at("app"), at("renamed"));
    await cp(at("renamed"), at("app"), { recursive: true });
    await goOn();
    // The project is found in its renamed folder, even before the folder in its old place is opened.
    expect(await find(app.id)).toBe(at("renamed"));
    // The copy in `app` carries the mark of a project that still exists in `renamed`, so it counts
    // as new. Its path is taken as an id, hence `app?`.
    expect([await open("app"), await open("renamed")]).toEqual(["app?", "app"]);
    expect(left).toEqual(["app"]);
  });

  it("knows two folders that have swapped their names", async () => {
    await mkdir(at("other"));
    expect(await open("other")).toBe("other");
    await rename(at("app"), at("far/app"));
    await rename(at("other"), at("app"));
    await rename(at("far/app"), at("other"));
    await goOn();
    expect([await open("app"), await open("other")]).toEqual(["other", "app"]);
  });

  it("takes another folder in a project's place for a new project, until the first one is restored there", async () => {
    await cp(at("app"), at("far/backup"), { recursive: true });
    await rm(at("app"), { recursive: true });
    await mkdir(at("app"));
    await goOn();
    const clone = await known.open(at("app"));
    // The empty folder has neither the old number nor a mark, so it's a new project.
    expect(clone.id).toBe(at("app?"));
    expect(left).toEqual(["app"]);
    await rm(at("app"), { recursive: true });
    await cp(at("far/backup"), at("app"), { recursive: true });
    await goOn();
    // The restored folder has a new number, but its mark names `app`, whose folder is gone. The
    // mark outweighs `app?`, the latest project at this path.
    expect(await open("app")).toBe("app");
    expect(known.isThere(known.get(clone.id))).toBe(false);
  });

  it("goes by the mark on another disk, but not for a copy", async () => {
    await cp(at("app"), at("far/copy"), { recursive: true });
    await goOn();
    expect(await open("far/copy")).toBe("far/copy");
    // Moving to another disk copies a folder and then removes the first one.
    await cp(at("app"), at("far/app"), { recursive: true });
    await rm(at("app"), { recursive: true });
    await goOn();
    expect(await open("far/app")).toBe("app");
    expect(left).toEqual(["app"]);
  });
});

it("keeps a project's id when its data folder is moved, and believes no mark that it didn't make", async () => {
  await rename(at("app"), at("far/app"));
  await rename(at("data"), at("moved data"));
  await start("moved data");
  expect(await open("far/app")).toBe("app");
  await mkdir(at("clone/.vantre/chats"), { recursive: true });
  const mark = { format: 2, id: at("app"), folder: at("far/app"), seal: "guessed" };
  await writeFile(at("clone/.vantre/chats/home.json"), JSON.stringify(mark));
  // With `app` gone, a believed mark would hand its id to `clone`. If it were still there, `clone`
  // would count as a copy and the test would prove nothing.
  await rm(at("far/app"), { recursive: true });
  expect(await open("clone")).toBe("clone");
});

it("finds projects when a folder that holds them was renamed", async () => {
  await mkdir(at("far/deep/own"), { recursive: true });
  const own = await known.open(at("far/deep/own"));
  await rename(at("far"), at("near"));
  // The search climbs from `far/deep` to the root, the first folder that exists, and tries
  // `deep/own` below each name there.
  expect(await find(own.id)).toBe(at("near/deep/own"));
  expect(left).toEqual([join("far", "deep", "own")]);
});

it("opens a renamed project by a name that it had, also later", async () => {
  await rename(at("app"), at("renamed"));
  // The first time, the list still has the project in `app`. After the restart it says `renamed`,
  // and the old path is recognized because it's the project's id.
  for (const _again of [1, 2]) {
    expect(await known.open(at("app"))).toMatchObject({ id: at("app"), folder: at("renamed") });
    await start();
  }
  // This notes the path `renamed` for the running program. It isn't the id, so the last check
  // below depends on this note.
  await open("renamed");
  await rename(at("renamed"), at("again"));
  expect(await find(at("app"))).toBe(at("again"));
  expect((await known.open(at("renamed"))).folder).toBe(at("again"));
});

it("knows a folder by whatever path leads there", async () => {
  await symlink(root, at("link"));
  expect(await known.open(at("link/app"))).toBe(known.at(at("app")));
  await rename(at("app"), at("moved"));
  await symlink(at("moved"), at("app"));
  // The link at the old path doesn't count as the folder itself, so the project is found under its
  // real name.
  expect(known.at(at("app"))).toMatchObject({ id: at("app"), folder: at("moved") });
});
