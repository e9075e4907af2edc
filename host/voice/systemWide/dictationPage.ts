import { type Chromium, startChromium } from "../../chromium/startChromium";
import { createRestartLimit } from "./restartLimit";

interface PageOptions {
  /** The browser's profile folder. This browser lets every page record without asking, so it never opens websites. */
  profileDir: string;
  address(): string;
  /** resolves when the previous page has ended; two browsers can't use the profile at once */
  after: Promise<void>;
  gaveUp(reason: string): void;
}

/** Keeps a hidden page running that records dictations into other programs. Returns a function that ends it. */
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
