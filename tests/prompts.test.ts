/*
 * Holds turns in the chat page and examines the request that the practice provider got for them.
 * The system prompt's text is compared with the tools offered, the program's commands, the files
 * on disk and the state of git. Each test has a chat window of its own, and `ask` gives it the
 * request of the turn just held.
 */
import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import { needsProgram } from "./support/programs";
import { shellIn } from "./support/repository";
import { launchBrowser, makeFolder, openProject } from "./support/vantre";

let browser: Browser;
let chatWindow: ChatWindow;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser, { enableDAGOrchestration: true });
});
afterEach(() => chatWindow?.close());

/**
 * The prompt may name these even where the request doesn't offer them, so they count as known.
 */
const ONLY_WITH_A_SCREEN = ["DiscoverScreenshotTargets", "CaptureScreenshot"];

/**
 * Goes on counting across tests, so each turn waits for a text of its own, such as "Answer 2.",
 * and not for an earlier answer.
 */
let turns = 0;

/** Holds a turn, and answers the request that the model got for it. */
async function ask() {
  const { page, provider } = chatWindow;
  const answer = `Answer ${++turns}.`;
  provider.nextRound(answer);
  await page.getByTestId("chat-input").filter({ visible: true }).click();
  await page.keyboard.type("Hello");
  await page.keyboard.press("Enter");
  await page.getByText(answer).waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  // Requests without tools are passed over, so the newest one with tools is taken for the turn's.
  const request = provider.requests.findLast(({ tools }) => tools.length > 0);
  if (!request) throw new Error("The model wasn't asked.");
  return request;
}

it("names to the agent only tools, commands and pages of the documentation that exist", async () => {
  const { system, tools } = await ask();
  // Gives the first group of each match. A pattern must have the `g` flag, or `matchAll` throws.
  // Finding nothing is a failure, so that a reworded prompt can't make a check pass with an empty
  // list.
  const named = (pattern: RegExp) => {
    const names = [...system.matchAll(pattern)].map(([, name]) => name);
    expect(names).not.toEqual([]);
    return names;
  };
  const known = [...tools, ...ONLY_WITH_A_SCREEN];
  // `Bash` in backticks fits the pattern, a word all in capitals doesn't. What's left after the
  // filter are the unknown names, which a failure then shows.
  expect(named(/`([A-Z][a-z]\w+)`/g).filter((tool) => !known.includes(tool))).toEqual([]);

  const commands = await chatWindow.page.evaluate(() => window.hostAPI.slashCommands.getCommands());
  // The program may have more commands than the prompt names, but not fewer.
  expect(commands.map(({ name }) => name)).toEqual(expect.arrayContaining(named(/`\/(\w+)`/g)));

  const [docs] = named(/The folder (.+) is Vantre's documentation folder/g);
  expect(named(/\]\((.+\.md)\)/g).filter((name) => !existsSync(join(docs, name)))).toEqual([]);
});

describe("with git", () => {
  needsProgram("git");
  it("tells the agent of a repository made meanwhile, and of the one in a project opened later", async () => {
    const { page, project } = chatWindow;
    expect((await ask()).system).toContain("NOT UNDER VERSION CONTROL");
    // The repository is made between two turns of one chat, so the prompt must be up to date for
    // each turn and not only for the first.
    shellIn(project.path)("git init -q; git remote add origin https://example.com/first.git");
    expect((await ask()).system).toContain("origin → https://example.com/first.git");

    const folder = await makeFolder();
    const other = join(folder.path, "other");
    await mkdir(other);
    shellIn(other)("git init -q; git remote add origin https://example.com/second.git");
    await page.getByRole("button", { name: "Vantre" }).first().click();
    await page.getByRole("menuitem", { name: "Switch project…" }).click();
    await openProject(page, other);
    expect((await ask()).system).toContain("origin → https://example.com/second.git");
    await folder.remove();
  });
});
