/*
 * Opens the diffs of a short and a very long new file by turns in a real browser, then scrolls
 * through both. The short file sets the scale for the long one, so the limit on opening asks that
 * the time hardly grows with the length. The last two functions do the timing inside the page and
 * hand back milliseconds, and the page's state carries over: scrolling acts on the diff that was
 * shown last.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { startChromium } from "../host/chromium/startChromium";
import { addPracticeModel } from "../tests/support/practiceModel";
import { GIT_ENV, shellIn } from "../tests/support/repository";
import { connectClient } from "../tests/support/socketClient";
import { makeFolder, startVantre } from "../tests/support/vantre";
import { openBarePage, railButton } from "./barePage";
import { type Figure, median } from "./figure";

const LINES = { short: 600, long: 60_000 };
const RUNS = 7;
const STEPS = 60;

/** A new file's diff, from the click on its row, and scrolling in it. */
export async function longDiff(): Promise<Figure[]> {
  const [data, project] = await Promise.all([makeFolder(), makeFolder()]);
  // This commit comes before the two files are written, so they are new to git and every line of
  // theirs is an added one.
  shellIn(project.path)("git init -qb main; echo .vantre > .gitignore; save One");
  for (const [name, count] of Object.entries(LINES)) {
    const lines = Array.from({ length: count }, (_, line) => `  "package-${line}": "^${line % 90}.4.1",\n`);
    await writeFile(join(project.path, name), lines.join(""));
  }
  const [vantre, browser] = await Promise.all([
    startVantre(data.path, [project.path], GIT_ENV),
    startChromium({ profileDir: join(data.path, "profile") }),
  ]);
  try {
    const client = await connectClient(vantre.address);
    await addPracticeModel(client);
    client.close();
    const page = await openBarePage(browser, vantre.address);
    await page.shows(railButton("sourceControl"));
    await page.call(
      (button) => document.querySelector<HTMLElement>(button)?.click(),
      railButton("sourceControl"),
    );
    await page.shows('[title="long"]');
    const times: Record<string, number[]> = { short: [], long: [] };
    // Taking turns means that each click changes the file, so showDiff can't mistake the diff
    // already there for the one it waits for. The last click is on the long file, which is what
    // gets scrolled next.
    for (let run = 0; run < RUNS; run++)
      for (const name of ["short", "long"]) times[name].push(await page.call(showDiff, name));
    const steps = await page.call(scrollDiff, STEPS);
    await page.call(showDiff, "short");
    // Ten steps instead of sixty, since 600 lines leave far less to scroll through.
    const shortSteps = await page.call(scrollDiff, STEPS / 6);
    // The first run of each file is left out, as it also pays for whatever is loaded only once. Of
    // the six that remain, median takes the fourth smallest.
    const short = median(times.short.slice(1));
    // If the short diff takes 40 ms, the long one may take 1.5 * 40 + 50 = 110 ms.
    return [
      {
        what: `until the diff of ${LINES.long} new lines shows (of ${LINES.short}: ${short.toFixed(0)} ms)`,
        value: median(times.long.slice(1)),
        limit: 1.5 * short + 50,
        unit: "ms",
      },
      {
        what: `the window's work for a step of scrolling in it (in the short one: ${median(shortSteps).toFixed(1)} ms)`,
        value: median(steps),
        limit: 16,
        unit: "ms",
      },
    ];
  } finally {
    // The browser's profile lies in the data folder, so browser and host end before the folders
    // go.
    await Promise.all([browser.end(), vantre.stop()]);
    await Promise.all([data.remove(), project.remove()]);
  }
}

/** Runs in the page. */
async function showDiff(name: string): Promise<number> {
  const begin = performance.now();
  document.querySelector<HTMLElement>(`[title="${name}"]`)?.click();
  // Both must hold: the header names the file asked for, and its first line is in the page.
  const shown = () =>
    document.querySelector('[data-testid="source-control-tab"] header [title]')?.textContent === name &&
    document.querySelector('[data-testid="source-control-tab"] [data-line="1"]');
  while (!shown()) await new Promise(requestAnimationFrame);
  const ms = performance.now() - begin;
  // Lets work that follows the first sight of the diff finish outside the measured time, so that
  // it doesn't slow the next click.
  await new Promise((resolve) => setTimeout(resolve, 500));
  return ms;
}

/** Runs in the page. Each step's lines come with the second frame. */
async function scrollDiff(steps: number): Promise<number[]> {
  const line = document.querySelector('[data-testid="source-control-tab"] [data-line]');
  let scroller = line?.parentElement;
  // Climbs from a line to the nearest ancestor with at least 100 pixels to scroll. If there is
  // none, nothing moves and the steps measure idle frames.
  while (scroller && scroller.scrollHeight - scroller.clientHeight < 100) scroller = scroller.parentElement;
  const times: number[] = [];
  for (let step = 0; step < steps; step++) {
    let worked = 0;
    // The second pass scrolls no further and only adds the work of the following frame to the same
    // step.
    for (const by of [900, 0]) {
      await new Promise(requestAnimationFrame);
      // Starts inside the frame, so waiting for the frame to come isn't counted as work.
      const begin = performance.now();
      if (scroller && by) scroller.scrollTop += by;
      const { port1, port2 } = new MessageChannel();
      const drawn = new Promise((resolve) => {
        port1.onmessage = resolve;
      });
      // A message sent from within a frame is handled as a task of its own after the frame's
      // callbacks, so the time usually takes in layout and painting too.
      port2.postMessage(0);
      await drawn;
      worked += performance.now() - begin;
    }
    times.push(worked);
  }
  return times;
}
