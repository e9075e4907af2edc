/*
 * Times a whole start, from launching a program to a usable window, and weighs the script loaded
 * on the way. Each round takes a blank window, one without a project and one with a project, and
 * the medians of the last two are held against multiples of the first. Both kinds of start go
 * through a browser without a screen, whose pages are reached over pipes. The testbed serves only
 * to prepare a data folder with a model: its host must stop before `withWindow` starts another on
 * that folder, while its provider stays up to answer.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { findBrowser } from "../host/chromium/findBrowser";
import { commonFlags } from "../host/chromium/flags";
import { addPracticeModel } from "../tests/support/practiceModel";
import { openTestbed } from "../tests/support/testbed";
import { makeFolder, startVantre } from "../tests/support/vantre";
import type { BarePage } from "./barePage";
import { type Figure, median } from "./figure";
import { unseenBrowser } from "./unseenBrowser";

const STARTS = 7;
/** What a start may take, in times of a blank window: a tenth more than it took when this was set. */
const BLANK_WINDOWS = 1.85;
/**
 * With a blank window at 400 ms, the limits are 740 ms without a project and 900 ms with one.
 */
const BLANK_WINDOWS_WITH_PROJECT = 2.25;
/** Whatever a window fetches within this time counts as fetched for its start. */
const SETTLE_MS = 5000;
const COMPOSER = "[data-testid='chat-input']";

/**
 * What one start is given: without `project` the program gets no folder to open, and `env` adds to
 * the environment that names the browser.
 */
interface Start {
  dataDir: string;
  project?: string;
  env?: Record<string, string>;
}

/**
 * How soon a window is there after `vantre`, which starts a host and a browser, beside the same browser when it is
 * started with a page that shows nothing; and how much script the window loads for that.
 */
export async function windowStart(): Promise<Figure[]> {
  const [emptyData, bed] = await Promise.all([makeFolder(), openTestbed()]);
  try {
    await addPracticeModel(bed.client);
    // `sendMessage` waits for this very text, so the two must change together.
    bed.provider.whenever(() => true, ["A reply."]);
    await bed.vantre.stop();
    const empty: Start = { dataDir: emptyData.path };
    const atWork: Start = { dataDir: bed.dataDir, project: bed.project.path, env: bed.provider.env };
    const times = { blank: [] as number[], empty: [] as number[], withProject: [] as number[] };
    // The three kinds take turns, so a machine that slows down midway affects them alike instead
    // of spoiling just one median.
    for (let run = 0; run < STARTS; run++) {
      times.blank.push(await timeOfBlankWindow());
      times.empty.push(await withWindow(empty, (_page, took) => took));
      times.withProject.push(await withWindow(atWork, (_page, took) => took));
    }
    const blank = median(times.blank);
    return [
      {
        what: `from the start to a window that answers; a blank one takes ${blank.toFixed(0)} ms`,
        value: median(times.empty),
        limit: BLANK_WINDOWS * blank,
        unit: "ms",
      },
      {
        what: "the same with a project, until a message can be written",
        value: median(times.withProject),
        limit: BLANK_WINDOWS_WITH_PROJECT * blank,
        unit: "ms",
      },
      {
        what: "the script that it loads for that",
        value: (await withWindow(atWork, scriptBytes)) / 1000,
        limit: 2100,
        unit: "KB",
      },
      {
        what: "the same, and all that comes later for a message and its reply",
        value: (await withWindow(atWork, (page) => sendMessage(page).then(() => scriptBytes(page)))) / 1000,
        limit: 2100,
        unit: "KB",
      },
    ];
  } finally {
    // The testbed's folder and provider are used until the last measurement, so they are closed
    // only here.
    await Promise.all([emptyData.remove(), bed.close()]);
  }
}

async function timeOfBlankWindow(): Promise<number> {
  const server = createServer((_request, response) => response.end("<!doctype html><p>Blank</p>"));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const folder = await makeFolder();
  const browser = await unseenBrowser(folder.path);
  // The pipes and the browser's script are made before the clock starts, here as in `withWindow`,
  // so both times cover the same kind of work.
  const begin = performance.now();
  const flags = commonFlags(findBrowser() ?? "", join(folder.path, "profile"));
  // Listening begins together with the process, so an early exit isn't missed. It is awaited
  // before the folder goes, because the profile that the browser writes to lies in it.
  const exited = once(spawn(browser.program, [`--app=${address}`, ...flags], { stdio: "ignore" }), "exit");
  try {
    await (await browser.pageAt(address)).shows("p");
    return performance.now() - begin;
  } finally {
    await browser.end();
    await exited;
    server.close();
    await folder.remove();
  }
}

/** Starts the program as a user does, in a browser that was never used before, and hands over its window. */
async function withWindow(
  { dataDir, project, env }: Start,
  measure: (page: BarePage, took: number) => number | Promise<number>,
): Promise<number> {
  const folder = await makeFolder();
  const browser = await unseenBrowser(folder.path);
  // Removes the profile left by the run before, which could hold cached scripts and make this
  // start faster. It happens before the clock starts.
  await rm(join(dataDir, "browser"), { recursive: true, force: true, maxRetries: 10 });
  const begin = performance.now();
  // Not awaited yet, so the search for the page begins at once. The promise is kept for the end,
  // where the host is needed to stop it.
  const vantre = startVantre(
    dataDir,
    project ? [project] : [],
    { ...env, VANTRE_BROWSER: browser.program },
    true,
  );
  try {
    const page = await browser.pageAt("?window=");
    // With a project the window counts as there only when the message field shows; without one,
    // anything drawn under the root will do.
    await page.shows(project ? COMPOSER : "#root > *");
    await page.run("hostAPI.isFirstWindow()");
    // `took` is fixed before `measure` begins, so its own work isn't counted. The `await` keeps
    // the window open until `measure` is done; a bare `return` would let the cleanup begin first.
    return await measure(page, performance.now() - begin);
  } finally {
    await (await vantre).stop();
    await browser.end();
    await folder.remove();
  }
}

async function sendMessage(page: BarePage): Promise<void> {
  // The text goes to whichever element has the focus, so the field must have it before
  // `Input.insertText`.
  await page.call((selector) => document.querySelector<HTMLElement>(selector)?.focus(), COMPOSER);
  await page.send("Input.insertText", { text: "A question" });
  await page.send("Input.dispatchKeyEvent", { type: "keyDown", key: "Enter", windowsVirtualKeyCode: 13 });
  await page.shows("[data-component='ChatMessages']", "A reply.");
}

/**
 * Sums the sizes after decompression, so the figure doesn't depend on how the scripts were packed.
 * The page's entries add up from its start: asked after a message, it answers the start's scripts
 * and the later ones together.
 */
async function scriptBytes(page: BarePage): Promise<number> {
  await sleep(SETTLE_MS);
  return page.call(
    (ending) =>
      (performance.getEntriesByType("resource") as PerformanceResourceTiming[])
        .filter(({ name }) => name.endsWith(ending))
        .reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0),
    ".js",
  );
}
