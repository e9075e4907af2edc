import { cp, mkdir, mkdtemp, readFile, realpath, rename, rm, writeFile } from "node:fs/promises";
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
/** such as routines: what the user has set up for a project, kept by path */
let kept: Record<string, string>;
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
    tellReplaced: (folder, isSo) => events.push(`${isSo ? "told of" : "took back"} ${short(folder)}`),
    reportDamage: console.error,
  });
  known.follow({
    moved(from, to) {
      events.push(`${short(from)} to ${short(to)}`);
      for (const name in kept) if (kept[name] === short(from)) kept[name] = short(to);
    },
    replaced: (_path, key) => key.endsWith("app"),
    restored: (path, key) => events.push(`restored ${short(key)} in ${short(path)}`),
  });
}

beforeEach(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), "projects-")));
  for (const name of ["data", "app/.vantre/chats", "far"]) await mkdir(at(name), { recursive: true });
  kept = {};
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
  expect(events).toEqual(["told of app"]);
  await known.leaveMark(at("app"));
  expect(known.formerPath(at("far/renamed"))).toBe(null);
  await rm(at("app"), { recursive: true });
  await rename(at("far/renamed"), at("app"));
  expect(keyOf("app")).toBe("app");
  // The other one is gone, and what windows keep by this path is the first one's again.
  await rename(at("app"), at("again"));
  expect(known.formerPath(at("again"))).toBe(at("app"));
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

it("keeps apart what two projects have by path when one takes the other's place", async () => {
  await mkdir(at("new"));
  expect(keyOf("new")).toBe("new");
  kept = { app: "app", new: "new" };
  await rename(at("app"), at("app-old"));
  await rename(at("new"), at("app"));
  expect([keyOf("app"), keyOf("app-old")]).toEqual(["new", "app"]);
  expect(kept).toEqual({ app: "app-old", new: "app" });

  // One that is found only later takes nothing along that belongs to whoever came after it.
  await rename(at("app-old"), at("far/app"));
  await rename(at("app"), at("app-old"));
  expect([keyOf("app-old"), keyOf("far/app")]).toEqual(["new", "app"]);
  expect(kept.new).toBe("app-old");

  // Two names are swapped.
  kept = { app: "far/app", new: "app-old" };
  events = [];
  await rename(at("app-old"), at("far/x"));
  await rename(at("far/app"), at("app-old"));
  await rename(at("far/x"), at("far/app"));
  expect([keyOf("app-old"), keyOf("far/app")]).toEqual(["app", "new"]);
  expect(kept).toEqual({ app: "app-old", new: "far/app" });
  expect(events.filter((one) => one.startsWith("told"))).toEqual([]);
  await rename(at("app-old"), at("far/x"));
  await rename(at("far/app"), at("app-old"));
  await rename(at("far/x"), at("far/app"));
  expect([keyOf("far/app"), keyOf("app-old")]).toEqual(["app", "new"]);

  // Two disks that are plugged in by turns have the same path.
  await rename(at("app-old"), at("far/new"));
  await rename(at("far/app"), at("app-old"));
  expect(keyOf("app-old")).toBe("app");
  await rename(at("app-old"), at("far/app"));
  await rename(at("far/new"), at("app-old"));
  expect(keyOf("app-old")).toBe("new");
});

it("goes on with what an earlier version knew by path alone", async () => {
  await allSaved();
  await rm(at("data/projects.json"));
  const homes = { projects: { [at("app")]: "", [at("new")]: "" } };
  await writeFile(at("data/chat-homes.json"), JSON.stringify(homes));
  await mkdir(at("new"));
  await start();
  expect(keyOf("new")).toBe("new");
  kept = { app: "app", new: "new" };
  await rm(at("app"), { recursive: true });
  await rename(at("new"), at("app"));
  expect(keyOf("app")).toBe("new");
  expect(events).toEqual(["told of app", "new to app"]);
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

it("knows a project again whose files come back one by one, unless the folder has chats of its own by then", async () => {
  await known.leaveMark(at("app"));
  await cp(at("app"), at("far/backup"), { recursive: true });
  const restoreAfter = async (begun: string) => {
    await rm(at("app"), { recursive: true });
    await mkdir(at(begun), { recursive: true });
    const before = keyOf("app");
    await known.leaveMark(at("app"));
    await cp(at("far/backup"), at("app"), { recursive: true });
    return [before, keyOf("app")];
  };
  expect(await restoreAfter("app")).toEqual(["app?", "app"]);
  expect(events).toEqual(["told of app", "restored app in app", "took back app"]);
  expect(await restoreAfter("app/.vantre/chats")).toEqual(["app??", "app??"]);
});

it("knows a restored project also after empty folders in its place, to which the disk gave its number", async () => {
  const fileByFile = () => cp(at("far/backup"), at("app"), { recursive: true });
  const atOnce = async () => {
    await rm(at("app"), { recursive: true });
    await rename(at("far/backup"), at("app"));
  };
  for (const restore of [fileByFile, fileByFile, atOnce]) {
    await known.leaveMark(at("app"));
    await rm(at("far/backup"), { recursive: true, force: true });
    await cp(at("app"), at("far/backup"), { recursive: true });
    for (const _empty of [1, 2]) {
      await rm(at("app"), { recursive: true });
      await mkdir(at("app"));
      expect(keyOf("app")).toMatch(/^app\?+$/);
    }
    events = [];
    await restore();
    expect(keyOf("app")).toBe("app");
    expect(events).toEqual(["restored app in app", "took back app"]);
  }
});

it("takes a restored project for the last one whose folder had its number", async () => {
  await rm(at("app"), { recursive: true });
  await mkdir(at("app/.vantre/chats"), { recursive: true });
  expect(keyOf("app")).toBe("app?");
  await known.leaveMark(at("app"));
  await cp(at("app"), at("far/backup"), { recursive: true });
  await rm(at("app"), { recursive: true });
  await allSaved();
  const { projects } = JSON.parse(await readFile(at("data/projects.json"), "utf8"));
  projects[0].id = projects[1].id;
  await writeFile(at("data/projects.json"), JSON.stringify({ projects }));
  await start();
  await cp(at("far/backup"), at("app"), { recursive: true });
  expect(keyOf("app")).toBe("app?");
});

it("goes on with a project that was deleted and cloned again, but not with another repository in its place", async () => {
  const cloneFrom = async (url: string) => {
    await rm(at("app"), { recursive: true });
    await mkdir(at("app/.git"), { recursive: true });
    await writeFile(at("app/.git/config"), `[core]\n\tbare = false\n[remote "origin"]\n\turl = ${url}\n`);
  };
  await cloneFrom("https://me:secret@example.com/app.git");
  const key = keyOf("app");
  await mkdir(at("app/.vantre/chats"), { recursive: true });
  await known.leaveMark(at("app"));
  await cloneFrom("https://me:secret@example.com/app.git");
  await start();
  expect(keyOf("app")).toBe(key);
  expect(await readFile(at("data/projects.json"), "utf8")).not.toContain("secret");
  await cloneFrom("https://example.com/other.git");
  expect(keyOf("app")).not.toBe(key);
});

it("tells of a text that names a folder which the project has left", async () => {
  await rename(at("app"), at("app-2"));
  const left = (text: string) => known.leftFolderIn(at("app-2"), text);
  expect(left(`sh '${at("app")}/check.sh'`)).toBe(at("app"));
  expect(left(`cd ${at("app")}`)).toBe(at("app"));
  expect(left(`sh ${at("app-2")}/check.sh ${at("app.txt")}`)).toBeUndefined();

  // Whoever writes it now means the one that is there now, until the project leaves another folder.
  known.noteWritten(at("app-2"), `cd ${at("app")}`);
  expect(left(`cd ${at("app")}`)).toBeUndefined();
  expect(left(`cd ${at("app")}/src`)).toBe(at("app"));
  await rename(at("app-2"), at("app-3"));
  expect(known.leftFolderIn(at("app-3"), `cd ${at("app")}`)).toBe(at("app"));
});

it("tells again of a project that moved just before the program was killed", async () => {
  await rename(at("app"), at("renamed"));
  expect(keyOf("renamed")).toBe("app");
  kept = { app: "app" };
  await start();
  expect([known.find(at("app")), known.find(at("app"))]).toEqual([at("renamed"), at("renamed")]);
  expect(events).toEqual(["app to renamed"]);
  expect(kept).toEqual({ app: "renamed" });

  await rm(at("renamed"), { recursive: true });
  await mkdir(at("renamed"));
  expect(keyOf("renamed")).toBe("renamed");
  await start();
  expect(known.find(at("app"))).toBe(at("app"));
});

it("waits for a disk that is away, and gives its project's rights to no copy but a restored one", async () => {
  await known.leaveMark(at("app"));
  await allSaved();
  const file = at("data/projects.json");
  const stored = JSON.parse(await readFile(file, "utf8"));
  // It was on another disk, and only the folder for that is left.
  stored.projects[0].disk = at("far");
  await writeFile(file, JSON.stringify(stored));
  await rename(at("app"), at("far/unplugged"));
  await cp(at("far/unplugged"), at("copy"), { recursive: true });
  await cp(at("far/unplugged"), at("app"), { recursive: true });
  await rename(at("far"), at("unplugged"));
  await start();
  expect([keyOf("copy"), keyOf("app")]).toEqual(["copy", "app"]);
  expect(events).toEqual([]);
  await rm(at("app"), { recursive: true });
  await rename(at("unplugged/unplugged"), at("app"));
  expect(keyOf("app")).toBe("app");
});
