/*
 * Tests how routines are checked, scheduled, run, paused and stored, by driving `openRoutines`
 * with real files in a temporary folder and a clock that the tests move. `startHost` supplies fake
 * pages, chats and agents, and records what is sent to windows. Typically a test adds a routine,
 * starts it by hand or by moving the clock, waits until the run is sent, and then reports progress
 * as the run's page. Calling `startHost` again on the same folder acts as a restart; the tests
 * wait for pending writes before it.
 */
import { mkdir, mkdtemp, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import {
  hostText,
  type ModelLadderEntry,
  ROUTINE_FAILURE_MESSAGES as NOTES,
  PermissionMode,
  type RoutineInput,
  type RunProgress,
} from "../../contract";
import { routineInput } from "../../tests/support/routines";
import { unmovedProjects } from "../../tests/support/unmovedProjects";
import { createToolTable } from "../agent/tools/toolTable";
import type { ChatRecord } from "../chats/chats";
import { allSaved } from "../storage/createSaver";
import type { Project } from "../storage/knownProjects";
import { OpenTurns } from "../turns/openTurns";
import { openWindowProjects } from "../windows/windowProjects";
import { type Page, Windows } from "../windows/windows";
import { openRoutines, type RoutinesNeeds } from "./openRoutines";

const MINUTE = 60_000;
/**
 * The tests' clock starts at 08:50, so a routine with this trigger is first due at 09:00.
 */
const HOURLY: Partial<RoutineInput> = { triggers: [{ kind: "hourly", params: { minute: 0 }, tz: "UTC" }] };

let folder: string;
/** what the user chose for new chats */
let defaultModel: ModelLadderEntry | null = null;
/**
 * The host started last. Fakes and helpers look it up when they're called, so after a restart they
 * use the new host's pages and chats.
 */
let host: Awaited<ReturnType<typeof startHost>>;

/** Starts the routines with a fake browser, whose pages do nothing by themselves. */
async function startHost() {
  const windows = new Windows();
  const send = vi.spyOn(windows, "send");
  const projects = await openWindowProjects(join(folder, "windows.json"), {
    windows,
    known: unmovedProjects,
    reportDamage: () => {},
  });
  const pages: { page: Page; crash(): void; isClosed: boolean }[] = [];
  /** background tasks of the run's chat */
  const tasks: { type: string; status: string }[] = [];
  const needs = {
    dataDir: folder,
    known: unmovedProjects,
    windows,
    projects,
    chats: {
      onChange: () => {},
      create: async () => {},
      record: async (_project: Project, id: string) => host.chats.get(id),
      // For an unknown id, the change lands in an object that nobody keeps, so no chat appears by
      // accident.
      change: async (_project: Project, id: string, change: () => object) =>
        void Object.assign(host.chats.get(id) ?? {}, change()),
      remove: async (_project: Project, id: string) => void host.chats.delete(id),
      history: async () => ({ messages: [{ isUser: false, messageData: { responseContent: ["Begun"] } }] }),
    } as unknown,
    turns: new OpenTurns(windows),
    agent: {
      tools: createToolTable(() => []),
      tasks: { list: () => tasks },
      notifications: { peek: () => [] },
      requests: {
        // Keeps the function that the routines hand over for questions, so that a test can call
        // `host.ask` as an agent would.
        leaveAlone: (_chatId: string, onAsked: typeof host.ask) => {
          host.ask = onAsked;
          return () => {};
        },
      },
    } as unknown,
    vault: { secrets: () => ["hunter2"] },
    settings: { get: () => defaultModel },
    log: { warn: () => {} },
    owners: { studioState: () => null, appState: () => null },
    tellUser: () => {},
  } as RoutinesNeeds;
  const routines = await openRoutines(needs, {
    isInstalled: () => true,
    end: async () => {},
    open: async (address) => {
      // The window's id also serves as the page's id, so a report with another `pageId` comes from
      // a page that isn't the run's.
      const windowId = new URL(address).searchParams.get("window") as string;
      const page = { windowId, pageId: windowId, role: "routine-executor" } as const;
      const entry = { page, crash: () => {}, isClosed: false };
      pages.push(entry);
      routines.markPageReady(page);
      // `gone` stays pending until a test calls `crash`. The entry is already in `pages` and is
      // changed in place, so tests see the new function.
      const gone = new Promise<void>((resolve) => Object.assign(entry, { crash: resolve }));
      return { gone, close: async () => void Object.assign(entry, { isClosed: true }) };
    },
  });
  routines.start("http://127.0.0.1/");
  // `send` takes the channel second and the message third. The record covers the host's whole
  // life, so counts add up over a test and start at zero after a restart.
  const sent = (wanted: string) =>
    send.mock.calls.filter(([, channel]) => channel === wanted).map((call) => call[2]);
  const openWindow = () => {
    const page: Page = { windowId: "1", pageId: "1", role: "main" };
    windows.connect(page, { send() {}, close() {} });
    windows.listens(page, "routines:notify");
  };
  /** asks the user a question in the run's chat */
  const ask: Parameters<RoutinesNeeds["agent"]["requests"]["leaveAlone"]>[1] = () => {};
  /** the chats of the runs, by id */
  const chats = new Map<string, Partial<ChatRecord>>();
  // `tasks` and `owners` are the objects that the routines were given, so a test changes what the
  // routines see by changing these.
  return { routines, projects, pages, tasks, sent, openWindow, ask, chats, owners: needs.owners };
}

beforeEach(async () => {
  // Only these three are faked, so file access still runs in real time. `vi.waitFor` moves the
  // faked clock a little with each check.
  vi.useFakeTimers({ now: Date.parse("2027-01-04T08:50Z"), toFake: ["setTimeout", "clearTimeout", "Date"] });
  folder = await mkdtemp(join(tmpdir(), "vantre-routines-"));
  host = await startHost();
});

afterEach(async () => {
  await host.routines.close();
  // Writes still under way must end before the folder is deleted, or one could put a file back
  // into it.
  await allSaved();
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

const add = async (fields: Partial<RoutineInput> = {}) =>
  (await host.routines.create(routineInput({ targetProject: folder, ...fields }))).id;
const runs = (id: string) => host.routines.runsOf(id);
/**
 * Cuts hour and minute out of the first trigger's due time: 2027-01-04T09:00:00.000Z becomes
 * "09:00". The date is lost, so the same time on another day would look equal.
 */
const nextDue = (id: string) =>
  new Date(host.routines.get(id).triggers[0].next_due_at).toISOString().slice(11, 16);
/**
 * `count` is the total since the host started, and a larger total fails too.
 */
const sentRuns = (count: number) => vi.waitFor(() => expect(host.sent("routines:due")).toHaveLength(count));
/**
 * Also passes if the routine never had a run, so tests look at `runs` to learn what happened.
 */
const isOver = (id: string) =>
  vi.waitFor(() => expect(host.routines.findActiveRun((run) => run.routine_id === id)).toBeUndefined());

/**
 * Speaks for the page opened last unless `from` is given. With several runs at once, that default
 * fits only the run whose page was opened last. Without an active run, nothing is reported.
 */
function report(id: string, progress: RunProgress, from = host.pages.at(-1)?.page as Page) {
  return host.routines.findActiveRun((run) => run.routine_id === id)?.report(from, progress);
}

async function start(id: string): Promise<void> {
  const before = host.sent("routines:due").length;
  expect(await host.routines.runNow(id, null)).toEqual({ started: true });
  await sentRuns(before + 1);
}

/** The clock jumps while no timer runs, as when the machine sleeps. */
async function wakeAt(time: string): Promise<void> {
  // Lets timers that are due now finish before the jump. Setting the time fires no timer, but
  // those due within the next 30 seconds then fire. After `wakeAt("09:00")` the clock reads about
  // 09:00:30.
  await vi.advanceTimersByTimeAsync(0);
  vi.setSystemTime(Date.parse(`2027-01-04T${time}Z`));
  await vi.advanceTimersByTimeAsync(30_000);
}

// `checkInput` itself throws for the name, the permission, the project, the empty list and the
// description. The time zone and both times get as far as `toTrigger`. JavaScript dates end at
// 8.64e15 milliseconds, so 1e20 is no date, while 1000 is one second into 1970.
test.each<[string, Partial<RoutineInput>]>([
  ["a blank name", { name: " " }],
  ["an unknown permission", { permissionMode: "write" as "all" }],
  ["a relative project", { targetProject: "app" }],
  ["no trigger", { triggers: [] }],
  ["an unknown time zone", { triggers: [{ kind: "daily", tz: "Mars/Olympus" }] }],
  ["a description that is no text", { description: {} as string }],
  ["a time that no calendar has", { triggers: [{ kind: "once", runAt: 1e20, tz: "UTC" }] }],
  ["a time that has passed", { triggers: [{ kind: "once", runAt: 1000, tz: "UTC" }] }],
])("%s is refused", async (_case, fields) => {
  await expect(add(fields)).rejects.toThrow();
  expect(host.routines.all()).toEqual([]);
});

test("a routine or a change that couldn't be saved isn't kept", async () => {
  const id = await add({ permissionMode: "readonly" });
  // Records are changed in place, so without a copy `before` could change along with them and the
  // last check would prove nothing.
  const before = structuredClone(host.routines.all());
  await allSaved();
  await rm(join(folder, "routines", "routines.json"));
  // A folder in the file's place makes later writes of the routines fail.
  await mkdir(join(folder, "routines", "routines.json"));
  await expect(add()).rejects.toThrow();
  await expect(host.routines.update(id, routineInput(HOURLY))).rejects.toThrow();
  await expect(host.routines.setEnabled(id, false)).rejects.toThrow();
  expect(host.routines.all()).toEqual(before);
});

test("a disabled app's routine doesn't run, and can be deleted only when the app is gone", async () => {
  const { id } = await host.routines.create(routineInput({ ...HOURLY, targetProject: folder }), "shelf");
  host.owners.appState = () => "disabled";
  await wakeAt("09:00");
  await vi.waitFor(() => expect(nextDue(id)).toBe("10:00"));
  expect(await host.routines.runNow(id, null)).toMatchObject({ started: false });
  expect(runs(id)).toEqual([]);
  await expect(host.routines.remove(id)).rejects.toThrow("installed app");
  host.owners.appState = () => null;
  await host.routines.remove(id);
  expect(host.routines.all()).toEqual([]);
});

test("while its project is archived, a routine lists one skipped run, and then goes on", async () => {
  const id = await add(HOURLY);
  host.owners.studioState = () => "archived";
  // The first pass lists the skipped run. The second must move the due time on without adding
  // another; `toMatchObject` below would notice, since it compares an array's length too.
  for (const [time, next] of [
    ["09:00", "10:00"],
    ["10:00", "11:00"],
  ]) {
    await wakeAt(time);
    await vi.waitFor(() => expect(nextDue(id)).toBe(next));
    await isOver(id);
  }
  expect(runs(id)).toMatchObject([{ status: "stopped", note: NOTES.projectArchived }]);
  host.owners.studioState = () => "active";
  await wakeAt("11:00");
  await sentRuns(1);
});

test("no key is stored, neither with the model nor in a note", async () => {
  // The key could get into storage in two ways: as a field of the model, which `withoutKey` drops,
  // or inside a note, where the fake vault's list of secrets makes it recognisable.
  const id = await add({ modelPreset: JSON.stringify({ model_id: "large", apiKey: "hunter2" }) });
  await start(id);
  await report(id, { status: "failed", note: "The key hunter2 is wrong." });
  await isOver(id);
  const stored = await Promise.all(
    ["routines.json", `runs/${id}.json`].map((name) => readFile(join(folder, "routines", name), "utf8")),
  );
  // Shows that the model and the rest of the note were stored. Otherwise the next check would pass
  // on empty files too.
  expect(stored.join()).toMatch(/large.*is wrong/);
  expect(stored.join()).not.toContain("hunter2");
});

test("a run's chat goes once the run isn't listed any more, unless the user has it open or went on in it", async () => {
  const id = await add();
  await allSaved();
  // The store keeps 200 runs, so one more pushes out the last, "run 199".
  const names = Array.from({ length: 200 }, (_, index) => `run ${index}`);
  const listed = names.map((name) => ({
    id: name,
    routine_id: id,
    label: "Digest",
    status: "done",
    started_at: 0,
    chat_session_id: name,
    config_snapshot_json: JSON.stringify({ target_project: folder }),
  }));
  // Only a host that starts afterwards reads this list. An unfinished write of the former host
  // could overwrite it, hence the wait above.
  await writeFile(join(folder, "routines/runs", `${id}.json`), JSON.stringify({ runs: listed }));
  host = await startHost();
  for (const name of names) host.chats.set(name, { id: name, isOpen: false, sessionType: "routine" });
  Object.assign(host.chats.get("run 5") ?? {}, { isOpen: true });
  Object.assign(host.chats.get("run 6") ?? {}, { sessionType: undefined });

  await start(id);
  await vi.waitFor(() => expect([...host.chats.keys()]).toEqual(names.slice(0, -1)));
  await host.routines.remove(id);
  await vi.waitFor(() => expect([...host.chats.values()]).toMatchObject([{ id: "run 5" }, { id: "run 6" }]));
  expect(host.chats.get("run 5")?.sessionType).toBeUndefined();
});

test("what was missed in a sleep runs once, or not at all, and a restart doesn't repeat it", async () => {
  const catching = await add({
    triggers: [...(HOURLY.triggers ?? []), { kind: "daily", params: { time: "10:00" }, tz: "UTC" }],
  });
  const skipping = await add({ ...HOURLY, behaviorJson: '{"catchUp":false}' });
  // Between 08:50 and 12:20 the hourly trigger missed four times and the daily one missed 10:00.
  // The first routine makes up for all five with one run. The second has catching up switched off
  // and just moves on to 13:00.
  await wakeAt("12:20");
  await sentRuns(1);
  await vi.waitFor(() => expect([nextDue(catching), nextDue(skipping)]).toEqual(["13:00", "13:00"]));

  await allSaved();
  // The former host isn't closed, as in a crash, so its timers must go or it would keep working on
  // the same files. Its run is still stored as "running", which the store turns into a failure
  // when it's opened.
  vi.clearAllTimers();
  host = await startHost();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(runs(catching)).toMatchObject([{ status: "failed", note: NOTES.interruptedRestart }]);
  expect(runs(skipping)).toEqual([]);
});

test("a routine that names no model stays on the one that was the default, also when it was stored without", async () => {
  onTestFinished(() => {
    defaultModel = null;
  });
  // No default is set yet, so this routine is stored without a model. The next start gives it the
  // default of that time.
  const former = await add();
  const restart = async () => {
    await allSaved();
    vi.clearAllTimers();
    host = await startHost();
  };
  defaultModel = { providerId: "home", modelId: "small" };
  await restart();
  const added = await add();
  defaultModel = { providerId: "vendor", modelId: "large" };
  await host.routines.update(
    added,
    routineInput({ modelPreset: host.routines.get(added).routine.model_preset }),
  );
  await restart();
  for (const id of [former, added])
    expect(JSON.parse(host.routines.get(id).routine.model_preset ?? "")).toEqual({
      provider_id: "home",
      model_id: "small",
    });
});

test("a clock that was ahead for a while silences no routine, and repeats no run", async () => {
  const id = await add({ triggers: [{ kind: "minutes", params: { interval: 15 }, tz: "UTC" }] });
  await wakeAt("20:55");
  await sentRuns(1);
  await report(id, { status: "done", note: null });
  await isOver(id);
  expect(nextDue(id)).toBe("21:00");
  // The due time of 21:00 is now almost twelve hours away. It must be worked out anew, or the
  // routine would be silent until the evening.
  await wakeAt("09:05");
  expect(nextDue(id)).toBe("09:15");
  // The clock is corrected by a minute, right after a run.
  await wakeAt("09:15");
  await sentRuns(2);
  // The run of 09:15 has begun, so going back to 09:14 must leave 09:30 as the next time.
  // Otherwise 09:15 would run twice.
  await wakeAt("09:14");
  expect(nextDue(id)).toBe("09:30");

  await allSaved();
  vi.clearAllTimers();
  const ahead = new Date("2027-01-04T20:55Z");
  // The store reads the file's time as `savedAt`. At 08:20, a save at 20:55 lies in the future, so
  // the clock must have been set back. The due time of 09:30 then gives way to 08:30. A later
  // write would replace the file's time, so `allSaved` comes first.
  await utimes(join(folder, "routines", "routines.json"), ahead, ahead);
  vi.setSystemTime("2027-01-04T08:20Z");
  host = await startHost();
  await vi.waitFor(() => expect(nextDue(id)).toBe("08:30"));
});

test("a pause isn't caught up, and a new name doesn't fire a single run again", async () => {
  const paused = await add(HOURLY);
  await host.routines.setEnabled(paused, false);
  const once = {
    targetProject: folder,
    triggers: [{ kind: "once" as const, runAt: Date.now() + MINUTE, tz: "UTC" }],
  };
  const single = await add(once);
  await wakeAt("11:10");
  await sentRuns(1);

  await host.routines.setEnabled(paused, true);
  // The time, 08:51, has passed and would be refused for a new routine. Here it's accepted, since
  // the routine already has this trigger, which stays switched off.
  await host.routines.update(single, routineInput({ ...once, name: "Renamed" }));
  expect(nextDue(paused)).toBe("12:00");
  expect(runs(paused)).toEqual([]);
  expect(host.routines.get(single).triggers).toMatchObject([{ enabled: 0 }]);
});

test("a routine never runs twice at once, and one that waits for a place isn't missed", async () => {
  const busy = [await add(HOURLY), await add(), await add()];
  const fourth = await add({ ...HOURLY, behaviorJson: '{"catchUp":false}' });
  for (const id of busy) await start(id);
  expect(await host.routines.runNow(busy[0], null)).toEqual({ started: false, reason: "already running" });
  expect(await host.routines.runNow(fourth, null)).toEqual({ started: false, reason: "at capacity" });
  await wakeAt("09:00");
  await vi.waitFor(() => expect(nextDue(busy[0])).toBe("10:00"));
  expect(runs(fourth)).toEqual([]);

  await allSaved();
  vi.setSystemTime(Date.now() + 10 * MINUTE);
  // The page opened last is that of `busy[2]`, whose end frees one of three places at about 09:10.
  // The fourth routine, due at 09:00, takes it even with catching up switched off, since waiting
  // for a place isn't missing a time. `busy[0]` was still running at 09:00 and gets no second run.
  await report(busy[2], { status: "done", note: null });
  await sentRuns(4);
  expect([runs(busy[0]).length, runs(fourth).length]).toEqual([1, 1]);
});

test("without a project a routine stays due, says so once, and runs when one is opened", async () => {
  host.openWindow();
  const id = await add({ ...HOURLY, targetProject: null });
  await wakeAt("09:00");
  await vi.waitFor(() => expect(host.sent("routines:notify")).toHaveLength(1));
  await wakeAt("09:10");
  await host.projects.bind("1", folder);
  await sentRuns(1);
  expect(host.sent("routines:due")).toMatchObject([{ runId: runs(id)[0].id, targetProject: folder }]);
  expect(host.sent("routines:notify")).toMatchObject([{ code: "waitingForWindow" }]);
});

// Silence for 90 seconds makes a run count as stuck. In the third case a heartbeat comes every 60
// seconds, so only the limit on the whole run, reached within the hour, can end it.
test.each<[keyof typeof NOTES, (id: string) => unknown]>([
  ["gotStuck", () => vi.advanceTimersByTimeAsync(90_000)],
  ["windowCrashed", () => host.pages[0].crash()],
  [
    "timedOut",
    async (id) => {
      for (let minute = 0; minute < 60; minute++) {
        await report(id, { heartbeat: true });
        await vi.advanceTimersByTimeAsync(MINUTE);
      }
    },
  ],
])("%s ends a run, whatever is reported later or from elsewhere", async (reason, happen) => {
  const id = await add();
  await start(id);
  // This page isn't the run's own. If its report counted, the run would be done before `happen` is
  // called.
  await report(id, { status: "done", note: null }, { windowId: "1", pageId: "other", role: "main" });
  await happen(id);
  await vi.waitFor(() => expect(runs(id)[0].status).not.toBe("running"));
  await report(id, { status: "done", note: null });
  await isOver(id);
  expect(runs(id)).toMatchObject([{ status: "failed", note: NOTES[reason] }]);
  expect(host.pages).toMatchObject([{ isClosed: true }]);
});

test("a run whose page crashes while its agents still work has failed, though its prompt was answered", async () => {
  const id = await add();
  await start(id);
  // `tasks.list` returns this very array, so the run now has an agent at work. That's why the
  // report of "done" doesn't end it, and the crash still decides the outcome.
  host.tasks.push({ type: "agent", status: "running" });
  await report(id, { chatSessionId: "chat" });
  await report(id, { status: "done", note: null });
  host.pages[0].crash();
  await isOver(id);
  expect(runs(id)).toMatchObject([{ status: "failed", note: NOTES.windowCrashed }]);
});

test("a run that needs a worktree says so when git is missing", async () => {
  const id = await add({ useWorktree: true });
  vi.stubEnv("PATH", folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  await host.routines.runNow(id, null);
  await isOver(id);
  expect(runs(id)).toMatchObject([{ status: "failed", note: NOTES.worktreesUnavailable }]);
});

test("a run that has to ask fails at once, names the question, and lets the next one begin", async () => {
  const id = await add();
  await start(id);
  // This must follow `start`, since `host.ask` has no effect until the run has handed over its
  // function. In the note, the command's line break and spaces become a single space.
  host.ask({
    permissionInfo: { type: "bash", fullCommand: "npm publish\n  --tag next" },
    mode: () => PermissionMode.ConfirmAll,
  });
  await isOver(id);
  expect(runs(id)).toMatchObject([
    { status: "failed", note: hostText("runHadToAsk", { question: "npm publish --tag next" }) },
  ]);
  await start(id);
});

test("a run that couldn't open its chat gets one more page, and no third", async () => {
  const id = await add();
  await start(id);
  // With `deferred`, the first such failure gives the same run a second page. The second failure
  // is final, and the list still holds one run.
  await report(id, { status: "failed", note: NOTES.didntStart, deferred: true });
  await sentRuns(2);
  await report(id, { status: "failed", note: NOTES.didntStart, deferred: true });
  await isOver(id);
  expect(host.pages).toMatchObject([{ isClosed: true }, { isClosed: true }]);
  expect(runs(id)).toMatchObject([{ status: "failed", note: NOTES.didntStart }]);
});

test("three failures pause a routine, the next window is told, and switching it on gives three new tries", async () => {
  const id = await add();
  const fail = async (times: number) => {
    for (let count = 0; count < times; count++) {
      await start(id);
      await report(id, { chatSessionId: "chat" });
      await report(id, { status: "failed", note: "Out of ideas" });
      await isOver(id);
    }
    return host.routines.get(id).routine;
  };
  expect(await fail(3)).toMatchObject({ enabled: 0, consecutive_failures: 3 });
  host.openWindow();
  expect(host.sent("routines:notify")).toMatchObject([{ code: "autoDisabled", params: { count: 3 } }]);

  // Switching on leaves `consecutive_failures` at 3, so two more failures make it 5. The count
  // that leads to a pause starts afresh, so only the third new failure pauses the routine.
  await host.routines.setEnabled(id, true);
  expect(await fail(2)).toMatchObject({ enabled: 1, consecutive_failures: 5 });
  expect((await fail(1)).enabled).toBe(0);
});

test.each([
  { pause: "its failures", failures: 3, goesOn: 1 },
  { pause: "the user", failures: 2, goesOn: 0 },
])("when a routine paused by $pause succeeds, its switch is at $goesOn", async ({ failures, goesOn }) => {
  const id = await add(HOURLY);
  const run = async (progress: RunProgress) => {
    await start(id);
    await report(id, { chatSessionId: "chat" });
    await report(id, progress);
    await isOver(id);
  };
  const fail = () => run({ status: "failed", note: "Out of ideas" });
  host.chats.set("chat", {});
  for (let count = 0; count < failures; count++) await fail();
  if (!goesOn) await host.routines.setEnabled(id, false);
  // Fails once more while paused. The user's case thereby reaches three failures in a row too, but
  // a success still mustn't undo the user's own choice.
  await fail();
  await wakeAt("11:30");
  await run({ status: "done", note: null });
  expect(host.routines.get(id).routine).toMatchObject({ enabled: goesOn, consecutive_failures: 0 });
  if (goesOn) expect(nextDue(id)).toBe("12:00");
  expect(runs(id)).toHaveLength(failures + 2);
});

test("a routine outlives an hour in which its project or its provider is away, but not three", async () => {
  const id = await add({ targetProject: join(folder, "moved") });
  // This is the live record, so the checks below see its changes without fetching it again.
  const { routine } = host.routines.get(id);
  const fail = async () => {
    await host.routines.runNow(id, null);
    await isOver(id);
  };
  for (let count = 0; count < 5; count++) await fail();
  expect(runs(id)[0].note).toContain(join(folder, "moved"));
  expect(routine).toMatchObject({ enabled: 1, consecutive_failures: 5 });
  // The five quick failures at about 08:50 count as one try, and these two as the second and
  // third. They are 59 minutes and 53 seconds apart, so slightly less than an hour must be enough
  // for a failure to count anew.
  for (const time of ["10:00:09", "11:00:02"]) {
    expect(routine.enabled).toBe(1);
    vi.setSystemTime(Date.parse(`2027-01-04T${time}Z`));
    await fail();
  }
  expect(routine.enabled).toBe(0);
});
