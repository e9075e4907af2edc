/*
 * Drives a browser window against a testbed with a scripted model, to check how the end of a
 * background command reaches the chat that began it. Each test gets its own testbed and page,
 * while the browser is shared. The command waits for a file, which the test writes when the news
 * should come; the provider's recorded requests then show whether and how often the model was
 * told. Scripted answers are queued before the action that makes the model ask for them, since a
 * request can follow at once.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { waitsForFile } from "./support/toolSteps";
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
  // The client serves only to add the model. Closing it matters for the case without a window,
  // where no connection opened by the test may be left.
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
});
afterEach(async () => {
  await closePages(browser);
  await testbed?.close();
});

/**
 * Looked up on each call, because page is replaced between tests and within some. With several
 * chats in the page, the filter keeps the click from matching more than one input.
 */
const input = () => page.getByTestId("chat-input").filter({ visible: true });
async function send(text: string): Promise<void> {
  await input().click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
}

/** Has a command run in the background, which ends when `endTask` says so. */
async function beginTask(): Promise<void> {
  const command = `${waitsForFile("go")}; echo finished`;
  // The first round makes the model call Bash, the second answers the tool's result. The stop
  // button must be gone before this returns, or the news could arrive in the turn that began the
  // task.
  testbed.provider.nextRound({
    call: "Bash",
    input: { command, description: "Wait", background: true },
  });
  testbed.provider.nextRound("It runs.");
  await send("Start it");
  await page.getByText("It runs.").waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
}

const endTask = () => writeFile(join(testbed.project.path, "go"), "");

/**
 * A failed read, as before the file exists, becomes a text instead of a rejection, so that a poll
 * just tries again.
 */
const storedNews = () => readFile(join(testbed.dataDir, "notifications.json"), "utf8").catch(() => "");

/** For news that nothing may take up yet: elsewhere it can come and go unseen. */
async function endUnheard(): Promise<void> {
  await endTask();
  await expect.poll(storedNews).toContain("finished");
  // That something doesn't happen can't be polled for, so a wrong early telling gets this long to
  // show up.
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect(told()).toEqual([]);
}

/**
 * Looks at the last message of each request only. Later requests repeat the news as part of their
 * history and would otherwise be counted again.
 */
const told = () =>
  testbed.provider.requests.filter(({ messages }) =>
    JSON.stringify(messages.at(-1)).includes("<task-notification>"),
  );

const cases: Record<string, { before(): Promise<unknown>; after(): Promise<unknown> }> = {
  "is shown": { before: async () => {}, after: async () => {} },
  "is hidden behind another chat": {
    before: () => page.keyboard.press("Control+t"),
    after: async () => {},
  },
  "has no tab": {
    before: () => page.keyboard.press("Control+w"),
    after: () => page.keyboard.press("Control+Shift+t"),
  },
  "has no window, until the next start": {
    before: () => page.close(),
    after: async () => {
      await testbed.restart();
      testbed.client.close();
      page = await openWindow(browser, testbed.vantre.address);
    },
  },
};

it.each(Object.entries(cases))(
  "a chat that %s takes up its task's news once",
  async (what, { before, after }) => {
    await beginTask();
    await before();
    // True for the chats without a tab or a window: their news must stay stored until `after`
    // brings them back. In the other two cases it may be taken up before a poll could see it.
    const waits = !["is shown", "is hidden behind another chat"].includes(what);
    testbed.provider.nextRound("It has finished.");
    await (waits ? endUnheard() : endTask());
    await after();
    await expect.poll(() => told().length, { timeout: 30_000 }).toBe(1);
    if (what !== "is hidden behind another chat") await page.getByText("It has finished.").waitFor();
    // The poll above ends at the first telling, so a second one needs time to appear before the
    // count is checked again.
    await new Promise((resolve) => setTimeout(resolve, 700));
    expect(told()).toHaveLength(1);
  },
);

it.each(["SIGTERM", "SIGKILL"] as const)(
  "after %s, the chat shows that its command was broken off, and wakes no model",
  async (signal) => {
    await beginTask();
    await page.close();
    await testbed.restart(signal);
    testbed.client.close();
    page = await openWindow(browser, testbed.vantre.address);
    const note = page.getByText("What still ran in the background was broken off");
    await note.waitFor();
    // The chat shows the note without any request to the model; the news goes along with the
    // user's next message, after which the note disappears.
    expect(told()).toEqual([]);
    testbed.provider.nextRound("I start it again.");
    await send("What came out?");
    await page.getByText("I start it again.").waitFor();
    expect(JSON.stringify(told())).toContain("was broken off when Vantre ended");
    await note.waitFor({ state: "detached" });
  },
);

it.each(["between two turns", "during a turn"])(
  "news that came %s isn't told again after a reload at the agent's next question",
  async (when) => {
    const { provider, project } = testbed;
    await beginTask();
    if (when === "during a turn") {
      // The echo writes a lone newline to `busy`, which proves that the tool is running. It then
      // holds the turn open until `noted` exists, and that is written only once the news is
      // stored.
      const command = `echo > busy; ${waitsForFile("noted")}`;
      provider.nextRound({ call: "Bash", input: { command, description: "Look" } });
      await send("Look");
      await expect.poll(() => readFile(join(project.path, "busy"), "utf8").catch(() => "")).toBe("\n");
    }
    const options = ["Red", "Green"].map((label) => ({ label }));
    const questions = [{ question: "Which?", options }];
    provider.nextRound({ call: "AskUserQuestion", input: { questions } });
    await endTask();
    if (when === "during a turn") {
      await expect.poll(storedNews).toContain("finished");
      await writeFile(join(project.path, "noted"), "");
    }
    await page.getByTestId("question-option-1").waitFor();
    await page.reload();
    provider.nextRound("Green it is.");
    await page.getByTestId("question-option-1").click();
    await page.getByTestId("question-submit").click();
    await page.getByText("Green it is.").waitFor();
    await page.getByTestId("stop-button").waitFor({ state: "detached" });
    provider.nextRound("You're welcome.");
    await send("Thanks");
    await page.getByText("You're welcome.").waitFor();
    // This request carries the whole history, so the number of markers in its texts and tool
    // results is how often the news was told. With no marker, match gives null and the check fails
    // too.
    const last = provider.requests.findLast(({ tools }) => tools.length > 0);
    expect(
      JSON.stringify(last?.messages.map(({ text, results }) => [text, results])).match(
        /<task-notification>/g,
      ),
    ).toHaveLength(1);
  },
);

it("a stopped chat doesn't go on by itself with news that came before the stop", async () => {
  await beginTask();
  // The round stays open after its text, so the turn is still running when the news comes and
  // there is something to stop.
  testbed.provider.nextRound("I am thinking", { silence: true });
  await send("Go on");
  await page.getByText("I am thinking").waitFor();
  await endUnheard();
  await page.getByTestId("stop-button").click();
  await page.getByText(/^Stopped/i).waitFor();
  await new Promise((resolve) => setTimeout(resolve, 2000));
  expect(told()).toEqual([]);
  testbed.provider.nextRound("It has finished.");
  await send("And now?");
  await page.getByText("It has finished.").waitFor();
  expect(JSON.stringify(testbed.provider.requests.at(-1)?.messages)).toContain("<task-notification>");
});
