/*
 * Checks in real browser windows that a language picked in one window reaches the other, outlives
 * a kill of the host and is the one painted from the beginning after a restart. The testbed and
 * the browser are opened once and shared through module variables. The test changes the setting,
 * kills and restarts the host, then loads a page that records its markup and scripts from the
 * first moment.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

let testbed: Testbed;
let browser: Browser;
beforeAll(async () => {
  [testbed, browser] = await Promise.all([openTestbed({ opensProject: true }), launchBrowser()]);
  await addPracticeModel(testbed.client);
});
afterAll(async () => {
  await browser.close();
  await testbed.close();
});

const languageOf = (page: Page) => page.locator("html").getAttribute("lang");

test("a chosen language shows in every window, and alone from the first frame of the next start", async () => {
  const first = await openWindow(browser, testbed.vantre.address);
  await first.getByText("Hi, what would you like to work on?").waitFor();
  const second = await openWindow(browser, testbed.vantre.address);
  await second.getByText("Open folder…").waitFor();

  await first.getByTestId("side-panel-button-settings").click();
  await first.getByTestId("settings-tab-general").click();
  await first.getByRole("combobox", { name: "Language" }).selectOption("de");
  await first.getByTestId("settings-tab-general").getByText("Allgemein").waitFor();
  await second.getByText("Ordner öffnen…").waitFor();
  expect([await languageOf(first), await languageOf(second)]).toEqual(["de", "de"]);

  // SIGKILL leaves the host no time to save on exit, so the choice must already be stored by now.
  await testbed.vantre.stop("SIGKILL");
  await second.getByText(/Vantre (antwortet nicht|läuft nicht mehr)/).waitFor();
  await Promise.all([first.close(), second.close()]);
  await testbed.restart();

  // A bare page, because the listener and the observer must be in place before the first
  // navigation.
  const page = await browser.newPage();
  const scripts: Promise<string>[] = [];
  page.on("response", (response) => {
    if (response.url().endsWith(".js")) scripts.push(response.text());
  });
  // Runs ahead of the page's own scripts. The set keeps every markup the observer saw, so a flash
  // of English still counts after it has been replaced.
  await page.addInitScript(() => {
    const shown = new Set<string>();
    Object.assign(window, { shown });
    new MutationObserver(() => shown.add(document.getElementById("root")?.innerHTML ?? "")).observe(
      document,
      {
        childList: true,
        characterData: true,
        subtree: true,
      },
    );
  });
  await page.goto(testbed.vantre.address);
  await page.getByText("Hallo, woran möchtest du arbeiten?").waitFor();
  const shown = await page.evaluate<string>("[...shown].join()");
  expect(shown).toContain("Versionsverwaltung");
  expect(shown.match(/Source Control|Loading|what would you like/)).toBeNull();

  // What loads after the start can't be read any more once the page has closed.
  page.removeAllListeners("response");
  const loaded = (await Promise.all(scripts)).join();
  // The row that every language has, as the bundle writes it.
  const greetings = [...loaded.matchAll(/"greeting":"([^"]+)","shortcuts":/g)].map(([, text]) => text);
  // Exactly two greetings: a bundle that also fetched a third language would add an entry here.
  expect(greetings.toSorted()).toEqual([
    "Hallo, woran möchtest du arbeiten?",
    "Hi, what would you like to work on?",
  ]);
});
