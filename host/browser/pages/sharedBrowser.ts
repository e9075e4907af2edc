import { join } from "node:path";
import { BLANK_PAGE, type Theme } from "../../../contract";
import { endsInTime } from "../../async/endsInTime";
import { findBrowser } from "../../chromium/findBrowser";
import { reachableProfile } from "../../chromium/flags";
import { type Chromium, startChromium } from "../../chromium/startChromium";
import { LoadError } from "../addresses";
import { type Download, saveDownloads } from "./downloads";
import { createHiddenPage } from "./hiddenPage";
import { ignoreFailure } from "./ignoreFailure";
import { loadNothingAhead } from "./loadNothingAhead";
import { createSignIns } from "./signIns";
import { type SharedParts, WebPage } from "./webPage";

const IDLE_MS = 3 * 60_000;
/** How long a new page may take to respond. Some hang from the start. */
const READY_MS = 25_000;

const FLAGS = [
  // A headless browser has no mouse. Without this, styles for hovering would never apply.
  "--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4",
  // When the user goes back, the browser can take the page from this cache. It then doesn't report that the page has
  // loaded.
  "--disable-back-forward-cache",
  // Local servers often have self-signed certificates.
  "--allow-insecure-localhost",
  // A browser without a screen can't show the preview, and printing a PDF would end the page.
  "--disable-print-preview",
];

interface Needs {
  profileDir: string;
  /** removes from a text the secret keys that the addresses of local files contain */
  withoutKeys(text: string): string;
  theme(): Theme;
  /** called when a download begins; returns a function to call at its end */
  onDownload(page?: WebPage): (download: Download) => void;
}

export interface SharedBrowser {
  openPage(): Promise<WebPage>;
  /** whether the user may be signed in at this address */
  knowsUser(url: string): Promise<boolean>;
  followTheme(): void;
  end(): Promise<void>;
}

/**
 * Runs the browser whose pages are shown in the browser tabs of Vantre's windows. All tabs share it. It starts with the
 * first page, and ends some minutes after the last page was closed.
 */
export function createSharedBrowser({ profileDir, withoutKeys, theme, onDownload }: Needs): SharedBrowser {
  const pages = new Map<string, WebPage>();
  let running: Promise<SharedParts> | undefined;
  let lastEnd: Promise<unknown> = Promise.resolve();
  let idle: NodeJS.Timeout | undefined;

  const signIns = createSignIns(async () => {
    const { chromium } = await ensureRunning();
    // The browser ends some minutes after its last page was closed. If it was started only to read the cookies, there
    // is no page, so its end must be planned here.
    endWhenIdle();
    return (await chromium.send("Storage.getCookies")).cookies;
  });

  async function start(): Promise<SharedParts> {
    await lastEnd;
    const profile = reachableProfile(findBrowser() ?? "", profileDir);
    await loadNothingAhead(profile);
    const chromium = await startChromium({ profileDir, flags: FLAGS });
    try {
      const transfers = join(profile, "transfers");
      const [{ userAgent }] = await Promise.all([
        chromium.send("Browser.getVersion"),
        saveDownloads(chromium, transfers, maySave, (frameId) => onDownload(pages.get(frameId))),
      ]);
      const shared: SharedParts = {
        chromium,
        transfers,
        withoutKeys,
        theme,
        signIns,
        userAgent: userAgent.replace("HeadlessChrome", "Chrome"),
        hiddenPage: createHiddenPage(chromium),
      };
      await followPopups(chromium, shared);
      return shared;
    } catch (error) {
      await chromium.end();
      throw error;
    }
  }

  /** Whether a frame's download may be saved. If the frame's page is unknown, all pages must allow it. */
  function maySave(frameId: string): boolean {
    const all = [...pages.values()];
    const page = pages.get(frameId) ?? all.find(({ frameIds }) => frameIds.has(frameId));
    return (page ? [page] : all).every(({ actsFreely }) => actsFreely);
  }

  /**
   * A page can open other pages, such as a pop-up window. This adds them to `pages`. Each new page is paused until
   * then, so that none of its events is missed.
   */
  function followPopups(chromium: Chromium, shared: SharedParts): Promise<void> {
    chromium.on("Target.attachedToTarget", async ({ sessionId, targetInfo, waitingForDebugger }) => {
      const session = chromium.session(sessionId);
      const { targetId, openerId } = targetInfo;
      const opener = pages.get(openerId ?? "");
      const link = openerId ? undefined : shared.linkOpener;
      if (opener) opener.addPopup(keep(new WebPage(session, targetId, shared)));
      else if (!(await chromium.isOurs(targetId))) {
        if (link && pages.has(link.page.targetId))
          link.page.addPopup(keep(new WebPage(session, targetId, shared)), link.isBehind);
        // No tab will show this page, so nobody could see or close it.
        else ignoreFailure(chromium.send("Target.closeTarget", { targetId }));
      }
      if (waitingForDebugger) ignoreFailure(session.send("Runtime.runIfWaitingForDebugger"));
    });
    return chromium.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    });
  }

  function keep(page: WebPage): WebPage {
    clearTimeout(idle);
    pages.set(page.targetId, page);
    void page.session.ended.then(() => {
      pages.delete(page.targetId);
      endWhenIdle();
    });
    return page;
  }

  function endWhenIdle(): void {
    clearTimeout(idle);
    if (pages.size === 0) idle = setTimeout(end, IDLE_MS).unref();
  }

  async function end(): Promise<void> {
    const ending = running;
    running = undefined;
    if (ending) lastEnd = ending.then(({ chromium }) => chromium.end()).catch(() => {});
    await lastEnd;
  }

  function ensureRunning(): Promise<SharedParts> {
    if (running) return running;
    const started = start();
    const forget = () => void (running === started && end());
    started.then(({ chromium }) => chromium.ended).then(forget, forget);
    running = started;
    return started;
  }

  return {
    async openPage() {
      clearTimeout(idle);
      const shared = await ensureRunning();
      const session = await shared.chromium.openPage({ url: BLANK_PAGE });
      const page = keep(new WebPage(session, session.targetId, shared));
      if (await endsInTime(page.ready, READY_MS)) return page;
      void page.close();
      throw new LoadError("ERR_TIMED_OUT");
    },
    knowsUser: signIns.knowUser,
    followTheme() {
      for (const page of pages.values()) page.followTheme();
    },
    end() {
      // Pages that end with the program haven't crashed.
      for (const page of pages.values()) page.isGone = true;
      return end();
    },
  };
}
