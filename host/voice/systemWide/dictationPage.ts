import { type Chromium, startChromium } from "../../chromium/startChromium";
import { createRestartLimit } from "./restartLimit";

interface PageOptions {
  /**
   * A hidden page of Vantre records what the user dictates. This is the profile folder of the browser that shows it.
   * This browser lets every page record without asking the user, so it must never open a website.
   */
  profileDir: string;
  address(): string;
  /**
   * Resolves when the previous page has ended. The new page waits for this, since two browsers can't use one profile at
   * the same time.
   */
  after: Promise<void>;
  gaveUp(reason: string): void;
}

/**
 * The user can dictate into other programs too, by holding a key. A hidden page of Vantre then records what they say.
 * This starts the page, and starts it again if it ends. Returns a function that ends it for good.
 */
export function keepDictationPage({ profileDir, address, after, gaveUp }: PageOptions): () => Promise<void> {
  let isWanted = true;
  let browser: Chromium | undefined;

  async function runOnce(): Promise<void> {
    browser = await startChromium({ profileDir, flags: ["--auto-accept-camera-and-microphone-capture"] });
    try {
      if (!isWanted) return;
      const page = await browser.openPage({ url: `${address()}?window=dictation&role=dictation` });
      const crashed = new Promise<void>((resolve) => page.on("Inspector.targetCrashed", resolve));
      await page.send("Inspector.enable");
      await Promise.race([page.ended, crashed]);
    } finally {
      await browser.end();
    }
  }

  const running = after.then(async () => {
    const mayRestart = createRestartLimit();
    while (isWanted) {
      const reason = await runOnce().then(
        () => "The page that records it keeps ending.",
        (error: Error) => error.message,
      );
      if (isWanted && !mayRestart()) return gaveUp(reason);
    }
  });

  return async () => {
    isWanted = false;
    await browser?.end();
    await running;
  };
}
