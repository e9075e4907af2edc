/*
 * Measures what it costs to run an app through the host instead of starting its server by hand:
 * opening it, its effect on the window while it loops, and a large download. It also times the
 * listing of a project's context. The same server source is used on both sides, so the differences
 * come from what lies between. The opening measure leaves the app open, and the pause measure
 * needs it there.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, readdir, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { finished } from "node:stream/promises";
import type { Page } from "playwright-core";
import { addressOfApp, askApp, installPackage, writePackage } from "../tests/support/appPackages";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median, medianTime, timeOf } from "./figure";

const RUNS = 5;
const LOOP_MS = 5000;
/**
 * Runs both with "node -e" and as the package's server.cjs. It prints the port it got, and its
 * page reports "painted" to its parent, then blocks its own thread for LOOP_MS on any message.
 * "/large" streams one buffer of a megabyte 100 times, so the server itself needs little memory
 * for the 100 MB.
 */
const SERVER = `const megabyte = Buffer.alloc(1e6);
const server = require("http").createServer((request, response) => {
  if (request.url === "/large") return require("stream").Readable.from(Array(100).fill(megabyte)).pipe(response);
  response.setHeader("content-type", "text/html");
  response.end('<script>parent.postMessage("painted", "*"); onmessage = () => { for (const end = Date.now() + ${LOOP_MS}; Date.now() < end; ); }</script>');
}).listen(process.env.PORT, "127.0.0.1", () => console.log(server.address().port));`;

/** What an app costs beside its server run by hand, and the look at a large project before each turn. */
export async function studio(): Promise<Figure[]> {
  const [data, project] = await Promise.all([makeFolder(), makeFolder()]);
  const [vantre, browser] = await Promise.all([startVantre(data.path, [project.path]), launchUsersBrowser()]);
  const client = await connectClient(vantre.address);
  // Port 0 lets the system choose a free one, and the first output is that number. once gives an
  // array with one buffer, which Number reads as its text, ignoring the line break. The caller has
  // to kill the child.
  const byHand = async () => {
    const child = spawn(process.execPath, ["-e", SERVER], { env: { PORT: "0" } });
    return { child, address: `http://127.0.0.1:${Number(await once(child.stdout, "data"))}/` };
  };
  try {
    await installPackage(client, await writePackage(data.path, { id: "bench" }, { "server.cjs": SERVER }));
    const [bare, page] = [await browser.newPage(), await openWindow(browser, vantre.address)];
    await page.getByTestId("side-panel-button-apps").click();
    // Covers the start of the process as well as the page, since setContent waits for the load
    // event, and that waits for the frame.
    const bareOpen = await medianTime(RUNS, async () => {
      const { child, address } = await byHand();
      await bare.setContent(`<iframe src="${address}"></iframe>`);
      child.kill();
    });
    const opens: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      // Switches the app off and on again before the clock starts, so each opening follows a fresh
      // enabling.
      for (const enabled of [false, true]) await client.request("apps:setEnabled", "bench", enabled);
      opens.push(await timeToOpen(page));
      // Skipped after the last opening: longestPause posts its message to the frame that is still
      // on screen.
      if (run < RUNS - 1) await page.getByTestId("app-back").click();
    }
    // The calm stretch comes first, because the loop is set off by a message and would otherwise
    // run into it.
    const [calmPause, loopPause] = [await longestPause(page, false), await longestPause(page, true)];

    // resume throws the data away as it comes, so the time is that of the transfer and not of
    // storing it.
    const download = (address: string) =>
      medianTime(3, async () => finished((await askApp(address, "/large")).resume()));
    const direct = await byHand();
    const directly = await download(direct.address).finally(() => direct.child.kill());
    const memory = () => Number(execFileSync("ps", ["-o", "rss=", "-p", String(vantre.process.pid)])) / 1024;
    // Taken after the direct downloads, and compared before context begins, so the growth spans
    // just the downloads through the gateway. There are three, 300 MB in total.
    const before = memory();
    const passed = await download(await addressOfApp(client, "bench"));
    return [
      {
        what: `from Open to a painted app (by hand: ${bareOpen.toFixed(0)} ms)`,
        value: median(opens),
        limit: bareOpen + 300,
        unit: "ms",
      },
      {
        what: `the window's longest pause while an app loops (else: ${calmPause.toFixed(0)} ms)`,
        value: loopPause,
        limit: 100,
        unit: "ms",
      },
      {
        what: `100 MB through the gateway (directly: ${directly.toFixed(0)} ms)`,
        value: passed,
        limit: 2 * directly,
        unit: "ms",
      },
      { what: "the host's growth by that", value: memory() - before, limit: 30, unit: "MB" },
      await context(client, project.path),
    ];
  } finally {
    client.close();
    await browser.close();
    await vantre.stop();
    await Promise.all([data.remove(), project.remove()]);
  }
}

/**
 * The listener is added in the same task as the click, so the app's message can't arrive before
 * it. Painting alone isn't enough: the loading cover must also be gone.
 */
const timeToOpen = (page: Page): Promise<number> =>
  page.getByTestId("app-open-bench").evaluate(async (button: HTMLElement) => {
    const start = performance.now();
    button.click();
    await new Promise((resolve) =>
      addEventListener("message", ({ data }) => data === "painted" && resolve(0)),
    );
    while (document.querySelector('[data-testid="app-webview-loading"]'))
      await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });

/**
 * Sets one zero timer after another and keeps the longest wait. Whatever holds the window's thread
 * delays the next timer: a task of 80 ms shows up as a gap of at least 80 ms. If the app's loop
 * shared that thread, the gap would be near LOOP_MS.
 */
const longestPause = (page: Page, loops: boolean): Promise<number> =>
  page.evaluate(
    async ({ loops, ms }) => {
      if (loops) document.querySelector("iframe")?.contentWindow?.postMessage("loop", "*");
      let longest = 0;
      for (const end = performance.now() + ms; performance.now() < end; ) {
        const before = performance.now();
        await new Promise((resolve) => setTimeout(resolve));
        longest = Math.max(longest, performance.now() - before);
      }
      return longest;
    },
    { loops, ms: LOOP_MS },
  );

/**
 * Adds four empty files to each of 500 folders, 2,000 in all. The bare time is that of listing
 * each folder and asking for the state of each file, with all folders at once.
 */
async function context(client: SocketClient, project: string): Promise<Figure> {
  const folders = Array.from({ length: 500 }, (_none, chat) =>
    join(project, `.vantre/chats/chat-${chat}/media`),
  );
  for (const folder of folders) {
    await mkdir(folder, { recursive: true });
    await Promise.all([1, 2, 3, 4].map((file) => writeFile(join(folder, `${file}.txt`), "")));
  }
  const look = async (folder: string) =>
    Promise.all((await readdir(folder)).map((name) => stat(join(folder, name))));
  const bare = await timeOf(() => Promise.all(folders.map(look)));
  const value = await medianTime(RUNS, () => client.request("studio:list-context", project));
  return {
    what: `the context of 500 chats with 2,000 files (bare: ${bare.toFixed(0)} ms)`,
    value,
    limit: 100,
    unit: "ms",
  };
}
