import { execFileSync } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { characterKey, pressKey } from "../host/browser/pages/keys";
import { startChromium } from "../host/chromium/startChromium";
import { type ChatWindow, openChatWindow } from "../tests/support/chatWindow";
import { startPracticeSite } from "../tests/support/practiceSite";
import { launchUsersBrowser, makeFolder } from "../tests/support/vantre";
import { type Figure, median, medianTime, timeOf } from "./figure";

const KEYS = 30;
const KEY_PAUSE_MS = 100;
const TABS = 20;
const REPLIES = 5;
/** By then the host's idle threads have ended, and its garbage is collected. */
const SETTLE_MS = 40_000;
/** A picture of a blank page is far smaller. */
const FULL_PICTURE = 50_000;
/**
 * What a page may take beside the least that any window takes for it: the browser draws and sends the picture, which
 * depends on the machine more than on us, and the window decodes it. The rest is the way through the host.
 */
const MOST_TIMES_LEAST = 1.2;

/** What the window notes for this benchmark. */
interface Drawn {
  pictures: number;
  /** how long each page with text on it took to decode */
  decoding: number[];
  /** the time from the last key to the next picture of a page with text on it */
  next(): Promise<number>;
}
declare const drawn: Drawn;

/** A page in a tab, beside a bare relay of the same browser's pictures. */
export async function browserTabs(): Promise<Figure[]> {
  const [site, browser] = await Promise.all([startPracticeSite(), launchUsersBrowser()]);
  const bare = await bareRelay(`${site.address}/text`);
  const chat = await openChatWindow(browser);
  const { page, vantre } = chat;
  const host = vantre.process.pid ?? 0;
  try {
    await page.getByTestId("chat-input").waitFor();
    // With the rail, the tabs and the toolbar, the page has 1280 by 800.
    await page.setViewportSize({ width: 1336, height: 872 });
    await page.evaluate(notePictures, FULL_PICTURE);
    await sleep(SETTLE_MS);
    const browsersBefore = processesOf(host).filter(isBrowser).length;

    const cold = await openTab(page, `${site.address}/text`);
    const keys: number[] = [];
    await page.getByTestId("web-view").click({ position: { x: 20, y: 8 } });
    for (let key = 0; key < KEYS; key++) {
      await sleep(KEY_PAUSE_MS);
      keys.push(await untilDrawn(page, "x"));
    }
    await closeTab(page);
    await sleep(SETTLE_MS);
    // The first tab loads code that stays; what each further one adds would be a leak.
    const settled = memoryOf(host);
    const warm: number[] = [];
    for (let tab = 1; tab < TABS; tab++) {
      warm.push(await openTab(page, `${site.address}/text`));
      await closeTab(page);
    }
    await sleep(SETTLE_MS);
    const grown = memoryOf(host) - settled;
    const browsers = processesOf(host).filter(isBrowser).length;

    const alone = await streamReplies(chat);
    await page.evaluate(
      (url) => dispatchEvent(new CustomEvent("vantre-open-browser-tab", { detail: { url } })),
      `${site.address}/moving`,
    );
    await page.getByText("Moving", { exact: true }).waitFor();
    const beside = await streamReplies(chat);
    await page.locator('[data-plus-button="new-chat"]').click();
    await sleep(500);
    const before = await page.evaluate(() => drawn.pictures);
    await sleep(2000);
    const hidden = (await page.evaluate(() => drawn.pictures)) - before;

    const decoding = median(await page.evaluate(() => drawn.decoding));
    const most = (bare: number) => MOST_TIMES_LEAST * (bare + decoding);
    const ms = (what: string, value: number, limit: number): Figure => ({ what, value, limit, unit: "ms" });
    return [
      ms(
        `from a key to its drawn picture (bare relay: ${bare.key.toFixed(0)} ms; decoding: ${decoding.toFixed(0)} ms)`,
        median(keys),
        most(bare.key),
      ),
      ms(`from Enter to a page's first picture, cold (bare: ${bare.cold.toFixed(0)} ms)`, cold, 1200),
      ms(`the same, warm (bare: ${bare.warm.toFixed(0)} ms)`, median(warm), most(bare.warm)),
      ms(`a streaming reply beside a moving page (alone: ${alone.toFixed(0)} ms)`, beside, alone * 1.1),
      { what: "pictures of a hidden, moving page in 2 s", value: hidden, limit: 0, unit: "" },
      { what: "browsers before the first tab", value: browsersBefore, limit: 0, unit: "" },
      { what: `browsers after ${TABS} tabs`, value: browsers, limit: 1, unit: "" },
      {
        what: `more memory in the host after ${TABS} closed tabs than after one (${settled.toFixed(0)} MB)`,
        value: grown,
        limit: 20,
        unit: "MB",
      },
    ];
  } finally {
    await vantre.stop();
    await chat.close();
    await browser.close();
    site.stop();
  }
}

function notePictures(fullSize: number): void {
  let pressedAt = 0;
  let tell = (_ms: number) => {};
  const noted: Drawn = {
    pictures: 0,
    decoding: [],
    next: () =>
      new Promise((resolve) => {
        tell = resolve;
      }),
  };
  addEventListener(
    "keydown",
    () => {
      pressedAt = performance.now();
    },
    true,
  );
  const decode = createImageBitmap.bind(window);
  const createImageBitmapNoted = async (jpeg: Blob) => {
    const begin = performance.now();
    const picture = await decode(jpeg);
    noted.pictures++;
    if (jpeg.size > fullSize) {
      noted.decoding.push(performance.now() - begin);
      setTimeout(() => tell(performance.now() - pressedAt));
    }
    return picture;
  };
  Object.assign(window, { drawn: noted, createImageBitmap: createImageBitmapNoted });
}

async function untilDrawn(page: Page, key: string): Promise<number> {
  const next = await page.evaluateHandle(() => ({ time: drawn.next() }));
  await page.keyboard.press(key);
  return next.evaluate(({ time }) => time);
}

/** The tab is asked for on Enter, as a link in a chat would, so that the time holds the view's and the page's start. */
async function openTab(page: Page, url: string): Promise<number> {
  await page.locator('[data-plus-button="new-chat"]').focus();
  await page.evaluate((url) => {
    const open = (event: Event) => {
      event.preventDefault();
      dispatchEvent(new CustomEvent("browser:open-internal-tab", { detail: { url, sourceChatId: "" } }));
    };
    addEventListener("keydown", open, { once: true, capture: true });
  }, url);
  return untilDrawn(page, "Enter");
}

async function closeTab(page: Page): Promise<void> {
  await page.keyboard.press("ControlOrMeta+w");
  await page.getByTestId("web-view").waitFor({ state: "detached" });
}

let replies = 0;

function streamReplies({ page, provider }: ChatWindow): Promise<number> {
  return medianTime(REPLIES, async () => {
    const end = `End of reply ${++replies}.`;
    provider.nextRound(
      ...Array.from({ length: 100 }, () => ["Some more words of a reply. ", { pause: 10 }]).flat(),
      end,
    );
    await page.getByTestId("chat-input").fill("Go on");
    await page.getByTestId("chat-input").press("Enter");
    await page.getByText(end).waitFor();
    await page.getByTestId("stop-button").waitFor({ state: "detached" });
  });
}

async function bareRelay(url: string): Promise<{ cold: number; warm: number; key: number }> {
  const profile = await makeFolder();
  const start = performance.now();
  const chromium = await startChromium({ profileDir: profile.path });
  let tell = () => {};
  const nextPicture = () =>
    new Promise<void>((resolve) => {
      tell = resolve;
    });
  async function open() {
    const page = await chromium.openPage({ url: "about:blank" });
    page.on("Page.screencastFrame", ({ data, sessionId }) => {
      page.send("Page.screencastFrameAck", { sessionId }).catch(() => {});
      if (data.length > FULL_PICTURE) tell();
    });
    await Promise.all([
      page.send("Emulation.setDeviceMetricsOverride", {
        width: 1280,
        height: 800,
        deviceScaleFactor: 1,
        mobile: false,
      }),
      page.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
      page.send("Page.startScreencast", { format: "jpeg", quality: 80 }),
    ]);
    // A size that is set while the page changes its process may never be confirmed.
    await Promise.all([nextPicture(), page.send("Page.navigate", { url })]);
    return page;
  }
  const page = await open();
  const cold = performance.now() - start;
  const keys: number[] = [];
  for (let key = 0; key < KEYS; key++) {
    await sleep(KEY_PAUSE_MS);
    keys.push(await timeOf(() => Promise.all([nextPicture(), pressKey(page, characterKey("x"))])));
  }
  await page.close();
  const warm: number[] = [];
  for (let tab = 0; tab < 7; tab++) {
    const begin = performance.now();
    const other = await open();
    warm.push(performance.now() - begin);
    await other.close();
  }
  await chromium.end();
  await profile.remove();
  return { cold, warm: median(warm), key: median(keys) };
}

const isBrowser = (command: string) => command.includes("--remote-debugging-pipe");

const processesOf = (parent: number): string[] =>
  execFileSync("ps", ["-eo", "ppid=,args="], { encoding: "utf8" })
    .split("\n")
    .filter((line) => Number.parseInt(line, 10) === parent);

const memoryOf = (pid: number): number =>
  Number(execFileSync("ps", ["-o", "rss=", "-p", String(pid)], { encoding: "utf8" })) / 1024;
