/*
 * Runs the real host as a process of its own and checks how it deals with windows, further starts,
 * restarts and quitting. Each test gets a fresh folder with two projects and a host started on
 * "one", and then watches pages, files, the host's output and its exit code. A test that starts a
 * host to go on with puts it into `vantre`, since the clean-up, `said` and `signal` work on the
 * process that stands there. `connected` and `identity` ask the host something, and so wait until
 * it knows the page.
 */
import { execFileSync, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished } from "vitest";
import { connectClient } from "./support/socketClient";
import {
  closePages,
  launchBrowser,
  makeFolder,
  openWindow,
  type RunningVantre,
  startVantre,
} from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let dataDir: string;
let vantre: RunningVantre;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  folder = await makeFolder();
  dataDir = join(folder.path, "data");
  for (const name of ["one", "two"]) await mkdir(join(folder.path, name));
  vantre = await startVantre(dataDir, [join(folder.path, "one")]);
});
// The folder goes last, since a running host could still write into it. SIGKILL spares the
// clean-up any question about unsaved files, which nobody would answer.
afterEach(async () => {
  await closePages(browser);
  await vantre.stop("SIGKILL");
  await folder.remove();
});

/** A page has loaded before its socket is open, and only then does the host know of it. */
const connected = (page: Page) => page.evaluate(() => window.hostAPI.isFirstWindow());
const identity = (page: Page) =>
  page.evaluate(async () => [await window.hostAPI.getWindowProject(), await window.hostAPI.isFirstWindow()]);

it("gives each window its own project back, after a reload and after a restart", async () => {
  const [one, two] = [join(folder.path, "one"), join(folder.path, "two")];
  const first = await openWindow(browser, vantre.address);
  // The host has to know this page before the second one opens, or either of them could become the
  // first window.
  await connected(first);
  const second = await openWindow(browser, vantre.address);
  expect([await identity(first), await identity(second)]).toEqual([
    [one, true],
    [null, false],
  ]);
  await second.evaluate((path) => window.hostAPI.saveWindowProject(path), two);
  await Promise.all([first.reload(), second.reload()]);
  expect([await identity(first), await identity(second)]).toEqual([
    [one, true],
    [two, false],
  ]);

  await vantre.stop();
  // No folder is given this time, so "one" can come only from what the data folder has kept.
  vantre = await startVantre(dataDir);
  const again = await openWindow(browser, vantre.address);
  expect(await identity(again)).toEqual([one, true]);
  await again.close();
  // A window that doesn't come back was closed.
  await expect
    .poll(async () => JSON.parse(await readFile(join(dataDir, "windows.json"), "utf8")))
    .toMatchObject({ lastClosed: one, windows: expect.not.objectContaining({ 1: one }) });
  // Waits until the file shows the closing. Opened sooner, this window might still be taken for
  // the old one coming back.
  const next = await openWindow(browser, vantre.address);
  expect(await identity(next)).toEqual([null, true]);
  expect(await next.evaluate(() => window.hostAPI.getLastClosedProject())).toBe(one);
});

it("says why a start doesn't show the last project", async () => {
  await vantre.stop();
  // Beside its old place it would be found.
  await rename(join(folder.path, "one"), join(folder.path, "two", "one"));
  vantre = await startVantre(dataDir);
  const page = await openWindow(browser, vantre.address);
  await page.getByText(`folder ${join(folder.path, "one")} is gone.`).waitFor();
  await page.getByRole("button", { name: "Open folder…" }).waitFor();
});

it("hands a second start over to the program that runs", async () => {
  const page = await openWindow(browser, vantre.address);
  // Isn't awaited yet, because the file comes only later. The listener has to be in place before
  // the page says that it is ready, or the event could pass unheard.
  const opened = page.evaluate(
    () =>
      new Promise((resolve) =>
        window.hostAPI.ipc.on("file-association-open", (_event, file) => resolve(file)),
      ),
  );
  await page.evaluate(() => window.hostAPI.notifyFileAssociationReady());
  const file = join(folder.path, "one", "..", "data", "port");
  const forFile = await startVantre(dataDir, [file]);
  expect([await forFile.ended, await opened]).toEqual([0, { filePath: join(dataDir, "port") }]);

  const forFolder = await startVantre(dataDir, [join(folder.path, "two")]);
  expect(await forFolder.ended).toBe(0);
  const other = await openWindow(browser, forFolder.address);
  expect(await identity(other)).toEqual([join(folder.path, "two"), false]);

  // `other` has this folder open by now, so a further start for it gives the same address as the
  // running host.
  const forOpenFolder = await startVantre(dataDir, [join(folder.path, "two")]);
  expect([await forOpenFolder.ended, forOpenFolder.address]).toEqual([0, vantre.address]);
});

it("hands one of two starts over to the other after the program was killed", async () => {
  await vantre.stop("SIGKILL");
  const starts = await Promise.all([startVantre(dataDir), startVantre(dataDir)]);
  // Whichever start ends first has to end with 0. The other still has `null` as its exit code, and
  // goes into `vantre` so that the clean-up ends it.
  expect(await Promise.race(starts.map(({ ended }) => ended))).toBe(0);
  vantre = starts.find((start) => start.process.exitCode === null) ?? vantre;
  expect(vantre.process.exitCode).toBeNull();
});

it("leaves no window behind when its start is broken off", async () => {
  // A named pipe takes the place of the settings. Opening it to read blocks until somebody writes,
  // so the start stays halfway, with its browser already running.
  const data = join(folder.path, "other");
  await mkdir(data);
  // The host never gets to the end of it.
  execFileSync("mkfifo", [join(data, "settings.json")]);
  const at = (name: string) => join(folder.path, name);
  // A script that plays the browser and writes down its state. A shell runs its trap only when the
  // command in front has ended, so the short sleeps let it answer SIGTERM within about a tenth of
  // a second.
  const browser = `#!/bin/sh
trap 'echo ended > "${at("browser-state")}"; exit' TERM
echo runs > "${at("browser-state")}"
while :; do sleep 0.1; done`;
  await writeFile(at("browser"), browser, { mode: 0o700 });
  const host = spawn(process.execPath, ["dist/host/main.js", "--data-dir", data], {
    env: { ...process.env, VANTRE_BROWSER: at("browser") },
  });
  // The clean-up after each test knows `vantre` but not this host, which would outlive a failed
  // test.
  onTestFinished(() => void host.kill("SIGKILL"));
  const state = () => readFile(at("browser-state"), "utf8").catch(() => "");
  await expect.poll(state).toBe("runs\n");
  host.kill("SIGINT");
  await expect.poll(state).toBe("ended\n");
});

it("ends when its first window is closed while that is still empty", async () => {
  const client = await connectClient(vantre.address);
  // The setting is kept in the data folder and holds for the next start, too. With it on, a
  // program whose window is closed could stay in the tray instead of ending.
  await client.request("app-behavior:set-minimize-to-tray", false);
  client.close();
  await vantre.stop();
  const program = join(folder.path, "browser");
  // This browser is gone after a tenth of a second and never loads the page, so the host sees its
  // window close before anything was in it.
  await writeFile(program, "#!/bin/sh\nsleep 0.1\n", { mode: 0o700 });
  vantre = await startVantre(dataDir, [], { VANTRE_BROWSER: program }, true);
  expect(await vantre.ended).toBe(0);
});

it("keeps what two windows change of the preferences at the same moment", async () => {
  const first = await connectClient(vantre.address);
  const second = await connectClient(vantre.address);
  // Each client sends just its own field. If the host read the preferences for both and then wrote
  // them back twice, the later write would undo the earlier one.
  await Promise.all([
    first.request("store:merge", "preferences", { autoCommitEnabled: true }),
    second.request("store:merge", "preferences", { autoPushEnabled: true }),
  ]);
  expect(await first.request("store:get", "preferences")).toMatchObject({
    autoCommitEnabled: true,
    autoPushEnabled: true,
  });
});

/** Plays an editor with one unsaved file. While it's saved, the user can type on. */
async function editFile(page: Page, { canSave = true, typesOn = false } = {}): Promise<void> {
  await connected(page);
  await page.evaluate(
    ([canSave, typesOn]) => {
      const report = (hasUnsavedChanges: boolean) =>
        window.dispatchEvent(
          new CustomEvent("monaco-unsaved-changes", { detail: { filePath: "/a.txt", hasUnsavedChanges } }),
        );
      report(true);
      window.addEventListener("monaco-save-file", (event) => {
        const writing = new Promise((resolve) => setTimeout(resolve, 300));
        // Writing takes 300 ms, and then the file's state is reported anew. With `typesOn`, the
        // first save succeeds but leaves the file unsaved, and the second leaves it saved. Without
        // `canSave`, each save reports it as unsaved and gives `false`.
        const save = async () => {
          await writing;
          report(!canSave || typesOn);
          typesOn = false;
          return canSave;
        };
        // The promise has to be handed over while the event is being dispatched. Whoever sent it
        // goes on when the listeners return, and could not wait for a save named later.
        (event as CustomEvent).detail.until(save());
      });
    },
    [canSave, typesOn],
  );
}

/**
 * Counts how often the host has printed the words: text that holds them twice splits into three
 * pieces, less one.
 */
const said = (words: string) => vantre.output().split(words).length - 1;

/** The host takes two signals within half a second for one. */
async function signal(name: NodeJS.Signals): Promise<void> {
  await sleep(600);
  vantre.process.kill(name);
}

const quitIn = (page: Page) => page.evaluate(() => window.hostAPI.send("app:quit"));
const question = (page: Page) => page.getByRole("dialog").filter({ hasText: "/a.txt" });
/**
 * Without `exact`, a name also matches buttons that merely contain it.
 */
const answer = (page: Page, name: string) =>
  question(page).getByRole("button", { name, exact: true }).click();

it("quits only with the user's word on unsaved files, in whichever window it's asked", async () => {
  const editing = await openWindow(browser, vantre.address);
  await editFile(editing);
  const other = await openWindow(browser, vantre.address);
  await connected(other);
  // Asks to quit a second time while the question stands. That must not put up another dialog,
  // since a locator that matches two makes the wait fail.
  for (let times = 0; times < 2; times++) {
    await quitIn(other);
    await Promise.all([question(editing).waitFor(), question(other).waitFor()]);
  }
  // The reload takes the dialog away with the page, so the host has to ask this window again. The
  // answer given here then clears the question in the other window as well, and the host says once
  // that it goes on.
  await other.reload();
  await answer(other, "Close");
  await question(editing).waitFor({ state: "detached" });
  await expect.poll(() => said("goes on running")).toBe(1);

  // None of these may end the host while the question stands: a second SIGTERM doesn't force it,
  // and the SIGINT is the first of its kind. `signal` leaves a pause before each, so that they
  // count as three.
  for (const name of ["SIGTERM", "SIGTERM", "SIGINT"] as const) await signal(name);
  await answer(editing, "Save");
  expect(await vantre.ended).toBe(0);
});

it("asks about the unsaved files of a window that hangs, too", async () => {
  const editing = await openWindow(browser, vantre.address);
  await editFile(editing);
  const other = await openWindow(browser, vantre.address);
  await connected(other);
  await editing.evaluate(() => {
    const hang = (end: number) => {
      while (Date.now() < end);
    };
    // The timer lets `evaluate` return before the page locks up for five seconds. Called directly,
    // `hang` would hold up the test as well, and the window would answer again by the time
    // somebody quits.
    setTimeout(hang, 0, Date.now() + 5000);
  });
  await quitIn(other);
  await answer(other, "Discard");
  expect(await vantre.ended).toBe(0);
});

it("goes on running when a file can't be saved, and only a second Ctrl+C ends it all the same", async () => {
  const page = await openWindow(browser, vantre.address);
  await editFile(page, { canSave: false });
  await quitIn(page);
  await answer(page, "Save");
  // Follows right after the answer, while the save of 300 ms can still be under way. Its failure
  // has to be told, and the host has to run on, for the next signal to bring a new question.
  await quitIn(page);
  await page.getByText("couldn't be saved: /a.txt").waitFor();
  await signal("SIGINT");
  await question(page).waitFor();
  await signal("SIGINT");
  expect(await vantre.ended).toBe(0);
});

it("asks once more about a file in which the user has typed on while it was saved", async () => {
  const page = await openWindow(browser, vantre.address);
  await editFile(page, { typesOn: true });
  await quitIn(page);
  await answer(page, "Save");
  // Waits for the first question to go. Otherwise the second "Save" could land on the old dialog,
  // and the file that was typed in again would not have been asked about.
  await question(page).waitFor({ state: "detached" });
  await answer(page, "Save");
  expect(await vantre.ended).toBe(0);
});

/** In a terminal of its own. */
async function runCommand(page: Page, command = "exec sleep 1000"): Promise<void> {
  const started = join(folder.path, "started");
  // The `\r` presses Enter. The single quotes leave `$PPID` to the inner `sh`, where it is the
  // terminal's own shell, so a command can stop the shell that it was typed into.
  const line = `sh -c 'touch "${started}"; ${command}'\r`;
  await page.evaluate(async (line) => {
    const id = await window.terminalAPI.create("sh", [], {});
    window.terminalAPI.write(id, line);
  }, line);
  // The file is made just before the command, so the line has been run when it exists. It stays
  // there, which makes this good for one call in a test: a second would find it at once.
  await expect.poll(() => existsSync(started)).toBe(true);
}

it("begins to work on its data only when an earlier start has ended", async () => {
  const page = await openWindow(browser, vantre.address);
  await connected(page);
  // A shell that hears no signal takes the host a while to end.
  await runCommand(page, "kill -STOP $PPID");
  vantre.process.kill();
  const next = await startVantre(dataDir);
  // The next start has reported itself by now, so the old process must already have its exit code.
  // `null` would mean that both were at work on the same data.
  expect(vantre.process.exitCode).toBe(0);
  vantre = next;
});

it("ends nothing that has begun while the question about files stood", async () => {
  const page = await openWindow(browser, vantre.address);
  await editFile(page);
  await quitIn(page);
  await question(page).waitFor();
  // Starts after the quitting has begun, when the files are already being asked about. The host
  // therefore has to look at the terminals after that answer, not before.
  await runCommand(page);
  await answer(page, "Save");
  await page.getByText("One terminal has a command running. Quitting ends it.").waitFor();
  await page.getByRole("button", { name: "Stay here" }).click();
  await expect.poll(() => said("goes on running")).toBe(1);
});

it("ends no terminal's command with its window, nor unasked with the program", async () => {
  const page = await openWindow(browser, vantre.address);
  await connected(page);
  const list = (where: Page) =>
    where.evaluate(async () => (await window.terminalAPI.listTerminals()).map(({ id }) => id));
  await page.evaluate(() => window.terminalAPI.create("sh", [], {}));
  await runCommand(page);
  await page.close();
  // The next window may open only when the host has counted this one as closed, since it does away
  // with idle terminals along with their window.
  await expect
    .poll(() => readFile(join(dataDir, "windows.json"), "utf8"))
    .not.toContain('"lastClosed": null');
  const next = await openWindow(browser, vantre.address);
  await connected(next);
  // Terminal 1 was an idle shell and went with its window. Terminal 2 has a command running, so it
  // stays and shows up in a window that didn't open it.
  await expect.poll(() => list(next)).toEqual([2]);
  await quitIn(next);
  await next.getByText("One terminal has a command running. Quitting ends it.").waitFor();
  await next.getByRole("button", { name: "Quit anyway" }).click();
  expect(await vantre.ended).toBe(0);
});

it("closes a window and quits at the window's own wish", async () => {
  const other = await openWindow(browser, vantre.address);
  // Waits for the popup before it is opened, so that the event can't be missed. The `void` below
  // keeps `evaluate` from trying to hand back the new window object.
  const opened = other.waitForEvent("popup");
  await other.evaluate(() => void window.open(location.pathname));
  const page = await opened;
  // The address was opened without a number, and the host gives the second window its own.
  await page.waitForURL("**/?window=2");
  await Promise.all([connected(page), connected(other)]);
  const closed = page.waitForEvent("close");
  await page.evaluate(() => window.hostAPI.closeWindow());
  await closed;
  await other.evaluate(() => window.hostAPI.send("app:quit"));
  expect(await vantre.ended).toBe(0);
});

it("tells a window what became of its connection", async () => {
  const page = await openWindow(browser, vantre.address);
  await connected(page);
  // The same address with the same number means the same window. The newer page takes the
  // connection over, and "Go on here" takes it back, which puts the notice into the copy.
  const copy = await openWindow(browser, page.url());
  await page.getByText("opened a second time").waitFor();
  await page.getByRole("button", { name: "Go on here" }).click();
  await copy.getByText("opened a second time").waitFor();
  await editFile(page);
  await quitIn(page);
  await question(page).waitFor();

  await vantre.stop("SIGKILL");
  await page.getByText("doesn't answer").waitFor();
  // Asked while no host runs, and awaited only after the next one has started. The call has to
  // fail with its lost connection and must not get its answer from the new host.
  const call = expect(page.evaluate(() => window.hostAPI.isFirstWindow())).rejects.toThrow("was lost");
  vantre = await startVantre(dataDir);
  await call;
  await page.getByText("was started again").waitFor();
  // An answer would look as if the file were saved.
  await question(page).waitFor({ state: "detached" });
});

it("keeps the windows of a killed host while the next start opens its own, since the browser ends with the last", async () => {
  const page = await openWindow(browser, vantre.address);
  await connected(page);
  // Only what a script opened may close itself here.
  const opening = page.waitForEvent("popup");
  await page.evaluate((address) => void window.open(address), vantre.address);
  const old = await opening;
  await old.waitForURL(/window=/);
  await connected(old);
  await vantre.stop("SIGKILL");
  vantre = await startVantre(dataDir);
  await old.getByText("was started again").waitFor();
  // The old window has to stand for three seconds after it has told of the restart, which leaves
  // the new host time to open its own. After that it has to close by itself.
  await sleep(3000);
  expect(old.isClosed()).toBe(false);
  await old.waitForEvent("close");
});
