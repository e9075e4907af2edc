import { cp, mkdir, mkdtemp, realpath, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { allSaved } from "./createSaver";
import { type KnownProjects, openKnownProjects } from "./knownProjects";
import { createSeals } from "./seals";

const seals = createSeals();
let root: string;
let known: KnownProjects;
let events: string[];
const at = (name: string) => join(root, name);
const keyOf = (name: string) => known.keyOf(at(name)).slice(root.length + 1);

async function start(dataDir = "data"): Promise<void> {
  await allSaved();
  events = [];
  const short = (path: string) => path.slice(root.length + 1);
  known = await openKnownProjects({
    dataDir: at(dataDir),
    seals,
    recent: [],
    tellReplaced: (folder) => events.push(`told of ${short(folder)}`),
    reportDamage: console.error,
  });
  known.follow({
    moved: (from, to) => void events.push(`${short(from)} to ${short(to)}`),
    replaced: (_path, key) => key.endsWith("app"),
  });
}

beforeEach(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), "projects-")));
  for (const name of ["data", "app/.vantre/chats", "far"]) await mkdir(at(name), { recursive: true });
  await start();
  expect(keyOf("app")).toBe("app");
});
afterEach(async () => {
  await allSaved();
  await rm(root, { recursive: true, force: true });
});

it("knows a renamed folder again, and nobody else in its old place", async () => {
  await rename(at("app"), at("far/renamed"));
  await mkdir(at("app"));
  await start();
  expect([keyOf("app"), keyOf("far/renamed")]).toEqual(["app?", "app"]);
  expect(events).toEqual(["told of app", "app to far/renamed"]);
  await rm(at("app"), { recursive: true });
  await rename(at("far/renamed"), at("app"));
  expect(keyOf("app")).toBe("app");
});

it("finds a folder that was renamed beside its old place, whoever is there now", async () => {
  await known.leaveMark(at("app"));
  await rename(at("app"), at("renamed"));
  expect(known.find(at("app"))).toBe(at("renamed"));
  await rename(at("renamed"), at("again"));
  await cp(at("again"), at("renamed"), { recursive: true });
  expect([keyOf("renamed"), keyOf("again")]).toEqual(["renamed", "app"]);
  expect(events).toEqual(["app to renamed", "renamed to again"]);
});

it("goes by the mark on another disk and after a restored backup, but takes none from elsewhere", async () => {
  await known.leaveMark(at("app"));
  // Copying and removing is what moving to another disk comes to.
  for (const place of ["far/app", "far/backup"]) await cp(at("app"), at(place), { recursive: true });
  expect(keyOf("far/app")).toBe("far/app");
  await rm(at("app"), { recursive: true });
  await cp(at("far/backup"), at("app"), { recursive: true });
  expect(keyOf("app")).toBe("app");
  await rm(at("app"), { recursive: true });
  await rename(at("data"), at("moved data"));
  await start("moved data");
  expect(keyOf("far/backup")).toBe("app");
  expect(known.formerPath(at("far/backup"))).toBe(at("app"));

  const mark = { project: at("far/backup"), seal: "guessed" };
  await mkdir(at("clone/.vantre/chats"), { recursive: true });
  await writeFile(at("clone/.vantre/chats/home.json"), JSON.stringify(mark));
  await rm(at("far/backup"), { recursive: true });
  expect(keyOf("clone")).toBe("clone");
});

it("tells of a text that names a folder which the project has left", async () => {
  await rename(at("app"), at("app-2"));
  const left = (text: string) => known.leftFolderIn(at("app-2"), text);
  expect(left(`sh '${at("app")}/check.sh'`)).toBe(at("app"));
  expect(left(`cd ${at("app")}`)).toBe(at("app"));
  expect(left(`sh ${at("app-2")}/check.sh ${at("app.txt")}`)).toBeUndefined();
});
