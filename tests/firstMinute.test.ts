/*
 * Plays a new user's first session in a real browser, against a running server and a provider
 * whose replies are scripted. The user connects the provider, opens a folder, asks for a change
 * and sees it in the editor. Then the server is stopped and started again on the same data folder,
 * and a second window has to show the same file and chat. The data folder is the one thing that
 * carries over.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type ScriptedProvider, startProvider } from "./support/provider";
import {
  launchBrowser,
  makeFolder,
  openProject,
  openWindow,
  type RunningVantre,
  startVantre,
  typeIntoNewField,
} from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let provider: ScriptedProvider;
/**
 * Holds the server that runs at the moment. The test assigns it twice, and the teardown stops the
 * second one.
 */
let vantre: RunningVantre;
const at = (...names: string[]) => join(folder.path, ...names);

beforeAll(async () => {
  [browser, folder, provider] = await Promise.all([launchBrowser(), makeFolder(), startProvider()]);
  await mkdir(at("notes"));
  await writeFile(at("notes", "greeting.txt"), "Hello\n");
});
afterAll(async () => {
  // The folder goes last, because the server keeps its data in it and must have ended by then.
  await browser.close();
  await vantre.stop("SIGKILL");
  await provider.stop();
  await folder.remove();
});

/** Adds the scripted provider as one of the user's own. */
async function connectModel(page: Page): Promise<void> {
  const step = page.getByRole("button", { name: "Connect your AI model(s)" });
  await step.click();
  await page.getByRole("button", { name: "Add Provider" }).click();
  // Its address has the focus.
  await typeIntoNewField(page, `${provider.address}/v1`);
  await page.getByRole("button", { name: "Show 2 Available Models" }).waitFor();
  await page.keyboard.press("Escape");
  // Waits for the same button, now marked as done, so that the connection is complete before the
  // next step.
  await step.and(page.locator("[data-done]")).waitFor();
}

it("takes a new user from the first start to an edited file, and finds all of it again", async () => {
  vantre = await startVantre(at("data"));
  const page = await openWindow(browser, vantre.address);
  await connectModel(page);

  await openProject(page, at("notes"));

  // The three rounds are queued before the message is sent: a call of Read, a call of Edit, then
  // the closing words. The provider has to have them ready, as the agent asks again after the
  // result of each call.
  provider.nextRound("I'll look.", { call: "Read", input: { file_path: "greeting.txt" } });
  const change = { old_string: "Hello", new_string: "Hello, Ada", what: "Greet Ada", why: "She asked" };
  provider.nextRound({ call: "Edit", input: { file_path: "greeting.txt", ...change } });
  provider.nextRound("Ada is greeted now.");
  await page.getByRole("textbox", { name: "Message" }).fill("Greet Ada");
  await page.keyboard.press("Enter");
  await page.getByText("Ada is greeted now.").waitFor();
  // The closing words come after the edit's round, so the file on disk must be changed by now.
  expect(await readFile(at("notes", "greeting.txt"), "utf8")).toBe("Hello, Ada\n");
  await page.getByRole("button", { name: /^Review/ }).click();
  await page.getByRole("button", { name: "Open File", exact: true }).click();
  // Takes the window as an argument because it is used again for the one opened after the restart.
  const editor = (window: Page) => window.locator(".monaco-editor").getByText("Hello, Ada");
  await editor(page).waitFor();
  await page.close();
  // A plain stop has to end with exit code 0, and it must be over before the next server uses the
  // same data.
  expect(await vantre.stop()).toBe(0);

  vantre = await startVantre(at("data"));
  const again = await openWindow(browser, vantre.address);
  await editor(again).waitFor();
  await again.getByText("Greet Ada", { exact: true }).first().click();
  await again.getByText("Ada is greeted now.").waitFor();
});
