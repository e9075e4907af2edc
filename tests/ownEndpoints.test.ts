/*
 * Drives browser windows on a running server against scripted model providers, and checks that
 * what is entered in one window holds in the other and leads to a working chat. The browser is
 * shared, while each test gets its own folder, server and pair of windows. A provider from provide
 * answers requests that carry tools by writing a long file, so askForFile can follow a model from
 * its selection to the file on disk. The tests stop providers and start others on the same port,
 * so the order of those steps matters.
 */
import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished } from "vitest";
import { PermissionMode } from "../contract";
import { type ScriptedProvider, type SeenRequest, startProvider, VENDORS } from "./support/provider";
import type { Part } from "./support/provider/script";
import {
  closePages,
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
let vantre: RunningVantre;
let windows: Page[];

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  folder = await makeFolder();
  vantre = await startVantre(join(folder.path, "data"));
  windows = [await openWindow(browser, vantre.address), await openWindow(browser, vantre.address)];
  // One window stores the mode for the test. No step below answers a permission question, so the
  // Write call has to run without one.
  await windows[0].evaluate(
    (mode) => window.storeAPI.set("preferences", { lastChosenPermissionMode: mode }),
    PermissionMode.EverythingYes,
  );
});
afterEach(async () => {
  // The pages close before their server, and the folder goes last because the server keeps its
  // data in it.
  await closePages(browser);
  await vantre.stop("SIGKILL");
  await folder.remove();
});

/**
 * Runs from value0 to value299 without a newline at the end. askForFile compares the written file
 * with this text exactly.
 */
const LINES = Array.from({ length: 300 }, (_, line) => `export const value${line} = ${line};`).join("\n");
const FILE_TOKENS = 4000;

/** Writes a long file, and is cut off like a real model when it was asked for a shorter answer. */
function writesFile(provider: ScriptedProvider): void {
  const fits = ({ tools }: SeenRequest) => tools.length > 0;
  provider.whenever(fits, ({ body, messages }): Part[] => {
    // The request after the Write call carries its result, and this text then ends the turn.
    // Without this check coming first, the reply would be another Write call each time.
    if (messages.some(({ results }) => results.length > 0)) return ["It's written."];
    // The limit may come under either name, and with neither there is no limit. A limit of 3999
    // gets the cut-off answer, while 4000 is enough for the file.
    const limit = Number(body.max_tokens ?? body.max_completion_tokens ?? Number.POSITIVE_INFINITY);
    if (limit < FILE_TOKENS) return ["It begins", { stop: "length" }];
    return [
      { call: "Write", input: { file_path: "long.ts", content: LINES, what: "Write it", why: "Asked" } },
    ];
  });
}

async function provide(options: Parameters<typeof startProvider>[0] = {}): Promise<ScriptedProvider> {
  const provider = await startProvider(options);
  // Some tests stop their provider themselves, so stop can be called a second time here.
  onTestFinished(() => provider.stop());
  writesFile(provider);
  return provider;
}

const type = (page: Page, text: string) => page.keyboard.type(text, { delay: 50 });
const openModels = (page: Page) => page.getByRole("button", { name: "Connect your AI model(s)" }).click();

/**
 * The model's name also serves as folder name, search text and part of a regular expression, so it
 * may only hold characters that suit all three.
 */
async function askForFile(page: Page, model: string): Promise<void> {
  const project = join(folder.path, model);
  await mkdir(project);
  await page.keyboard.press("Escape");
  await openProject(page, project);
  await page.getByRole("textbox", { name: "Message" }).waitFor();
  await page.keyboard.press("Control+Shift+/");
  await typeIntoNewField(page, model);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: new RegExp(`Main model: .*${model}`) }).waitFor();
  await page.getByRole("textbox", { name: "Message" }).fill("Write a long file");
  await page.keyboard.press("Enter");
  // This text is sent only once the tool's result has come back, so the file can be read without
  // polling.
  await page.getByText("It's written.").waitFor();
  expect(await readFile(join(project, "long.ts"), "utf8")).toBe(LINES);
}

it("leads two users' typing in two windows to two endpoints, and each to a long file", async () => {
  const [listing, silent] = [await provide(), await provide({ models: null })];
  const [one, two] = windows;
  for (const page of windows) await openModels(page);
  // Both windows add a provider at the same moment, so each soon has two cards, and only the focus
  // tells which one its user is typing in.
  await Promise.all(windows.map((page) => page.getByRole("button", { name: "Add Provider" }).click()));
  const addressOf = (page: Page) => page.locator("input:focus");
  await Promise.all([
    (async () => {
      await type(one, listing.address);
      // The pause is long enough to ask the server.
      const card = one.getByRole("region").filter({ has: addressOf(one) });
      await card.getByRole("button", { name: "Show 2 Available Models" }).waitFor();
      // The models were listed while the address was still being typed. That must neither move the
      // focus nor change the text, because the next keys go to whatever has the focus.
      expect(await addressOf(one).inputValue()).toBe(listing.address);
      await type(one, "/v1");
    })(),
    type(two, silent.address),
  ]);
  await two.getByText("doesn't list models automatically").first().waitFor();
  for (const page of windows) {
    await page.keyboard.press("Tab");
    const addresses = page.getByLabel("URL", { exact: true });
    await expect.poll(() => addresses.count()).toBe(2);
    const values = () =>
      addresses.evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value));
    // Sorted on both sides, since either window's card may have been added first.
    await expect
      .poll(async () => (await values()).toSorted())
      .toEqual([`${listing.address}/v1`, silent.address].toSorted());
  }

  const card = two.getByRole("region").filter({ hasText: "doesn't list models automatically" });
  await card.getByRole("button", { name: "Add Model" }).click();
  await two.locator("input:focus").waitFor();
  await type(two, "by-name");
  const named = one.getByRole("textbox", { name: "Model Name" }).last();
  // Typed in the second window and read in the first, so the name has to travel through the
  // server.
  await expect.poll(() => named.inputValue()).toBe("by-name");
  await askForFile(one, "practice-large");
  await askForFile(two, "by-name");

  await listing.stop();
  await one.evaluate('dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "models" } }))');
  await one.getByRole("status", { name: "Not checked yet" }).waitFor();
});

it("keeps a local server and its settings in every window while it comes, goes and moves", async () => {
  const [one, two] = windows;
  for (const page of windows) await openModels(page);
  const portOf = ({ address }: ScriptedProvider) => new URL(address).port;
  // Started and stopped just to learn a free port. The window is given that port while nothing
  // answers there, and the next provider then starts on it without the port being typed again.
  const early = await startProvider();
  await early.stop();
  const port = (page: Page) => page.getByLabel("http://localhost:");
  const card = (page: Page) => page.getByRole("region", { name: "Local" });
  await port(one).fill("");
  await type(one, portOf(early));
  await card(one)
    .getByText(`Nothing answers at localhost:${portOf(early)}.`)
    .waitFor();
  const first = await provide({ port: Number(portOf(early)), models: [{ id: "qwen3:8b" }] });
  await card(two).getByRole("status", { name: "Connection Successful" }).waitFor();
  await card(two).getByRole("button", { name: "Show 1 Available Model" }).click();
  expect(await port(two).inputValue()).toBe(portOf(first));
  await card(two).getByLabel("Context").fill("65536");
  await card(two).getByLabel("Temperature").fill("0.3");
  await card(two).getByRole("button", { name: "Add Model" }).click();
  await two.locator("input:focus").waitFor();
  await type(two, "mine");
  // One is the listed qwen3:8b, the other the model being typed in the second window.
  await expect.poll(() => card(one).getByLabel("Model Name").count()).toBe(2);

  // Started while the first still runs, so it can't get the same port.
  const second = await provide({ models: [{ id: "qwen3:8b" }, { id: "llama" }] });
  await first.stop();
  await port(one).fill(portOf(second));
  // Three are qwen3:8b, llama and the hand-added "mine": the model that both servers list appears
  // once, and the added one outlives the change of port.
  await expect.poll(() => card(two).getByLabel("Model Name").count()).toBe(3);
  await askForFile(two, "qwen3:8b");
  const [request] = second.requests.filter(({ tools }) => tools.length > 0);
  // The temperature was entered for the earlier port and must still reach the new server. The
  // token limit is above FILE_TOKENS, so the file isn't cut off.
  expect(request.body).toMatchObject({ model: "qwen3:8b", temperature: 0.3, max_tokens: 16_384 });

  await closePages(browser);
  expect(await vantre.stop()).toBe(0);
  // Starts on the same data folder, so the settings must come from disk. Assigning it to the
  // shared variable lets afterEach stop this server instead of the one that has ended.
  vantre = await startVantre(join(folder.path, "data"));
  await second.stop();
  const again = await openWindow(browser, vantre.address);
  await again.getByText("Start it, or select another model").waitFor();
  await again.getByTestId("side-panel-button-folder").click();
  await again.getByRole("textbox", { name: "Search files" }).click();
  await provide({ port: Number(portOf(second)), models: [{ id: "qwen3:8b" }, { id: "llama" }] });
  await again.getByText("Start it, or select another model").waitFor({ state: "hidden" });
  // The provider's return removes the notice by itself, and must not take the keyboard from the
  // search field meanwhile.
  expect(await again.locator("input:focus").getAttribute("aria-label")).toMatch("Search files");
  await again.evaluate('dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "models" } }))');
  await expect.poll(() => card(again).getByLabel("Model Name").count()).toBe(3);
  expect(await card(again).getByLabel("Context").first().inputValue()).toBe("65536");
});

/** Its first tool limits a text as date fields often are; the second has a type that doesn't exist. */
const toolServer = (...schemas: object[]) => `
require("readline").createInterface({ input: process.stdin }).on("line", (line) => {
  const { id, method, params } = JSON.parse(line);
  const result = {
    initialize: { ...params, capabilities: { tools: {} }, serverInfo: { name: "search", version: "1" } },
    "tools/list": { tools: ${JSON.stringify(
      schemas.map((field, at) => ({
        name: `search_${at}`,
        inputSchema: { type: "object", properties: { field } },
      })),
    )} },
  }[method];
  if (result) console.log(JSON.stringify({ jsonrpc: "2.0", id, result }));
});`;

it("chats with a server that makes a grammar of MCP tools, names the tool that it can't take, and sees its next model", async () => {
  // Made without provide, because this test queues its own replies and needs no long file.
  const server = await startProvider({
    vendor: VENDORS["llama-server"],
    models: [{ id: "/models/Qwen3-8B-Q4_K_M.gguf", context: 131_072 }],
  });
  onTestFinished(() => server.stop());
  const [page] = windows;
  // The function runs in the page and can't see the test's variables, so they are passed as one
  // array. The tool server's whole script goes to Node as an argument and needs no file.
  const addTools = (name: string, ...schemas: object[]) =>
    page.evaluate(
      ([name, command, script]) => window.mcpAPI?.addServer(name, { command, args: ["-e", script] }, "user"),
      [name, process.execPath, toolServer(...schemas)],
    );
  const say = async (text: string) => {
    await page.getByRole("textbox", { name: "Message" }).fill(text);
    await page.keyboard.press("Enter");
  };
  await addTools(
    "dates",
    { type: "string", pattern: "^\\d{4}-\\d{2}-\\d{2}$" },
    { type: "string", maxLength: 2000 },
  );
  await openModels(page);
  await page.getByLabel("http://localhost:").fill(new URL(server.address).port);
  await page
    .getByRole("region", { name: "Local" })
    .getByRole("status", { name: "Connection Successful" })
    .waitFor();
  await page.keyboard.press("Escape");
  await openProject(page, folder.path);
  await page.getByRole("button", { name: "Main model: Local Qwen3-8B-Q4_K_M" }).waitFor();
  // Queued before the message is sent, so that the reply is ready when the request comes.
  server.nextRound("Hello to you.");
  await say("Hello");
  await page.getByText("Hello to you.").waitFor();
  expect(server.requests.flatMap(({ tools }) => tools)).toContain("mcp__dates__search_0");

  // The second schema becomes search_1, as the tools are numbered from 0. The first one is valid,
  // so the message has to single out the right tool.
  await addTools("odd", { type: "string" }, { type: "any" });
  await say("Hello again");
  await page.getByText('can\'t take the tool "search_1" of the MCP server "odd"').waitFor();

  // The port must be free before another provider can take it. The page is neither reloaded nor
  // given the port again, so it has to find the new model itself.
  await server.stop();
  await provide({
    port: Number(new URL(server.address).port),
    models: [{ id: "/models/Mistral-Small.gguf" }],
  });
  await page.getByRole("button", { name: /^Main model/ }).click();
  await page.getByRole("option", { name: "Mistral-Small" }).waitFor();
});
