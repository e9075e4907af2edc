import { findBrowser } from "../../chromium/findBrowser";
import type { Chromium } from "../../chromium/startChromium";

const IDLE_MS = 60_000;

interface BrowserPage {
  /** settles when the page has crashed or is closed */
  gone: Promise<void>;
  close(): Promise<void>;
}

export interface ExecutorBrowser {
  isInstalled(): boolean;
  /** opens a page that shares nothing with the others, so that a crash ends only that page */
  open(address: string): Promise<BrowserPage>;
  end(): Promise<void>;
}

/**
 * Routines are tasks that an agent does at set times. They run in pages without a visible window, and this is the
 * browser for these pages. The pages can use the user's API keys. So agents visit websites in another browser.
 */
export function createExecutorBrowser(profileDir: string): ExecutorBrowser {
  let running: Promise<Chromium> | undefined;
  /** settles when the previous browser has ended, so that the next one can use the profile */
  let ended: Promise<unknown> = Promise.resolve();
  let pages = 0;
  let idleTimer: NodeJS.Timeout | undefined;

  function start(): Promise<Chromium> {
    const started = ended
      .then(() => import("../../chromium/startChromium"))
      .then(({ startChromium }) => startChromium({ profileDir, flags: ["--mute-audio"] }));
    const endOwn = () => (running === started ? end() : undefined);
    void started.then((browser) => browser.ended).then(endOwn, endOwn);
    return started;
  }

  async function end(): Promise<void> {
    clearTimeout(idleTimer);
    if (running) ended = running.then((browser) => browser.end()).catch(() => {});
    running = undefined;
    await ended;
  }

  function release(): void {
    if (--pages === 0) idleTimer = setTimeout(end, IDLE_MS).unref();
  }

  async function openIn(browser: Chromium, url: string): Promise<BrowserPage> {
    const { browserContextId } = await browser.send("Target.createBrowserContext", {});
    const page = await browser.openPage({ url, browserContextId });
    const crashed = new Promise<void>((resolve) => page.on("Inspector.targetCrashed", () => resolve()));
    page.send("Inspector.enable").catch(() => {});
    return {
      gone: Promise.race([crashed, page.ended]),
      close: async () => {
        // This fails only if the browser has ended.
        await browser.send("Target.disposeBrowserContext", { browserContextId }).catch(() => {});
        release();
      },
    };
  }

  return {
    isInstalled: () => findBrowser() !== null,
    open: async (address) => {
      clearTimeout(idleTimer);
      pages++;
      running ??= start();
      try {
        return await openIn(await running, address);
      } catch (error) {
        release();
        throw error;
      }
    },
    end,
  };
}
