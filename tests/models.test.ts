/*
 * Drives the app's window in a browser and checks which model its chats really reach, by reading
 * the requests that scripted providers received. Each test gets a fresh folder and provider and
 * starts the app itself, while the browser is shared. The usual path is to start, enter a key or
 * an address, open the project, send a message and compare the recorded turn. A restart keeps the
 * data folder, so choices made before it must show up after it.
 */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { PermissionMode } from "../contract";
import { type ScriptedProvider, startProvider, VENDORS } from "./support/provider";
import {
  closePages,
  launchBrowser,
  makeFolder,
  openProject as openFolder,
  openWindow,
  type RunningVantre,
  startVantre,
  typeIntoNewField,
} from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let vendors: ScriptedProvider;
let vantre: RunningVantre;
const at = (...names: string[]) => join(folder.path, ...names);

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  [folder, vendors] = await Promise.all([makeFolder(), startProvider()]);
  await mkdir(at("notes"));
});
// The app is stopped before its folder is removed, because its data lies inside. Every test has to
// have called start, or there would be nothing here to stop.
afterEach(async () => {
  await closePages(browser);
  await vantre.stop("SIGKILL");
  await vendors.stop();
  await folder.remove();
});

/**
 * The provider's environment is handed over at this moment, so a test that replaces vendors has to
 * do so before it starts the app.
 */
async function start(): Promise<Page> {
  vantre = await startVantre(at("data"), [], vendors.env);
  return openWindow(browser, vantre.address);
}
/**
 * Ends the app in the orderly way and expects exit code 0, unlike the kill after each test. The
 * old page is closed, so callers must go on with the one returned.
 */
async function restart(page: Page): Promise<Page> {
  await page.close();
  expect(await vantre.stop()).toBe(0);
  return start();
}
async function openProject(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Open folder…" }).click();
  // The folder that it begins with comes from the host.
  await page.locator('input[value^="/"]').waitFor();
  await page.getByLabel("Folder", { exact: true }).fill(at("notes"));
  await page.getByRole("button", { name: "Open this folder" }).click();
  await page.getByRole("textbox", { name: "Message" }).waitFor();
}
/**
 * The button's name contains the chosen model, so waiting for this locator also checks the choice.
 */
const picker = (page: Page, model: string) => page.getByRole("button", { name: `Main model: ${model}` });
async function send(page: Page, text: string): Promise<void> {
  await page.getByRole("textbox", { name: "Message" }).fill(text);
  await page.keyboard.press("Enter");
}
/** The models that chats' turns asked for; titles and the like offer no tools. */
const turns = ({ requests }: ScriptedProvider) =>
  requests
    .filter(({ tools }) => tools.length > 0)
    .map(({ host, key, body }) => [host, key, body.model].join(" "));
/**
 * Compares the whole list, so a second turn, or one sent to another model, fails it too. A request
 * without a key leaves two spaces between host and model.
 */
const expectTurn = (provider: ScriptedProvider, turn: string) =>
  expect.poll(() => turns(provider)).toEqual([turn]);

it("tells whether a key works, and uses the model that was picked with the keyboard, also after a restart", async () => {
  const page = await start();
  const step = page.getByRole("button", { name: "Connect your AI model(s)" });
  await step.click();
  const key = page.getByLabel("Anthropic API Key");
  await key.fill("wrong-key");
  await page.getByRole("alert").filter({ hasText: "Invalid API key" }).waitFor();
  await key.fill("good-key");
  await page.getByRole("status", { name: "Valid API Key" }).waitFor();
  await page.keyboard.press("Escape");
  // The same button has to carry data-done as well, so this waits for the step to be ticked off
  // and not merely to be visible.
  await step.and(page.locator("[data-done]")).waitFor();

  await openProject(page);
  // From here to the choice the mouse isn't used: the shortcut opens the list, the typed word
  // narrows it, and the arrow and Enter choose.
  await page.keyboard.press("Control+Shift+/");
  await typeIntoNewField(page, "haiku");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await picker(page, "Anthropic Haiku 4.5").waitFor();
  await send(page, "Hello");
  await expectTurn(vendors, "api.anthropic.com good-key claude-haiku-4-5");

  const again = await restart(page);
  await picker(again, "Anthropic Haiku 4.5").waitFor();
});

it("has who entered the first key from a chat write there at once", async () => {
  const page = await start();
  await openFolder(page, at("notes"));
  await page.getByRole("button", { name: "Open Settings" }).click();
  await page.getByLabel("Anthropic API Key").fill("good-key");
  await page.getByRole("status", { name: "Valid API Key" }).waitFor();
  await page.getByRole("button", { name: "Close Settings" }).click();
  // The selector matches only while the input has the focus, so no click is needed before typing.
  await page.locator("[data-testid=chat-input]:focus").waitFor();
});

it("finds the models of a server whose address was typed without scheme and version", async () => {
  const page = await start();
  await page.getByRole("button", { name: "Connect your AI model(s)" }).click();
  await page.getByRole("button", { name: "Add Provider" }).click();
  // The new provider's address has the focus.
  await typeIntoNewField(page, vendors.address.replace("http://", ""));
  // Enter on the provider's name opens it for renaming; what is typed next replaces "Custom
  // Provider 1".
  await page.getByRole("button", { name: "Custom Provider 1" }).press("Enter");
  await page.keyboard.type("Gateway");
  await page.keyboard.press("Enter");
  const card = page.getByRole("region", { name: "Gateway" });
  await card.getByRole("button", { name: "Show 2 Available Models" }).click();
  expect(await card.getByLabel("URL").inputValue()).toBe(`${vendors.address}/v1`);
  expect(await card.getByLabel("Context").first().inputValue()).toBe("200000");
  await page.keyboard.press("Escape");

  await openProject(page);
  await picker(page, "Gateway practice-large").waitFor();
  await send(page, "Hello");
  await expectTurn(vendors, `${new URL(vendors.address).host}  practice-large`);
});

it("finds a local server again by itself, and sends its chats nowhere else while it's down", async () => {
  const models = [{ id: "nomic-embed-text" }, { id: "qwen3:8b" }, { id: "llama3.2:3b" }];
  let local = await startProvider({ models });
  // The port is remembered so that the server can come back later at the address the app has
  // stored.
  const port = Number(new URL(local.address).port);
  let page = await start();
  // Gives the app a second provider that works. Without it there would be nowhere else for the
  // chat to go, and the last check would prove nothing.
  await page.evaluate(() => window.storeAPI.setApiKey("1", "good-key"));
  await page.getByRole("button", { name: "Connect your AI model(s)" }).click();
  await page.getByLabel("http://localhost:").fill(String(port));
  await page.getByRole("status", { name: "Connection Successful" }).waitFor();
  await page.keyboard.press("Escape");
  await openProject(page);
  await page.getByRole("button", { name: "Main model" }).click();
  await page.getByRole("option", { name: "qwen3:8b" }).click();
  local.nextRound("Only us.");
  await send(page, "Between us");
  await expectTurn(local, `localhost:${port}  qwen3:8b`);
  await page.getByText("Only us.").waitFor();
  // Waits until the turn is over, so that stopping the server doesn't cut it off.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  await local.stop();

  page = await restart(page);
  // With the server down the picker shows None instead of moving on to a model of the provider
  // that still has a key.
  await picker(page, "None").click();
  await page.getByText("Selected model not available").waitFor();
  await page.keyboard.press("Escape");

  local = await startProvider({ port, models });
  page = await restart(page);
  await picker(page, "Local qwen3:8b").waitFor();
  await send(page, "Are you back?");
  await expectTurn(local, `localhost:${port}  qwen3:8b`);
  // The other provider was there all the time and must not have received a single turn.
  expect(turns(vendors)).toEqual([]);
  await local.stop();
});

/**
 * Waits for the key to be confirmed before closing the dialog, since the tests send their first
 * message soon after.
 */
async function enterKey(page: Page, provider: string): Promise<void> {
  await page.getByRole("button", { name: "Connect your AI model(s)" }).click();
  await page.getByLabel(`${provider} API Key`).fill("good-key");
  await page.getByRole("status", { name: "Valid API Key" }).waitFor();
  await page.keyboard.press("Escape");
}

it("offers a vendor's own models when it has retired all of the catalogue's, also after a restart", async () => {
  // The provider is replaced before the app starts, because start passes on its environment.
  await vendors.stop();
  vendors = await startProvider({ models: [{ id: "deepseek-embedding" }, { id: "deepseek-v4-pro" }] });
  const page = await start();
  await enterKey(page, "Deepseek");
  await openProject(page);
  await send(page, "Hello");
  // No model was picked by hand. Of the two that the vendor lists, the chat has to take the one
  // that isn't for embeddings.
  await expectTurn(vendors, "api.deepseek.com good-key deepseek-v4-pro");
  await picker(await restart(page), "Deepseek deepseek-v4-pro").waitFor();
  // Looks at all requests, those without tools included, so a title asked of another model would
  // be noticed as well.
  expect(new Set(vendors.requests.map(({ model }) => model))).toEqual(new Set(["deepseek-v4-pro"]));
});

it("lets the chat's model write the title when the helper model is gone, and tells why nothing was answered", async () => {
  // A title request to gpt-5-nano fits this rule and the next one. It has to meet the refusal, or
  // the app would have no reason to turn to the chat's own model.
  vendors.whenever(
    ({ model }) => model === "gpt-5-nano",
    [{ refuse: 404, message: "The model does not exist" }],
  );
  vendors.whenever(({ tools }) => !tools.length, ["Greeting the agent"]);
  const page = await start();
  await enterKey(page, "OpenAI");
  await openProject(page);
  await send(page, "Hello");
  await page.getByRole("tab", { name: "Greeting the agent" }).waitFor();
  const titles = vendors.requests.filter(({ tools }) => !tools.length);
  // The list may also hold the refused attempt, so it is enough that one title request went to
  // gpt-5.1 with this limit.
  expect(titles.map(({ body }) => [body.model, body.max_output_tokens])).toContainEqual(["gpt-5.1", 4096]);
  // The first turn must be finished before the next rounds are queued, or it could use them up.
  await page.getByText("Completed", { exact: false }).waitFor();

  vendors.nextRound({ stop: "content_filter" });
  await send(page, "Something forbidden");
  await page.getByText("The provider declined to answer.").waitFor();
  // Three replies in a row stop at the limit, so an attempt to go on runs into it again.
  for (let round = 0; round < 3; round++) vendors.nextRound({ stop: "length" });
  await send(page, "Something long");
  await page.getByText("The model hit its output limit").waitFor();
  await page.getByText("Something forbidden").waitFor();
});

it("counts a limit per minute down, and calls only the model retired that a reply ran on", async () => {
  const page = await start();
  // Set before the chat begins, so that the Bash call has to ask. The open question then holds the
  // run still while the countdown is examined.
  await page.evaluate(
    (lastChosenPermissionMode) => window.storeAPI.merge("preferences", { lastChosenPermissionMode }),
    PermissionMode.ConfirmAll,
  );
  await enterKey(page, "OpenAI");
  await openProject(page);
  // The queued rounds are used in order: the refusal starts the countdown, the retry brings the
  // Bash call, and the request after its approval fails.
  vendors.nextRound({
    refuse: 429,
    message: "Rate limit reached on tokens per min. Please try again in 6s.",
  });
  vendors.nextRound({ call: "Bash", input: { command: "touch a.txt", description: "Begin" } });
  vendors.nextRound({ refuse: 400, message: "That can't be done" });
  // Each number is on the page only briefly, so an observer collects them as they change. The
  // handle keeps the set in the page, where it goes on filling until it is read.
  const shown = await page.evaluateHandle(() => {
    const seconds = new Set<string>();
    new MutationObserver(() => {
      const [, left] = document.body.textContent?.match(/retrying in (\d+)s/) ?? [];
      if (left) seconds.add(left);
    }).observe(document.body, { subtree: true, childList: true, characterData: true });
    return seconds;
  });
  await send(page, "Hello");
  await page.getByTestId("permission-allow-once").waitFor();
  // A set keeps the order of insertion and drops repeats. If the page showed 6, 6 and 5, this
  // gives 6 and 5, which proves that the number went down.
  const [first, second] = await shown.evaluate((seconds) => [...seconds].map(Number));
  expect(first).toBeLessThanOrEqual(6);
  expect(second).toBeLessThan(first);
  expect(await page.getByText("Rate limited").count()).toBe(0);
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("That can't be done").waitFor();

  await page.getByRole("button", { name: "Main model" }).click();
  await page
    .getByRole("option", { name: /GPT-5.4/ })
    .first()
    .click();
  await picker(page, "OpenAI GPT-5.4").waitFor();
  // Marks as retired the model that the reply ran on, while the picker already stands on GPT-5.4.
  // So the notice has to come from the reply's model, and the picker must keep its choice over the
  // reload.
  await page.evaluate(() =>
    window.storeAPI.set("modelListings", { 2: { listedAt: Date.now(), retired: ["gpt-5.1"], added: [] } }),
  );
  await page.reload();
  await picker(page, "OpenAI GPT-5.4").waitFor();
  await page.getByText("no longer offers this model").waitFor();
});

it("says what to set when a local server reads only a part of the prompt", async () => {
  const local = await startProvider({ vendor: VENDORS.ollama, models: [{ id: "qwen3:8b" }] });
  const page = await start();
  await page.getByRole("button", { name: "Connect your AI model(s)" }).click();
  await page.getByLabel("http://localhost:").fill(new URL(local.address).port);
  await page.getByRole("status", { name: "Connection Successful" }).waitFor();
  await page.keyboard.press("Escape");
  await openProject(page);
  await send(page, "Hello");
  await page.getByText(/read only 4096 tokens.*OLLAMA_CONTEXT_LENGTH/).waitFor();
  // The summary of a turn on the local server must show no price.
  expect(await page.getByTestId("response-summary").innerText()).not.toContain("$");
  await local.stop();
});
