/*
 * Tests the search of the settings: that choosing a result brings its section into view and marks
 * it, and that words in the window's language find the right setting. The first test goes through
 * the app's own list of entries and the ones added here, so a new entry is tested without a change
 * to it. It collects the labels that lead nowhere and compares them at the end. Each test has a
 * browser and a chat window of its own, which are closed when it finishes.
 */
import { expect, it, onTestFinished } from "vitest";
import { SETTINGS_SEARCH_ENTRIES } from "../window/settings/search/searchEntries";
import { openChatWindow } from "./support/chatWindow";
import { skillText, writeFiles } from "./support/skillSources";
import { launchBrowser } from "./support/vantre";

/** These need a service that the host doesn't have, so their sections are left out. */
const NOT_OFFERED = ["setting-beta-updates", "setting-account", "setting-phone-access"];

/** What the search box adds to the fixed entries. */
const ADDED = [
  { id: "setting-helper-model", label: "Helper Model" },
  { id: "setting-subagent-model", label: "Subagent Model" },
  { id: "setting-subagent-max-concurrent", label: "Parallel subagents" },
  { id: "setting-subagent-max-turns", label: "Subagent Tool-Call Limit" },
  { id: "setting-hooks", label: "Hooks" },
  { id: "setting-provider-1", label: "Anthropic" },
];

it("leads from every entry of the search to the beginning of its section", async () => {
  const browser = await launchBrowser();
  onTestFinished(() => browser.close());
  const { page, project, close } = await openChatWindow(browser);
  onTestFinished(close);
  // One skill is readable and one isn't, so that the section for failed skills is there too. The
  // wait for it below shows that the skills have been loaded.
  await writeFiles(project.path, {
    ".vantre/skills/tables/SKILL.md": skillText("tables"),
    ".vantre/skills/broken/SKILL.md": "no head",
  });
  await page.getByTestId("chat-input").waitFor();
  await page.keyboard.press("Control+,");
  await page.locator("#setting-skills-failed").waitFor({ state: "attached" });
  const search = page.getByRole("combobox", { name: "Search settings..." });
  const results = page.locator("#settings-search-listbox");

  await search.fill("push automatically");
  await results.getByRole("option", { name: "Enable Auto-Push" }).waitFor();
  const astray: string[] = [];
  for (const { id, label } of [...SETTINGS_SEARCH_ENTRIES, ...ADDED]) {
    await search.fill(label);
    await results.waitFor();
    const result = results.locator("[role=option] > span > :first-child").getByText(label, { exact: true });
    const isOffered = (await result.count()) > 0;
    // A soft check lets the loop go on, so one run reports every entry that is wrongly offered or
    // left out.
    expect.soft(isOffered, label).toBe(!NOT_OFFERED.includes(id));
    if (!isOffered) continue;
    // The listener is set before the click that starts the animation. It leaves an attribute
    // behind, which can still be found when the animation is over.
    await page.locator(`#${id}`).evaluate((section) => {
      section.addEventListener("animationstart", () => section.setAttribute("data-marked", ""));
    });
    await result.first().dispatchEvent("click");
    // evaluate waits for an element that matches, so the position is measured only after the
    // section has been marked.
    const isShown = await page.locator(`#${id}[data-marked]`).evaluate((section) => {
      const view = section.closest(".settings-scrollable-content")?.getBoundingClientRect();
      const { top, bottom, height } = section.getBoundingClientRect();
      // The mark is taken off again, so another entry with the same section needs a new one.
      section.removeAttribute("data-marked");
      if (!view || height === 0) return false;
      // The section must fit into the view or begin near its top. In a view from 100 to 700, one
      // from 120 to 900 passes and one from 400 to 900 doesn't. The single pixel allows for
      // rounding.
      return top >= view.top - 1 && (bottom <= view.bottom + 1 || top < view.top + 40);
    });
    if (!isShown) astray.push(label);
  }
  expect(astray).toEqual([]);
});

it("finds settings by the words of the window's language, and names them as their pages do", async () => {
  const browser = await launchBrowser();
  onTestFinished(() => browser.close());
  const { page, close } = await openChatWindow(browser, { language: "de" });
  onTestFinished(close);
  await page.getByTestId("chat-input").waitFor();
  await page.keyboard.press("Control+,");
  await page.locator("#setting-shortcuts").waitFor({ state: "attached" });
  const first = page.locator("#settings-search-listbox [role=option]").first();
  // Some of these words aren't part of the label: "hell" has to find "Design", and "Deutsch" has
  // to find "Sprache".
  for (const [query, label] of [
    ["Tabs", "Vertikale Tabs (linkes Seitenpanel)"],
    ["hell", "Design"],
    ["Tageslimit", "Tageslimit im Hintergrund (USD)"],
    ["Deutsch", "Sprache"],
    ["autostart", "Hintergrund & Start"],
  ]) {
    await page.getByRole("combobox", { name: "Einstellungen durchsuchen" }).fill(query);
    // Only the first result counts, and it is polled because the list may still show the previous
    // query's results.
    await expect.poll(() => first.innerText(), { message: query }).toContain(label);
  }
});
