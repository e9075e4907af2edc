/*
 * Drives web pages shown in the app's own tabs, and what the agent may read of them, through a
 * real browser. One browser, one practice site and one chat window serve the whole run: the setup
 * opens the site's form in a tab, and the tests go on with that tab in the order they stand. The
 * second test leaves "Apricot" in a field, which makes the form half-filled for the third and
 * gives the fourth a word to look for. A test that is moved or run alone finds another state.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import { type PracticeSite, startPracticeSite } from "./support/practiceSite";
import { scriptSteps } from "./support/toolSteps";
import { launchBrowser } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let site: PracticeSite;
let page: Page;

beforeAll(async () => {
  [browser, site] = await Promise.all([launchBrowser(), startPracticeSite()]);
  chatWindow = await openChatWindow(browser, { lastChosenPermissionMode: PermissionMode.AskBeforeEdits });
  page = chatWindow.page;
  await page.getByTestId("chat-input").waitFor();
  await page.locator("[data-plus-button=new-chat]").first().click({ button: "right" });
  await page.getByRole("menuitem", { name: "New Browser Tab" }).click();
  await goTo("/form");
  await tab("Form").waitFor();
  // A user clicks on what they see, and a browser ignores clicks on a page that it hasn't drawn yet.
  await vi.waitUntil(showsText);
});
afterAll(async () => {
  // In good order, so that its browser has let go of the data folder.
  await chatWindow?.vantre.stop();
  await chatWindow?.close();
  await browser?.close();
  site?.stop();
});

const tab = (name: string) => page.locator(".chat-header-tab", { hasText: name });
/**
 * Playwright refuses to act on a locator that matches several elements, so this and `picture` keep
 * to what is visible. What it finds belongs to the tab in front.
 */
const address = () => page.getByRole("textbox", { name: "Enter URL or search..." }).filter({ visible: true });
const picture = () => page.getByTestId("web-view").filter({ visible: true });
/**
 * Looks for one dark, opaque pixel. The bytes come in fours, so `at % 4 === 0` picks a red and `at
 * + 3` its alpha. An untouched canvas is 0, 0, 0, 0: its red is dark, but its alpha of 0 rules it
 * out, as a red of 255 rules out white.
 */
const showsText = () =>
  picture().evaluate((canvas: HTMLCanvasElement) => {
    const { width, height } = canvas;
    const copy = new OffscreenCanvas(width, height).getContext("2d");
    copy?.drawImage(canvas, 0, 0);
    const bytes = copy?.getImageData(0, 0, width, height).data ?? new Uint8ClampedArray();
    return bytes.some((red, at) => at % 4 === 0 && red < 128 && bytes[at + 3] === 255);
  });
/**
 * Takes the rows as 40 pixels high and clicks in the middle of one: row 0 at y = 20, row 3 at y =
 * 140.
 */
const clickRow = (row: number, options = {}) =>
  picture().click({ position: { x: 30, y: row * 40 + 20 }, ...options });
const question = (answer: string) => page.getByRole("alertdialog").getByRole("button", { name: answer });

async function goTo(path: string): Promise<void> {
  await address().fill(site.address + path);
  await address().press("Enter");
}

it("opens a link that is put aside in a tab behind, which can be closed", async () => {
  await clickRow(0, { modifiers: ["Control"] });
  await tab("Inner").waitFor();
  expect(await address().inputValue()).toBe(`${site.address}/form`);
  await tab("Inner").locator("[data-tab-actions]").click();
  await tab("Inner").waitFor({ state: "detached" });
});

it("shows what the browser says at a field: what is missing, and what it suggests", async () => {
  await clickRow(3);
  await page.getByRole("alert").getByText("Please fill out this field").waitFor();
  await clickRow(2);
  await page.keyboard.type("ap");
  const options = page.getByRole("listbox").getByRole("option");
  await expect.poll(() => options.allTextContents()).toEqual(["Apple", "Apricot"]);
  await options.getByText("Apricot").click();
  await options.first().waitFor({ state: "detached" });
});

it("asks before a half-filled form goes, with its tab too, and names the page that is shown", async () => {
  await goTo("/inner");
  await question("Cancel").click();
  await expect.poll(() => address().inputValue()).toBe(`${site.address}/form`);
  // With the chat in front, asking to close the form's tab has to bring that tab forward, since
  // the address read after "Cancel" is that of a visible field.
  await tab("Chat").first().click();
  await tab("Form").locator("[data-tab-actions]").click();
  await question("Cancel").click();
  expect(await address().inputValue()).toBe(`${site.address}/form`);
});

it("asks before the agent reads a page that the user has opened for themselves", async () => {
  await tab("Chat").first().click();
  // Turns true when the input of the second step is asked for, after the first was denied. Without
  // that wait, `asked` could still match the first question.
  let isRefused = false;
  const { prompt, end } = scriptSteps(chatWindow.provider, [
    ["BrowserSetViewport", { width: 600, height: 400 }],
    [
      "BrowserSnapshot",
      () => {
        isRefused = true;
        return {};
      },
    ],
    ["BrowserSnapshot"],
  ]);
  await page.getByTestId("chat-input").fill(prompt);
  await page.getByTestId("chat-input").press("Enter");
  const asked = page.getByText(`Read the page that you have opened in a tab of your own (${site.address})`);
  await asked.waitFor();
  await page.getByTestId("permission-deny").click();
  await page.keyboard.press("Enter");
  await expect.poll(() => isRefused).toBe(true);
  await asked.waitFor();
  await page.getByTestId("permission-allow-once").click();
  const { results } = await end;
  expect(results[0]).not.toContain(site.address);
  // One "allow once" has to serve both snapshots, since nobody answers a third question here.
  expect(results.map((result) => result.includes("Apricot"))).toEqual([false, true, true]);
});

it("asks once when the agent looks at such a page in several ways", async () => {
  const { provider } = chatWindow;
  await page.getByLabel("New chat").click();
  // Both calls stand in one reply, and one click answers them. A second question would hold back
  // the closing words until the wait for them runs out.
  provider.nextRound({ call: "BrowserSnapshot", input: {} }, { call: "BrowserConsole", input: {} });
  provider.nextRound("I have seen it.");
  await page.getByTestId("chat-input").fill("Look at my page");
  await page.getByTestId("chat-input").press("Enter");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("I have seen it.").waitFor();
});
