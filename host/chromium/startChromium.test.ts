/*
 * Runs real browsers through startChromium and checks that answers and events stay with their
 * page, and that pending commands fail once a page or browser is gone. The first two tests share
 * one profile folder, which works because each ends its browser before the next one starts. The
 * last test covers three executables that can't serve as a browser.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { findBrowser } from "./findBrowser";
import { startChromium } from "./startChromium";

const profileDir = mkdtempSync(join(tmpdir(), "vantre-chromium-"));
afterAll(() => rmSync(profileDir, { recursive: true, force: true, maxRetries: 5 }));

/**
 * On CI a missing browser fails these tests instead of skipping them.
 */
const withBrowser = it.skipIf(!findBrowser() && !process.env.CI);
const never = { expression: "new Promise(() => {})", awaitPromise: true };

withBrowser("keeps the answers and events of pages apart, and leaves nobody waiting (chromium)", async () => {
  const browser = await startChromium({ profileDir });
  try {
    // Fails if the browser is in the host's process group, which gets each Ctrl+C of the terminal.
    if (process.platform !== "win32") process.kill(-Number(browser.pid), 0);
    const one = await browser.openPage({ url: "about:blank" });
    const other = await browser.openPage({ url: "about:blank" });
    const heard: unknown[] = [];
    one.on("Runtime.consoleAPICalled", ({ args }) => heard.push(args[0]?.value));
    await Promise.all([one.send("Runtime.enable"), other.send("Runtime.enable")]);
    // The other page logs first, so an event sent to the wrong session would already be in `heard`
    // before "one".
    await other.send("Runtime.evaluate", { expression: "console.log('other')" });
    // These 400,000 characters outside ASCII don't fit into one chunk of the pipe, so the reader
    // must join the bytes before decoding them.
    const long = await one.send("Runtime.evaluate", { expression: "console.log('one'); 'é€'.repeat(2e5)" });
    expect(heard).toEqual(["one"]);
    expect(long.result.value === "é€".repeat(2e5)).toBe(true);
    await expect(one.send("DOM.focus", { nodeId: 99 })).rejects.toThrow("DOM.focus");

    // The expectation is attached before the page closes, so that the rejection is never
    // unhandled.
    const unanswered = expect(one.send("Runtime.evaluate", never)).rejects.toThrow();
    await one.close();
    await unanswered;
    await expect(one.send("Runtime.enable")).rejects.toThrow("gone");
    await other.send("Runtime.disable");
  } finally {
    await browser.end();
  }
  // Signal 0 only asks whether the process exists, and throws if it doesn't.
  expect(() => process.kill(browser.pid as number, 0)).toThrow();
});

withBrowser("tells everybody when the browser dies (chromium)", async () => {
  const browser = await startChromium({ profileDir });
  const page = await browser.openPage({ url: "about:blank" });
  const unanswered = expect(page.send("Runtime.evaluate", never)).rejects.toThrow("gone");
  process.kill(browser.pid as number, "SIGKILL");
  await Promise.all([unanswered, page.ended, browser.ended, browser.end()]);
});

// Null isn't replaced by the default of `executable`, so it reaches the check for a missing
// browser. Node starts, but exits without answering.
it.each([
  [null, "is installed"],
  [join(profileDir, "missing"), "ENOENT"],
  [process.execPath, "didn't start"],
])("says why %s can't be started", async (executable, reason) => {
  await expect(startChromium({ profileDir, executable })).rejects.toThrow(reason);
});
