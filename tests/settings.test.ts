/*
 * Tests that settings written in a page reach other windows, outlive restarts and kills, and that
 * damaged files are reported and not lost silently. Each test gets a new folder with a host on it,
 * and most of them start a second host on the same folder to see what was really stored. Pages
 * write and read through window.storeAPI inside evaluate. A test that restarts must put the new
 * host into vantre, since afterEach stops the one it finds there.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import {
  closePages,
  launchBrowser,
  makeFolder,
  openWindow,
  type RunningVantre,
  startVantre,
} from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let vantre: RunningVantre;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  folder = await makeFolder();
  vantre = await startVantre(folder.path);
});
afterEach(async () => {
  await closePages(browser);
  // The host goes before its folder, so that nothing is still writing there while the folder is
  // removed.
  await vantre.stop("SIGKILL");
  await folder.remove();
});

it("shows a change in every window at once and keeps it over a restart", async () => {
  const [one, two] = [await openWindow(browser, vantre.address), await openWindow(browser, vantre.address)];
  // The second window must be listening before the first one writes.
  const watch = await two.evaluateHandle(async () => {
    // What changes before a window has its connection isn't told to it.
    await window.hostAPI.isFirstWindow();
    // The promise is wrapped in an object because evaluateHandle awaits a promise that is returned
    // bare. It would then wait for a change that is only made further down.
    return { change: new Promise((resolve) => window.storeAPI.onStoreChange((change) => resolve(change))) };
  });
  const seen = watch.evaluate(({ change }) => change);
  await one.evaluate(async () => {
    await window.storeAPI.set("preferences", { theme: "light" });
    await window.storeAPI.setApiKey("1", "secret-key");
  });
  // The promise keeps the first change it hears of, so the preferences must be written before the
  // key.
  expect(await seen).toEqual({ key: "preferences", value: { theme: "light" } });

  expect(await vantre.stop()).toBe(0);
  vantre = await startVantre(folder.path);
  const later = await openWindow(browser, vantre.address);
  // Browser storage belongs to an origin, port included, so a restart on the same folder has to
  // come back at the same address.
  expect(new URL(later.url()).origin).toBe(new URL(one.url()).origin);
  expect(await later.evaluate(() => window.hostAPI.initialStoreState)).toMatchObject({
    preferences: { theme: "light" },
    providerApiKeys: { "1": "secret-key" },
  });
});

it("loses nothing that was acknowledged, whenever it is killed", async () => {
  for (let round = 0; round < 3; round++) {
    const page = await openWindow(browser, vantre.address);
    let acknowledged = 0;
    await page.exposeFunction("acknowledge", (count: number) => {
      acknowledged = count;
    });
    // The loop has no end of its own; it stops when a write fails. Each count is acknowledged only
    // after its set has resolved.
    const writing = page.evaluate(async () => {
      const { acknowledge } = window as unknown as { acknowledge(count: number): void };
      for (let count = 1; ; count++) {
        await window.storeAPI.set("uiState", { count, padding: "x".repeat(50_000) });
        acknowledge(count);
      }
    });
    // The kill waits for more than 3, 10 and 17 acknowledged writes in the three rounds, so it
    // comes at different points.
    await expect.poll(() => acknowledged).toBeGreaterThan(3 + round * 7);
    // The rejection is awaited together with the kill, so it already has a handler when the
    // connection breaks.
    await Promise.all([expect(writing).rejects.toThrow("connection"), vantre.stop("SIGKILL")]);
    await page.close();

    vantre = await startVantre(folder.path);
    const after = await openWindow(browser, vantre.address);
    const stored = (await after.evaluate(() => window.storeAPI.get("uiState"))) as { count: number };
    // The stored count may be ahead: if 12 was acknowledged and 13 was stored just before the
    // kill, 13 is right and 11 would be a loss.
    expect(stored.count).toBeGreaterThanOrEqual(acknowledged);
    await after.close();
  }
});

it("starts with damaged files, says so, and keeps what can't be read", async () => {
  // The host is stopped first, so that it can't write over the files that are damaged next.
  await vantre.stop();
  await writeFile(join(folder.path, "settings.json"), "{");
  await writeFile(join(folder.path, "keys"), "damaged");
  vantre = await startVantre(folder.path);
  const page = await openWindow(browser, vantre.address);
  await page.getByText("settings.json couldn't be read").waitFor();
  await page.getByText("The stored API keys can't be read").waitFor();
  // Asking for the keys fails instead of giving an empty result, so damage can't be taken for
  // having no keys.
  await expect(page.evaluate(() => window.storeAPI.getAllApiKeys())).rejects.toThrow("can't be read");
});

it("says that a key can't be kept beside a damaged file, and keeps it once that is set aside", async () => {
  await vantre.stop();
  await writeFile(join(folder.path, "keys"), "damaged");
  vantre = await startVantre(folder.path);
  const page = await openWindow(browser, vantre.address);
  await page.getByText("The stored API keys can't be read").waitFor();
  await page.getByRole("button", { name: "Connect your AI model(s)" }).click();
  await page.getByLabel("Anthropic API Key").fill("new-key");
  await page.getByRole("alert").filter({ hasText: "it isn't stored" }).waitFor();
  await page.getByRole("button", { name: "Set the damaged file aside" }).click();
  // The key isn't typed again. Once the damaged file is out of the way, the one already entered
  // has to be stored, and the alert goes.
  await page.getByRole("alert").filter({ hasText: "it isn't stored" }).waitFor({ state: "detached" });
  expect(await vantre.stop()).toBe(0);
  vantre = await startVantre(folder.path);
  const next = await openWindow(browser, vantre.address);
  expect(await next.evaluate(() => window.storeAPI.getAllApiKeys())).toEqual({ "1": "new-key" });
});

it("takes the last write of a page that goes", async () => {
  const tabs = await browser.newContext();
  // A context that loses its only page is thrown away before the page can say anything.
  await tabs.newPage();
  const page = await tabs.newPage();
  await page.goto(vantre.address);
  // What a page writes before it has its connection goes with it.
  await page.evaluate(() => window.hostAPI.isFirstWindow());
  await page.evaluate(() => {
    const providers = [{ id: "a", name: "x".repeat(1_000_000), models: [] }];
    window.addEventListener("beforeunload", () => void window.storeAPI.set("customProviders", providers));
  });
  // Without this option Playwright closes the page and skips beforeunload. With it, close()
  // doesn't wait until the page is gone, so the result is polled for below.
  await page.close({ runBeforeUnload: true });
  const next = await openWindow(browser, vantre.address);
  await expect
    .poll(
      async () => JSON.stringify(await next.evaluate(() => window.storeAPI.get("customProviders")))?.length,
    )
    .toBeGreaterThan(1_000_000);
});
