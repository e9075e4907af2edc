import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { closePages, launchBrowser, openWindow } from "./support/vantre";

let browser: Browser;
let testbed: Testbed;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  testbed = await openTestbed({ opensProject: true });
  await addPracticeModel(testbed.client);
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
});
afterEach(async () => {
  await closePages(browser);
  await testbed?.close();
});

const composer = () => page.locator("[data-component=ChatInput]").filter({ visible: true });
const input = () => page.getByTestId("chat-input").filter({ visible: true });

async function attach(name: string): Promise<void> {
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: /attach/i }).click();
  await (await chooser).setFiles({ name, mimeType: "text/plain", buffer: Buffer.from("some notes") });
  await composer().getByText(name).first().waitFor();
}

it("gives a message and its file back that waited when the page crashed", async () => {
  testbed.provider.nextRound("Working on it.", { silence: true });
  await input().click();
  await page.keyboard.type("Begin");
  await page.keyboard.press("Enter");
  await page.getByText("Working on it.").waitFor();
  await attach("notes.txt");
  await input().click();
  await page.keyboard.type("compare these");
  await page.keyboard.press("Enter");
  await page.getByText("compare these").waitFor();
  await page.goto("chrome://crash").catch(() => {});

  // Another browser profile: nothing of the page's own storage is left.
  page = await openWindow(browser, `${testbed.vantre.address}?window=1`);
  await expect.poll(() => input().textContent()).toBe("compare these");
  await composer().getByText("notes.txt").first().waitFor();
  await page.reload();
  await expect.poll(() => input().textContent()).toBe("compare these");
  await composer().getByText("notes.txt").first().waitFor();
});

it("has a message in the chat or back in the composer, however soon window and host go down", async () => {
  for (const delay of [0, 60]) {
    const text = `Message after ${delay}`;
    await input().click();
    await page.keyboard.press("Control+a");
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
    await new Promise((resolve) => setTimeout(resolve, delay));
    const [chat] = await Promise.all([
      page.evaluate(() => document.querySelector("[data-session-id]")?.getAttribute("data-session-id")),
      testbed.vantre.stop("SIGKILL"),
    ]).catch(() => [null]);
    await page.close();
    await testbed.restart();
    testbed.client.close();
    page = await openWindow(browser, testbed.vantre.address);
    await input().waitFor();
    const history = join(testbed.project.path, `.vantre/chats/chat-${chat}/history.jsonl`);
    const isThere = async () =>
      (await input().textContent()) === text ||
      (await readFile(history, "utf8").catch(() => "")).includes(text);
    await expect.poll(isThere, { message: text }).toBe(true);
  }
});
