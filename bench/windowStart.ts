import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { addPracticeModel } from "../tests/support/practiceModel";
import { openTestbed } from "../tests/support/testbed";
import { launchBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median } from "./figure";

const STARTS = 7;
/** What a start took, in blank windows, when the program had only its chat and editor. */
const BLANK_WINDOWS = 2.4;
/** Whatever a window fetches within this time counts as fetched for its start. */
const SETTLE_MS = 5000;

interface Start {
  dataDir: string;
  project?: string;
  env?: Record<string, string>;
}

/** How soon a window is there, beside a browser that shows nothing, and how much script it loads for that. */
export async function windowStart(): Promise<Figure[]> {
  const [emptyData, bed] = await Promise.all([makeFolder(), openTestbed()]);
  try {
    await addPracticeModel(bed.client);
    bed.provider.whenever(() => true, ["A reply."]);
    await bed.vantre.stop();
    const empty: Start = { dataDir: emptyData.path };
    const atWork: Start = { dataDir: bed.dataDir, project: bed.project.path, env: bed.provider.env };
    const times = { blank: [] as number[], empty: [] as number[], withProject: [] as number[] };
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
        limit: BLANK_WINDOWS * blank,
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
    await Promise.all([emptyData.remove(), bed.close()]);
  }
}

async function timeOfBlankWindow(): Promise<number> {
  const server = createServer((_request, response) => response.end("<!doctype html><p>Blank</p>"));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const begin = performance.now();
  const browser = await launchBrowser();
  try {
    const page = await openWindow(browser, `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    await shown(page, "p");
    return performance.now() - begin;
  } finally {
    await browser.close();
    server.close();
  }
}

/** Starts host and browser, and hands over the window once it answers. */
async function withWindow(
  { dataDir, project, env }: Start,
  measure: (page: Page, took: number) => number | Promise<number>,
): Promise<number> {
  const begin = performance.now();
  const vantre = await startVantre(dataDir, project ? [project] : [], env);
  const browser = await launchBrowser();
  try {
    const page = await openWindow(browser, vantre.address);
    await shown(page, project ? "[data-testid='chat-input']" : "#root > *");
    await page.evaluate(() => window.hostAPI.isFirstWindow());
    return await measure(page, performance.now() - begin);
  } finally {
    await browser.close();
    await vantre.stop();
  }
}

/** Looks at every frame: a locator looks ever more seldom, which would round the time up by as much as 500 ms. */
const shown = (page: Page, selector: string) =>
  page.evaluate(async (wanted) => {
    while (!document.querySelector(wanted)) await new Promise(requestAnimationFrame);
  }, selector);

async function sendMessage(page: Page): Promise<void> {
  await page.getByTestId("chat-input").fill("A question");
  await page.getByTestId("chat-input").press("Enter");
  await page.locator("[data-component='ChatMessages']").getByText("A reply.").waitFor();
}

async function scriptBytes(page: Page): Promise<number> {
  await page.waitForTimeout(SETTLE_MS);
  return page.evaluate(() =>
    (performance.getEntriesByType("resource") as PerformanceResourceTiming[])
      .filter(({ name }) => name.endsWith(".js"))
      .reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0),
  );
}
