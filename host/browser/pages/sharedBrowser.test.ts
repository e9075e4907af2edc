/*
 * Checks, with a mocked Chromium and faked timeouts, that a sign-in query alone starts the browser
 * and also plans its end, although no page ever closes.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { type Chromium, startChromium } from "../../chromium/startChromium";
import { createSharedBrowser } from "./sharedBrowser";

vi.mock("../../chromium/startChromium");

it("ends a browser that was only asked for sign-ins", async () => {
  const profileDir = await mkdtemp(join(tmpdir(), "shared-browser-"));
  const end = vi.fn(async () => {});
  vi.mocked(startChromium).mockResolvedValue({
    // One answer serves every command: startup reads `userAgent`, the sign-in check reads
    // `cookies`.
    send: async () => ({ userAgent: "", cookies: [] }),
    on() {},
    ended: new Promise(() => {}),
    end,
  } as unknown as Chromium);
  // The idle timer is set during `knowsUser`, so the fakes must be in place before that call.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const browser = createSharedBrowser({
      profileDir,
      withoutKeys: String,
      theme: () => "dark",
      onDownload: () => () => {},
    });
    expect(await browser.knowsUser("https://shop.invalid/")).toBe(false);
    expect(end).not.toHaveBeenCalled();
    // Skips the three idle minutes.
    await vi.runAllTimersAsync();
    expect(end).toHaveBeenCalledOnce();
  } finally {
    vi.useRealTimers();
    await rm(profileDir, { recursive: true });
  }
});
