/*
 * Drives a chat window in a real browser to check that features which need a service are absent,
 * while a report is saved to a folder that the page names. Each part works on the page as the one
 * before left it, hence the Escape between them.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { openChatWindow } from "./support/chatWindow";
import { launchBrowser } from "./support/vantre";

it("offers nothing that needs a service, and says where a report was saved", async () => {
  const browser = await launchBrowser();
  onTestFinished(() => browser.close());
  const { page, close } = await openChatWindow(browser);
  onTestFinished(close);

  await page.getByRole("button", { name: "Bug Report" }).click();
  await page.getByRole("textbox", { name: "Tell us what happened." }).fill("It hums.");
  await page.getByRole("button", { name: "Save Report" }).click();
  // The path is the run without spaces between " in " and ". ", so "saved in /tmp/r1. Open it"
  // gives /tmp/r1.
  const folder =
    (await page.getByText("Your report was saved").textContent())?.match(/ in (\S+)\. /)?.[1] ?? "";
  expect(await readFile(join(folder, "report.md"), "utf8")).toContain("It hums.");
  await page.keyboard.press("Escape");

  await page.evaluate('dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "general" } }))');
  await page.locator("#setting-clear-cache").waitFor();
  await page.getByText("Vantre sends no reports").waitFor({ state: "attached" });
  // count() doesn't wait, so a zero means something only because the waits above have seen the
  // settings drawn.
  expect(await page.locator("#setting-account, #setting-beta-updates").count()).toBe(0);
  expect(await page.getByText("Phone Access").count()).toBe(0);

  await page.getByTestId("workspace-mode-studio").click();
  await page.keyboard.press("Escape");
  await page.getByTestId("studio-account").click();
  await page.getByRole("menuitem", { name: "Settings" }).waitFor();
  expect(await page.getByText(/^(Dispatch|Sign in)$/i).count()).toBe(0);
});
