/*
 * Opens a very large project in one window while a second client keeps asking the same host small
 * questions, then adds files one by one and times the news of each. The host itself notes how long
 * its loop was held, and it forgets that number whenever it is asked, so the order of the
 * questions decides which stretch of time is measured.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { connectClient } from "../tests/support/socketClient";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median } from "./figure";
import { writeLargeProject } from "./largeProject";
import { longestHold, watchLoop } from "./loopHold";

const CHANGES = 15;

/**
 * A project of 100,000 files: how soon a window has its tree, how long the host keeps others waiting
 * meanwhile, and how soon a new file is known.
 */
export async function projectTree(): Promise<Figure[]> {
  const [data, folder] = await Promise.all([makeFolder(), makeFolder()]);
  const project = join(folder.path, "project");
  // The tree is complete before the host starts, so writing it isn't part of what is measured.
  await writeLargeProject(project);
  const [vantre, browser] = await Promise.all([startVantre(data.path, [], watchLoop), launchUsersBrowser()]);
  const other = await connectClient(vantre.address);
  let longestWait = 0;
  let isOver = false;
  const ask = async (): Promise<void> => {
    while (!isOver) {
      const start = performance.now();
      // One question at a time, so the longest wait is that of a single request and not of a
      // queue.
      await other.request("directory-exists", "/");
      longestWait = Math.max(longestWait, performance.now() - start);
    }
  };
  try {
    const page = await openWindow(browser, vantre.address);
    await page.locator("#root > *").first().waitFor();
    // The answer is dropped: asking resets the maximum, so that the holds of the host's start and
    // the window's don't count.
    await longestHold(vantre);
    const asking = ask();
    const loaded = await page.evaluate(async (path) => {
      const start = performance.now();
      await window.hostAPI.setProjectDir(path);
      await window.hostAPI.readDirectory(path);
      return performance.now() - start;
    }, project);
    isOver = true;
    // The last question may still be open, and its wait belongs to the figure too.
    await asking;
    const held = await longestHold(vantre);

    const delays: number[] = [];
    for (let change = 0; change < CHANGES; change++) {
      const name = join(project, "package-7", `new-${change}.ts`);
      // Not awaited yet, since it resolves only once the file below is known. Listeners of earlier
      // changes stay, but each looks for its own path only.
      const seen = page.evaluate(
        (path) =>
          new Promise<number>((resolve) => {
            window.hostAPI.onFileChange((_event, { path: changed }) => {
              if (changed === path) resolve(Date.now());
            });
          }),
        name,
      );
      // An empty round trip to the page, so that the listener is in place before the file is
      // written.
      await page.evaluate(() => {});
      // The end is taken in the page and the start here, so both need the wall clock;
      // performance.now() counts from a different moment in each process.
      const start = Date.now();
      await writeFile(name, "x");
      delays.push((await seen) - start);
    }
    return [
      { what: "until a window has the tree of 100,000 files", value: loaded, limit: 1500, unit: "ms" },
      { what: "another window's longest wait meanwhile", value: longestWait, limit: 20, unit: "ms" },
      { what: "longest hold of the host's loop meanwhile", value: held, limit: 20, unit: "ms" },
      { what: "until a window knows of a new file", value: median(delays), limit: 300, unit: "ms" },
    ];
  } finally {
    // Also ends the asking when something above throws; otherwise its loop would go on while the
    // client is being closed.
    isOver = true;
    other.close();
    await browser.close();
    await vantre.stop();
    await Promise.all([data.remove(), folder.remove()]);
  }
}
