/*
 * Tests that what is changed on the settings pages reaches the host, a routine's prompt and other
 * windows, even if it was still being typed. Browser, host, project and page are shared by all the
 * tests, so later ones meet what earlier ones have left. Each test opens the settings at the tab
 * it needs, edits there and then asks the host through the client or looks into another window.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { addRoutine, runToEnd } from "./support/routines";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openProject, openWindow } from "./support/vantre";

let browser: Browser;
let bed: Testbed;
let page: Page;

beforeAll(async () => {
  [browser, bed] = await Promise.all([launchBrowser(), openTestbed({ opensProject: true })]);
  await addPracticeModel(bed.client);
  page = await openWindow(browser, bed.vantre.address);
});
afterAll(async () => {
  await browser?.close();
  await bed?.close();
});

/**
 * The default is taken at the time of the call, so it is the page that beforeAll has opened by
 * then.
 */
async function openSettings(tab: string, window = page): Promise<void> {
  await window.getByTestId("side-panel-button-settings").click();
  await window.getByTestId(`settings-tab-${tab}`).click();
}

it("keeps a limit that is still being typed when the settings close", async () => {
  await openSettings("code_map");
  // The field is filled but not confirmed, and closing must store it. Zero is a real limit here
  // and must not be dropped as if nothing had been entered.
  await page.getByLabel("Daily background limit (USD)").fill("0");
  await page.keyboard.press("Escape");
  await expect
    .poll(() => bed.client.request("store:get", "preferences"))
    .toMatchObject({ codeMapDailyLimitUsd: 0 });
});

it("leaves nothing below a folder allowed that was taken back", async () => {
  // The list's first entry is left out, so only the folders that the test adds are compared.
  const allowed = async () =>
    (await bed.client.request("project:loadPermissions", bed.project.path)).allowedDirectories.slice(1);
  await openSettings("permissions");
  await page.getByRole("radio", { name: "Directories" }).click();
  // "/data/a" lies below "/data", while "/database" only begins with the same letters. Taking
  // "/data" back must remove the first and leave the second, which a plain comparison of
  // beginnings would get wrong.
  for (const folder of ["/data/a", "/database", "/data"]) {
    await page.getByPlaceholder("Add directory...").fill(folder);
    await page.keyboard.press("Enter");
    await expect.poll(allowed).toContain(folder);
  }
  // Without exact, "/data" would match the rows of all three folders.
  const row = page.getByRole("listitem").filter({ has: page.getByText("/data", { exact: true }) });
  await row.getByRole("button").press("Enter");
  await expect.poll(allowed).toEqual(["/database"]);
  await page.getByRole("button", { name: "Close Settings" }).click();
});

it("tells a routine and another browser what the user wrote about the project", async () => {
  await openSettings("code");
  await page.getByLabel("Project Description").fill("A shop for kites");
  await page.keyboard.press("Escape");
  await expect.poll(() => bed.client.request("store:get", "projectDescriptions")).toBeTruthy();

  bed.provider.nextRound("Done.");
  await runToEnd(bed.client, await addRoutine(bed.client, { targetProject: bed.project.path }));
  // Requests that offer no tools are passed over, and the first one with tools has to carry the
  // description.
  expect(bed.provider.requests.find(({ tools }) => tools.length > 0)?.system).toContain("A shop for kites");

  // With the page's own storage emptied, the description can only come from the host, as it would
  // in another browser.
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await openSettings("code");
  await expect.poll(() => page.getByLabel("Project Description").inputValue()).toBe("A shop for kites");
});

it("keeps a description that is still being typed when its page goes, and shows each change in every window", async () => {
  const other = await openWindow(browser, bed.vantre.address);
  await openProject(other, bed.project.path);
  await openSettings("code", other);
  await page.reload();
  await openSettings("code");
  await page.getByLabel("Project Description").fill("A shop for boats");
  // The reload follows the typing at once, with neither Escape nor a change of field to store the
  // text first.
  await page.reload();
  await expect.poll(() => other.getByLabel("Project Description").inputValue()).toBe("A shop for boats");

  await openSettings("mcp_servers");
  await page.getByRole("switch", { name: "Enable MCP Tools" }).click();
  await other.getByTestId("settings-tab-mcp_servers").click();
  // The switch was only clicked in the first window, so the other one must have been told that it
  // is off.
  await other.getByRole("switch", { name: "Enable MCP Tools", checked: false }).waitFor();
});
