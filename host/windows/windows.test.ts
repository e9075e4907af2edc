/*
 * Checks which project each window is said to show, and what of that reaches windows.json, when
 * pages are hidden, folders are renamed or swapped, or a folder belongs to the program itself. The
 * tests work on real temporary folders, since renames have to happen on the disk. A program start
 * is imitated by opening the project stores again over the same data folder, so pending saves must
 * be finished before that.
 */
import { mkdir, mkdtemp, readFile, realpath, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { unmovedProjects } from "../../tests/support/unmovedProjects";
import { onlyUsersProjects } from "../settings/recentProjects";
import { allSaved } from "../storage/createSaver";
import { type KnownProjects, openKnownProjects } from "../storage/knownProjects";
import { createSeals } from "../storage/seals";
import { OWN_FOLDER_MARK } from "../storage/usersProjects";
import { windowsChannels } from "./channels";
import { openWindowProjects } from "./windowProjects";
import { type WindowRole, Windows } from "./windows";

const open = (path: string, known: KnownProjects, windows = new Windows()) =>
  openWindowProjects(path, { windows, known, reportDamage: console.error });

test.each<WindowRole>(["routine-executor", "dictation"])("a %s page is no window", async (role) => {
  const folder = await mkdtemp(join(tmpdir(), "vantre-windows-"));
  // Only these two timers are faked, so that runAllTimers below can fire them at once while file
  // access goes on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(async () => {
    vi.useRealTimers();
    await rm(folder, { recursive: true });
  });
  const windows = new Windows();
  const projects = await open(join(folder, "windows.json"), unmovedProjects, windows);
  // The cast passes just two services, so the test can only call requests that get by with these.
  const { requests } = windowsChannels({ windows, projects } as Parameters<typeof windowsChannels>[0]);
  const closed: string[] = [];
  windows.onWindowClosed((id) => closed.push(id));
  const unseen = { windowId: "unseen", pageId: "a", role };
  const unseenSocket = { send() {}, close() {} };

  const lent = resolve("/lent");
  const shown = resolve("/shown");
  const giveBack = projects.lend("unseen", lent);
  windows.connect(unseen, unseenSocket);
  expect(requests["window:get-project"](unseen)).toBe(lent);
  // A lent project is looked up before a shown one, but this request mustn't turn the loan into a
  // stored entry.
  await requests["window:save-project"](unseen, lent);
  expect(windows.areAllClosed()).toBe(true);

  const main = { windowId: "1", pageId: "b", role: "main" as const };
  windows.connect(main, { send() {}, close() {} });
  await requests["window:save-project"](main, shown);
  expect(windows.isFirst("1")).toBe(true);
  // Project ids are stored, and here the id equals the folder's path. The hidden page has left no
  // entry.
  expect(JSON.parse(await readFile(join(folder, "windows.json"), "utf8")).windows).toEqual({ 1: shown });

  windows.disconnect("a", unseenSocket, true);
  giveBack();
  // A close that is announced late would show up only after the timers have run.
  vi.runAllTimers();
  expect(closed).toEqual([]);
  expect(projects.of("unseen")).toBeNull();
});

/**
 * Paths are compared as text, so links in the temporary path are resolved first. Pending saves end
 * before the folder is removed. `renamed` is only a path, free as the target of a rename.
 */
async function makeProject() {
  const folder = await realpath(await mkdtemp(join(tmpdir(), "vantre-windows-")));
  onTestFinished(async () => {
    await allSaved();
    await rm(folder, { recursive: true });
  });
  const [dataDir, app, renamed] = ["data", "app", "renamed"].map((name) => join(folder, name));
  await Promise.all([dataDir, app].map((path) => mkdir(path)));
  return { folder, dataDir, app, renamed };
}

test("a window that opens a new folder in a renamed project's place stays there", async () => {
  const { dataDir, app, renamed } = await makeProject();
  const known = await openKnownProjects({ dataDir, seals: createSeals(), reportDamage: console.error });
  const projects = await open(join(dataDir, "windows.json"), known);
  await projects.bind("1", app);
  await rename(app, renamed);
  await mkdir(app);
  // Opened only now, when the old folder has moved and a new one lies at its path, so that two
  // projects must be told apart.
  await known.open(app);
  await projects.bind("2", app);
  expect([projects.of("1")?.folder, projects.of("2")?.folder]).toEqual([renamed, app]);
});

test("projects that were renamed while the program was down are shown at each start, whoever takes their places", async () => {
  const { folder, dataDir, app, renamed } = await makeProject();
  const seals = createSeals();
  // The same seals serve all starts, and allSaved makes sure that each start reads what the one
  // before wrote.
  const start = async () => {
    await allSaved();
    const known = await openKnownProjects({ dataDir, seals, reportDamage: console.error });
    return { known, projects: await open(join(dataDir, "windows.json"), known) };
  };
  const [one, two, aside] = ["one", "two", "aside"].map((name) => join(folder, name));
  await Promise.all([one, two].map((path) => mkdir(path)));
  const { projects: before } = await start();
  for (const [place, project] of [app, one, two].entries()) await before.bind(String(place), project);
  await rename(app, renamed);
  await mkdir(app);
  // `one` and `two` swap places by way of `aside`, so window 1 must show `two` and window 2 `one`.
  await rename(one, aside);
  await rename(two, one);
  await rename(aside, two);
  for (const _start of [1, 2]) {
    const { known, projects } = await start();
    expect(["0", "1", "2"].map((id) => projects.of(id)?.folder)).toEqual([renamed, two, one]);
    // The newcomer at the old path becomes known too, and the second round checks that window 0
    // still shows `renamed`.
    await known.open(app);
  }
});

test("a folder of the program's own is shown by a window, and remembered nowhere", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vantre-windows-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const [own, users] = [join(folder, "session", "app"), join(folder, "app")];
  await Promise.all([own, users].map((path) => mkdir(path, { recursive: true })));
  // The mark lies in the parent of `own`, and bind then only lends the folder: it returns before
  // it calls listeners or saves.
  await writeFile(join(folder, "session", OWN_FOLDER_MARK), "");
  const file = join(folder, "windows.json");
  const projects = await open(file, unmovedProjects);
  await projects.bind("2", users);
  const changed = vi.fn();
  // Added after window 2 was bound, so only the next bind could call it.
  projects.onBind(changed);
  await projects.bind("3", own);
  expect([projects.of("3")?.folder, projects.windows()]).toEqual([own, ["2"]]);
  expect(changed).not.toHaveBeenCalled();
  expect(onlyUsersProjects([{ path: own }, { path: users }], [])).toEqual([{ path: users }]);
});
