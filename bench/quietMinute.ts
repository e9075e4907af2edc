/*
 * Measures the processor time that two hosts and three browsers use while nobody touches them. One
 * pair shows just a chat after a finished turn, the other has several tools open besides, and the
 * third browser shows a blank page as the baseline. All of them idle through the same two minutes,
 * and each figure is the difference between two readings of the total time that a process and its
 * descendants have used.
 */
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type Chromium, startChromium } from "../host/chromium/startChromium";
import { addPracticeModel } from "../tests/support/practiceModel";
import { startPracticeSite } from "../tests/support/practiceSite";
import { openTestbed, type Testbed } from "../tests/support/testbed";
import { type BarePage, openBarePage, railButton } from "./barePage";
import type { Figure } from "./figure";

const SETTLE_MS = 15_000;
const MINUTE_MS = 60_000;
const MS_PER_TICK = 10;
const COMPOSER = "[data-testid='chat-input']";

/** What a window costs that is left alone after a turn on a git project: with its chat only, and with much open. */
export async function quietMinute(): Promise<Figure[]> {
  // The times come from /proc in the form that Linux gives them. Elsewhere there are no figures,
  // and only the title is printed.
  if (process.platform !== "linux") return [];
  const site = await startPracticeSite();
  const beds = await Promise.all([openTestbed({ opensProject: true }), openTestbed({ opensProject: true })]);
  // All three profiles lie in the first testbed's data folder, so the browsers must end before
  // that testbed closes.
  const browsers = await Promise.all(
    ["chat", "much", "blank"].map((name) => startChromium({ profileDir: join(beds[0].dataDir, name) })),
  );
  try {
    await openBarePage(browsers[2], "about:blank");
    // The busy window is set up first and the plain one after it, then both get the same pause.
    await openMuch(await takeTurn(beds[1], browsers[1]), beds[1].project.path, `${site.address}/text`);
    await takeTurn(beds[0], browsers[0]);
    await sleep(SETTLE_MS);

    // The order is both hosts, then the chat, busy and blank browsers. The names in the
    // destructuring below rely on it.
    const read = () =>
      [...beds.map(({ vantre }) => vantre.process), ...browsers].map(({ pid }) => timeOfFamily(Number(pid)));
    const figures: Figure[] = [];
    // In the first, host and browser still tidy up after their start and the turn.
    for (const minute of ["first", "second"]) {
      const before = read();
      await sleep(MINUTE_MS);
      const [host, busyHost, window, busyWindow, bare] = read().map((time, index) => time - before[index]);
      // Host and browser are added up: 200 ms and 400 ms make 600 ms of the minute, which is 1 %
      // and just within the limit. The busy pair is compared with two blank browsers, as its host
      // runs a browser of its own for the open page.
      figures.push(
        share(
          `processor time in the ${minute} quiet minute: host ${host} ms, whole browser ${window} ms`,
          host + window,
        ),
        share(`the same, less the ${bare} ms of a browser with a blank page`, host + window - bare),
        share(
          `the same with source control, an editor, a terminal and a page open: host with its browser ${busyHost} ms, whole browser ${busyWindow} ms`,
          busyHost + busyWindow,
        ),
        share("the same, less two browsers with a blank page", busyHost + busyWindow - 2 * bare),
      );
    }
    return figures;
  } finally {
    await Promise.all(browsers.map((browser) => browser.end()));
    await Promise.all([...beds.map((bed) => bed.close()), site.stop()]);
  }
}

/** Leaves the caret in the composer. */
async function takeTurn(bed: Testbed, browser: Chromium): Promise<BarePage> {
  await writeFile(join(bed.project.path, "notes.md"), "# Notes\n");
  await writeFile(join(bed.project.path, "main.ts"), "export const answer = 42;\n");
  // Only notes.md is committed. main.ts stays a working change, which openMuch later waits to see
  // in source control. The name and address are given with the command, so it doesn't depend on
  // the machine's git settings.
  const git = (...args: string[]) => execFileSync("git", args, { cwd: bed.project.path });
  git("init", "--quiet");
  git("add", "notes.md");
  git("-c", "user.name=Bench", "-c", "user.email=bench@example.com", "commit", "--quiet", "-m", "Begin");
  await addPracticeModel(bed.client);
  // Whatever the model is asked, it gives this one answer, so the turn ends without tools.
  bed.provider.whenever(() => true, ["All is quiet."]);
  const page = await openBarePage(browser, bed.vantre.address);
  await use(page, COMPOSER, "focus");
  await page.send("Input.insertText", { text: "Anything new?" });
  await sleep(1000);
  await page.send("Input.dispatchKeyEvent", { type: "keyDown", key: "Enter", windowsVirtualKeyCode: 13 });
  await page.shows("[data-component='ChatMessages']", "All is quiet.");
  return page;
}

/** Leaves the cursor in the terminal. */
async function openMuch(page: BarePage, project: string, url: string): Promise<void> {
  await use(page, railButton("sourceControl"), "click");
  await page.shows("[data-testid='scm-working-changes']", "main.ts");
  // Opens the file by a direct call to the host's interface, so no click in a file tree is needed.
  // Each step here waits until its result shows before the next begins.
  await page.call(
    (path) => window.hostAPI.ipc.invoke("file:open-in-editor", path, undefined, 1, 1, true),
    join(project, "main.ts"),
  );
  await page.shows(".monaco-editor", "answer");
  await page.call((detail) => dispatchEvent(new CustomEvent("vantre-open-browser-tab", { detail })), { url });
  await page.shows("[data-testid='web-view']");
  await use(page, railButton("terminal"), "click");
  await use(page, ".xterm textarea", "focus");
}

async function use(page: BarePage, selector: string, action: "click" | "focus"): Promise<void> {
  // Waits for the element first, as the call after it would silently do nothing if the element
  // were missing.
  await page.shows(selector);
  await page.call((given) => document.querySelector<HTMLElement>(given.selector)?.[given.action](), {
    selector,
    action,
  });
}

const share = (what: string, ms: number): Figure => ({
  what,
  value: (100 * ms) / MINUTE_MS,
  limit: 1,
  unit: "%",
});

/** In milliseconds, with that of all programs which it runs or has run. */
function timeOfFamily(pid: number): number {
  // Entries of /proc that aren't numbers turn into NaN, whose path doesn't exist, so the catch
  // drops them as well.
  const processes = readdirSync("/proc").flatMap((name) => {
    try {
      // The program's name stands in brackets and may hold spaces, so the fields are counted from
      // behind the last bracket: the state is 0 and the parent's id is 1.
      const fields =
        readFileSync(`/proc/${Number(name)}/stat`, "utf8")
          .split(") ")
          .at(-1)
          ?.split(" ") ?? [];
      // Fields 11 to 14 are the process's own user and system time, then the same two for ended
      // children that it has waited for. So the time of a program that ends between two readings
      // passes to its parent.
      const ticks = fields.slice(11, 15).reduce((sum, part) => sum + Number(part), 0);
      return [{ id: Number(name), parent: Number(fields[1]), ticks }];
    } catch {
      // It's no process, or has just ended.
      return [];
    }
  });
  // Adds up a process and, by calling itself for the children, the whole tree below it. With 30
  // ticks in a process and 20 in its only child the sum is 50, or 500 ms. A process that has ended
  // isn't found and gives 0.
  const ticksOf = (family: typeof processes): number =>
    family.reduce(
      (sum, { id, ticks }) => sum + ticks + ticksOf(processes.filter(({ parent }) => parent === id)),
      0,
    );
  return ticksOf(processes.filter(({ id }) => id === pid)) * MS_PER_TICK;
}
