/*
 * Checks where typed letters land after a click on something beside the chat input, an open file
 * or the terminal. The tests share one window and run in order, so what one of them leaves in a
 * field, an editor or a panel is what the next one finds. Each clicks away from a text, types
 * without clicking back and reads the text from the page.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

// Whatever was clicked beside a text, what is typed next stands in it.

let browser: Browser;
let testbed: Testbed;
let page: Page;
/**
 * A function, because `page` is only set in `beforeAll`; for the same reason the entries of
 * `CLICKS` touch it only when they run.
 */
const field = () => page.getByTestId("chat-input");

beforeAll(async () => {
  browser = await launchBrowser();
  testbed = await openTestbed({ opensProject: true });
  await addPracticeModel(testbed.client);
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
  await field().click();
  // Each part becomes a round of its own. The first answers "Begin"; the silent one is left for
  // "Go on", so that Stop has a running turn to end. `as const` keeps the type at `true` where it
  // would widen to `boolean`.
  for (const part of ["A long answer.", { silence: true as const }]) testbed.provider.nextRound(part);
  await page.keyboard.type("Begin");
  await page.keyboard.press("Enter");
  await page.getByText("A long answer.").waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
});
afterAll(async () => {
  await page?.close();
  await browser?.close();
  await testbed?.close();
});

/**
 * `first()` is needed because Playwright refuses to click a locator that matches several elements.
 */
const button = (name: RegExp) => page.getByRole("button", { name }).first();
/**
 * Pairs of a name for the test's title and the clicks to try. Order counts: Stop uses up the
 * silent round, and the second click on the workflow mode goes to Manual after the first chose
 * Agentic.
 */
const CLICKS: [string, () => Promise<void>][] = [
  [
    "Stop",
    async () => {
      await field().click();
      await page.keyboard.type("Go on");
      await page.keyboard.press("Enter");
      await page.getByTestId("stop-button").click();
      await page.getByText(/STOPPED/i).waitFor();
    },
  ],
  [
    "a permission mode",
    async () => {
      await button(/^Permission mode/i).click();
      await page.getByRole("menuitemradio").first().click();
    },
  ],
  [
    "a model",
    async () => {
      await button(/practice-large/).click();
      await page.getByRole("option").first().click();
    },
  ],
  ["the workflow mode", () => page.getByText("Agentic", { exact: true }).click()],
  ["the workflow mode again", () => page.getByText("Manual", { exact: true }).click()],
  [
    "a copied reply",
    async () => {
      await page.getByText("A long answer.").hover();
      await button(/Copy response/i).click();
    },
  ],
  ["a reply's text", () => page.getByText("A long answer.").click()],
  [
    "the place beside the messages",
    () => page.locator('[data-component="ChatMessages"]').click({ position: { x: 5, y: 5 } }),
  ],
];

it.each(CLICKS)("after a click on %s", async (_what, click) => {
  await click();
  await page.keyboard.type(" so be it");
  // Trimming drops the leading blank, so this can't tell whether the blank arrived; the test with
  // "So" below does that.
  await expect.poll(async () => (await field().innerText()).trim()).toBe("so be it");
  // Empties the field for the next entry, which expects nothing but its own words there.
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.press("Delete");
});

it("goes on in the middle of a sentence with its blank", async () => {
  await field().click();
  await page.keyboard.type("So");
  await page.getByText("A long answer.").click();
  // The very first key is the blank, which a page may take for scrolling or for pressing a button.
  // Were it lost, the field would read "Sobe it".
  await page.keyboard.type(" be it");
  await expect.poll(async () => (await field().innerText()).trim()).toBe("So be it");
});

describe("in an open file", () => {
  const tab = () => page.locator(".chat-header-tab", { hasText: "notes.txt" });
  // Monaco draws blanks as no-break spaces, so they are turned back before comparing. Only the
  // first visible line is read.
  const text = async () =>
    (await page.locator(".monaco-editor .view-line").first().innerText()).replaceAll("\u00a0", " ");

  beforeAll(async () => {
    await writeFile(join(testbed.project.path, "notes.txt"), "So\n");
    await page.getByTestId("side-panel-button-folder").click();
    await page.getByRole("treeitem", { name: "notes.txt" }).dblclick();
  });
  // Replaces whatever the last test left in the shared editor, so each begins with "So" and the
  // cursor behind it.
  beforeEach(async () => {
    await page.locator(".monaco-editor .view-line").first().click();
    await page.keyboard.press("ControlOrMeta+A");
    await page.keyboard.type("So");
  });

  it.each<[string, () => Promise<void>]>([
    [
      "the empty end of the tabs",
      async () => {
        // `boundingBox` gives null for an element that isn't visible; `expect.fail` throws then,
        // which also rids the type of null. The point is 3 pixels inside the right edge: with x
        // 200 and width 600 it is 797.
        const { x, y, width } = (await page.locator(".chat-header-tabs").boundingBox()) ?? expect.fail();
        await page.mouse.click(x + width - 3, y + 5);
      },
    ],
    ["the button of a side panel", () => page.getByTestId("side-panel-button-folder").click()],
    [
      "a menu, closed with Escape",
      async () => {
        await tab().click({ button: "right" });
        // Escape pressed before the menu is open would close nothing, and the letters must not be
        // typed until it is gone.
        await page.getByRole("menu").waitFor();
        await page.keyboard.press("Escape");
        await page.getByRole("menu").waitFor({ state: "detached" });
      },
    ],
  ])("after a click on %s", async (_what, click) => {
    await click();
    await page.keyboard.type(" be it");
    await expect.poll(text).toBe("So be it");
  });

  it("every key goes there after a click on its tab, also if that is in front", async () => {
    // The cursor stands behind "So", so the first Backspace leaves "S" and the second an empty
    // line. The file is already in front at both clicks, which is the case where no change of tab
    // brings the focus along.
    for (const key of ["o", "S"]) {
      await tab().click();
      await page.keyboard.press("Backspace");
      await expect.poll(text).toBe(key === "o" ? "S" : "");
    }
  });

  it("but no letter that follows a key elsewhere, which may be meant for a view", async () => {
    await page.getByTestId("side-panel-button-folder").click();
    await page.keyboard.press("Tab");
    await page.keyboard.type("d");
    // That a letter stays away can't be polled for: the text is "So" from the start and would pass
    // before a late letter came.
    await page.waitForTimeout(300);
    expect(await text()).toBe("So");
  });
});

it("in the terminal after copying its latest command", async () => {
  await page.getByTestId("side-panel-button-terminal").click();
  await page.locator(".xterm-screen").click();
  await page.getByRole("button", { name: "Copy the selection or the latest command" }).click();
  // No Enter follows, so the words stay on the prompt and nothing is run. Other text may stand in
  // the rows too, hence `toContain`.
  await page.keyboard.type("so be it");
  await expect.poll(() => page.locator(".xterm-rows").innerText()).toContain("so be it");
});
