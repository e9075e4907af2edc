/*
 * Drives the chat window in a browser against a model whose replies are scripted, then checks what
 * the transcript shows and which tool results the model was sent back. One browser serves all
 * tests, while each test gets a newly opened chat window, whose page and provider sit in shared
 * variables that the helpers read at the moment they are called. A test queues rounds with
 * provider.nextRound ahead of the message, answer or click that uses them up, acts by test ids,
 * roles and keys, and waits for a reply's text before it reads provider.requests. Whoever replaces
 * the window within a test must therefore reassign page and provider too.
 */
import { spawnSync } from "node:child_process";
import { writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import type { ScriptedProvider } from "./support/provider";
import { waitsForFile } from "./support/toolSteps";
import { launchBrowser, openWindow } from "./support/vantre";

/**
 * Every test starts in this mode, and those that use the permission buttons rely on it: a Bash
 * call then waits for consent before it runs.
 */
const CONFIRM_WRITES = 2;
const TAKES_THE_WHEEL = 4;

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let provider: ScriptedProvider;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch failed, browser is still undefined, and the optional call keeps this hook from
// adding an error of its own.
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser, { lastChosenPermissionMode: CONFIRM_WRITES });
  ({ page, provider } = chatWindow);
});
// This reads the variable after the test, so a window that a test put in place of the first is the
// one closed here. Such a test has to close the first one itself.
afterEach(() => chatWindow?.close());

/**
 * Returns once Enter is pressed, without waiting for a reply. The locator must match a single chat
 * input, because Playwright refuses to fill when several match; with split panes a test has to
 * address one pane instead.
 */
async function send(text: string): Promise<void> {
  await page.getByTestId("chat-input").fill(text);
  await page.keyboard.press("Enter");
}

/**
 * One scripted tool call. The description becomes part of the name of the button that shows the
 * call, which the test of live output looks up as "Bash Try it".
 */
const run = (command: string) => ({ call: "Bash", input: { command, description: "Try it" } });
const inProject = (name: string) => join(chatWindow.project.path, name);
/** A question takes no Enter in its first moments, by the page's own clock. */
const letKeysCount = () => page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 500)));
/**
 * Meant for use with .and(), so that a wait ends when the element is there and also has the focus.
 * Keys from page.keyboard go to whatever is focused, so typing before that could land elsewhere.
 */
const focused = () => page.locator(":focus");
const list = () => page.locator("[data-component=ChatMessages]");
/**
 * Pixels of the list that lie below its visible part. With a scrollHeight of 2000, a clientHeight
 * of 600 and a scrollTop of 1400 it is 0, and scrolling up by 100 makes it 100. The tests take
 * anything below 20 as being at the end.
 */
const distance = () => list().evaluate((e) => e.scrollHeight - e.clientHeight - e.scrollTop);
const lines = Array.from({ length: 80 }, (_, line) => `Line ${line}.`).join("\n\n");

// The image's error handler, the link's address and the diagram's click directive would each set
// window.hasActed. One look for that property at the end therefore covers all three, whatever
// value it was given.
it("shows a reply with its code and diagrams, and nothing in it can act", async () => {
  provider.nextRound(
    [
      "| One | Two |\n|---|---|\n| a | b |",
      '<img src="x" onerror="window.hasActed = true"> [link](javascript:window.hasActed=true)',
      "```ts\nconst a = 1;\n```",
      '```mermaid\nflowchart TD\n  A[Start (now)] --> B\n  click A "javascript:window.hasActed=true"\n```',
      "The end.",
    ].join("\n\n"),
  );
  await send("Show it");
  await page.getByText("The end.").waitFor();
  expect(await page.getByRole("cell").allTextContents()).toEqual(["a", "b"]);
  // Highlighting may come later than the text, so this waits for it. Either an inline colour or a
  // token class counts.
  await page.locator(".code-body span[style*=color], .code-body [class*=token]").first().waitFor();
  const diagram = page.getByRole("button", { name: "Mermaid Diagram" });
  await diagram.getByText("Start (now)").click();
  await page.keyboard.press("Escape");
  // With force, Playwright skips its checks that the element is ready for a click, so the link is
  // tried even if something would hold up an ordinary one.
  await page.getByRole("link", { name: "link" }).click({ force: true });
  expect(await page.evaluate(() => "hasActed" in window)).toBe(false);
});

it("offers to stop only the chat that writes, not the one beside it", async () => {
  const pane = (index: number) => page.locator("[data-pane-id]").nth(index);
  await page.getByTestId("split-pane-vertical").click();
  await pane(1).getByTestId("chat-input").waitFor();
  // Flattening gives 200 steps, a word and a pause in turn, so the reply is still under way when
  // word20 appears and the stop button can be counted and clicked.
  provider.nextRound(...Array.from({ length: 100 }, (_, word) => [`word${word} `, { pause: 50 }]).flat());
  await pane(0).getByTestId("chat-input").fill("Write");
  await page.keyboard.press("Enter");
  await pane(0).getByText("word20").waitFor();
  // count() doesn't wait, so it means something only because word20 has shown that the first pane
  // is writing. Two panes with one button between them prove that the idle one offers none.
  expect(await page.getByTestId("stop-button").count()).toBe(1);
  await pane(0).getByTestId("stop-button").click();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
});

it("asks before a command runs, also after the window was loaded anew, and takes one key", async () => {
  // The command writes 4, appends 2 and prints the file. "42" doesn't occur in the command's own
  // text, so finding it in the messages later proves that the command ran.
  provider.nextRound("I'll write it.", run("printf 4 > note; printf 2 >> note; cat note"));
  provider.nextRound("It is written.");
  await send("Write a note");
  const yes = page.getByTestId("permission-allow-once");
  await yes.waitFor();
  // The reload must not come before the reply is stored on disk. grep exits with 0 on a match and
  // with another status for no match or a missing folder, so the poll simply tries again. The
  // pattern starts after the apostrophe, so it matches however that character is stored.
  await expect.poll(() => spawnSync("grep", ["-rq", "ll write it", inProject(".vantre")]).status).toBe(0);
  await page.reload();
  await yes.waitFor();
  await yes.focus();
  await letKeysCount();
  await page.keyboard.press("Enter");
  await page.getByText("It is written.").waitFor();
  // Looking for the last request that offers tools passes over side requests that have none. If
  // there is no such request, the value is undefined and the expectation fails.
  expect(JSON.stringify(provider.requests.findLast(({ tools }) => tools.length > 0)?.messages)).toContain(
    "42",
  );
});

it("leaves the keyboard to who writes while a question for consent comes", async () => {
  provider.nextRound(run("echo one > note.txt"));
  provider.nextRound("Not done.");
  await send("Write a note");
  await page.getByTestId("permission-allow-once").and(focused()).waitFor();
  // The consent button has the focus at this point, yet the letters must arrive in the chat input
  // and not be lost or taken as an answer.
  await page.keyboard.type("wait");
  expect(await page.getByTestId("chat-input").textContent()).toBe("wait");
  await page.getByTestId("permission-deny").click();
  // Denying opens a field for the reason. The keys that follow need it to be focused first.
  await page.locator("input:focus, textarea:focus").waitFor();
  await page.keyboard.type("not this way");
  await page.keyboard.press("Enter");
  await page.getByText("Not done.").waitFor();
  expect(lastResult()).toContain("not this way");
});

it("warns of an agent's command, and marks its chat's tab without sounding for a question that was seen", async () => {
  // Counts tones instead of playing them. The replacement lives in the loaded page, so a reload in
  // this test would undo it.
  await page.evaluate(`
    window.notes = 0;
    OscillatorNode.prototype.start = () => notes++;
    OscillatorNode.prototype.stop = () => {};
  `);
  // The agent's request is recognised by its system prompt, so it doesn't depend on its place
  // among the queued rounds. The chat itself gets the SpawnAgent call from the queue.
  provider.whenever(({ system }) => system.includes("You are an agent"), [run("rm -rf /opt/no-such-folder")]);
  provider.nextRound({ call: "SpawnAgent", input: { name: "Tidy", prompt: "Tidy up" } });
  await send("Begin");
  await page.getByTestId("danger-auto-deny-countdown").waitFor();
  expect(await page.getByRole("button", { name: "Always allow" }).count()).toBe(0);
  await page.getByLabel("New chat").click();
  await page.getByRole("tab").first().getByRole("img", { name: "Needs you" }).waitFor();
  // The countdown was on screen before the user left for a new chat, so the tab is marked but no
  // tone may have been started.
  expect(await page.evaluate("notes")).toBe(0);
  // Whoever looks and goes again hasn't answered.
  await page.getByRole("tab").first().click();
  await page.getByTestId("danger-auto-deny-countdown").waitFor();
  await page.getByLabel("New chat").click();
  await page.getByRole("tab").first().locator("[data-status=attention]").waitFor();
});

/** The last tool result that the model got. Requests beside the turn, such as one for suggestions, have none. */
const lastResult = () =>
  provider.requests.flatMap(({ messages }) => messages.at(-1)?.results ?? []).at(-1)?.text;

it("answers questions with the keyboard alone, and keeps the answers through a reload", async () => {
  const options = ["Red", "Green"].map((label) => ({ label, description: `Like ${label}` }));
  provider.nextRound({
    call: "AskUserQuestion",
    input: {
      questions: [
        { question: "Which colour?", header: "Colour", multiSelect: false, options },
        { question: "Which others?", header: "Others", multiSelect: true, options },
      ],
    },
  });
  provider.nextRound("Green it is.");
  await send("Ask me");
  await page.getByTestId("question-option-0").and(focused()).waitFor();
  await letKeysCount();
  // Moves from Red to Green, and Enter then chooses it and leads on to the second question.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByText("Which others?").waitFor();
  // The first question is answered and the second is not. After the reload the second must be the
  // one shown, with the first answer kept for the final result.
  await page.reload();
  await page.getByTestId("question-option-0").and(focused()).waitFor();
  await letKeysCount();
  // In a question with several choices the first Enter picks the focused option, Red, and the
  // second sends. Red can thus come only from this question and Green only from the one before.
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");
  await page.getByText("Green it is.").waitFor();
  const answer = lastResult();
  expect(answer).toContain("Green");
  expect(answer).toContain("Red");
});

it("takes answers of several lines, and keeps what was begun through a reload", async () => {
  const options = ["Red", "Green", "Blue"].map((label) => ({ label, description: `Like ${label}` }));
  const questions = [{ question: "Which pages?" }, { question: "Which colour?", options }];
  // Besides what stands below it, the second question almost fills the chat.
  await page.setViewportSize({ width: 1100, height: 640 });
  provider.nextRound({ call: "AskUserQuestion", input: { questions } });
  provider.nextRound(run("echo one > note.txt"));
  provider.nextRound("Not done.");
  // Enter alone would submit, so lines are joined with Shift+Enter. The parameter hides the file's
  // own constant of the same name, and a single argument is just typed.
  const write = async (...lines: string[]) => {
    await page.keyboard.type(lines[0]);
    for (const line of lines.slice(1)) {
      await page.keyboard.press("Shift+Enter");
      await page.keyboard.type(line);
    }
  };
  await send("Ask me");
  await page.getByTestId("question-free-input").and(focused()).waitFor();
  await write("a.example", "b.example");
  await page.keyboard.press("Enter");
  await page.getByText("Which colour?").waitFor();
  await page.reload();
  await page.getByTestId("question-option-0").and(focused()).waitFor();
  await letKeysCount();
  // Going up from the first option reaches the answer in the user's own words, and Enter opens it
  // for typing.
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await write("Teal", "or so");
  await page.keyboard.press("Enter");

  await page.getByTestId("permission-deny").click();
  // The permission buttons belong to the next round, so the answers have reached the model by now.
  // They stand in the result with line breaks escaped as a backslash and an n, unlike the denial's
  // reason below, which has a real line break.
  expect(lastResult()).toMatch(/a\.example\\nb\.example.*Teal\\nor so/);
  // Whoever gives no reason after all is back at the question.
  await page.keyboard.press("Escape");
  await page.getByTestId("permission-deny").and(focused()).waitFor();
  await letKeysCount();
  await page.keyboard.press("Enter");
  await write("Not this", "but");
  // Leaves the reason half written and begins a second draft: " again" goes to the end of the sent
  // message "Ask me". The reload must then bring back both drafts, with the focus in the reason,
  // where " that" completes "but".
  await page.getByRole("button", { name: "Edit message" }).click();
  await write(" again");
  await page.reload();
  await page.getByRole("textbox").and(page.getByText("Ask me again")).waitFor();
  await page.getByTestId("denial-reason-input").and(focused()).waitFor();
  await write(" that");
  await page.keyboard.press("Enter");
  await page.getByText("Not done.").waitFor();
  expect(lastResult()).toContain("Not this\nbut that");
});

it("the question to which a click leads has the keyboard, with the answer that it has", async () => {
  const options = ["Red", "Green"].map((label) => ({ label }));
  const questions = [{ question: "Whose?" }, { question: "Which colour?", options }, { question: "Where?" }];
  provider.nextRound({ call: "AskUserQuestion", input: { questions } });
  provider.nextRound("All is clear.");
  await send("Ask me");
  const [back, next] = [page.getByTestId("question-back"), page.getByTestId("question-next")];
  await page.getByTestId("question-free-input").and(focused()).waitFor();
  await letKeysCount();
  // Goes past the first question without an answer, which is filled in later.
  await next.press("Enter");
  await next.and(focused()).waitFor();
  await page.getByTestId("question-option-1").click();
  await page.getByText("Where?").waitFor();
  await back.click();
  // The focus returns to Green, the option chosen before, and not to the first in the list.
  await page.getByTestId("question-option-1").and(focused()).waitFor();
  await back.click();
  await page.keyboard.type("Ann");
  await next.click();
  await next.click();
  await page.keyboard.type("Here");
  await back.click();
  await back.click();
  // The field has the focus with the cursor behind "Ann", so one more letter makes "Anna". Had the
  // text been replaced or the cursor been at the start, the final match would fail.
  await page.keyboard.type("a");
  await page.getByTestId("question-tab-2").click();
  await page.keyboard.press("Enter");
  await page.getByText("All is clear.").waitFor();
  expect(lastResult()).toMatch(/Anna.*Green.*Here/s);
});

it("keeps a question in view when the user goes on to a taller one, also after a reload", async () => {
  const options = ["Red", "Green", "Blue"].map((label) => ({ label, description: `Like ${label}` }));
  const questions = [{ question: "Whose?" }, { question: "Which colours?", multiSelect: true, options }];
  // The long text ahead of the question fills the list, so that its scroll position matters at
  // all.
  provider.nextRound(lines, { call: "AskUserQuestion", input: { questions } });
  provider.nextRound("All is clear.");
  await send("Ask me");
  const field = page.getByTestId("question-free-input").and(focused());
  await field.waitFor();
  await page.reload();
  await field.waitFor();
  await letKeysCount();
  await page.keyboard.type("Ann");
  await page.keyboard.press("Enter");
  await page.getByText("Which colours?").waitFor();
  await expect.poll(distance).toBeLessThan(20);

  await page.getByTestId("question-back").click();
  await list().hover();
  // Moves the list off its end, and the poll confirms it. Without this the next step would also
  // pass if the view merely stayed at the bottom.
  await page.mouse.wheel(0, -40);
  await expect.poll(distance).toBeGreaterThan(20);
  await page.getByTestId("question-next").click();
  // The lower edge on screen. If the list ends at 600 and the submit button at 580, the difference
  // is 20, and any value above zero means that the button lies above the list's lower edge.
  const end = (part: Locator) => part.evaluate((e) => e.getBoundingClientRect().bottom);
  await expect
    .poll(async () => (await end(list())) - (await end(page.getByTestId("question-submit"))))
    .toBeGreaterThan(0);
  // Space ticks Red without sending, so a single Enter is enough afterwards.
  await page.keyboard.press("Space");
  await page.keyboard.press("Enter");
  await page.getByText("All is clear.").waitFor();
  expect(lastResult()).toMatch(/Ann.*Red/s);
});

it("shows a question that is taller than the chat from its beginning, and the reply to its answer", async () => {
  const options = ["Red", "Green", "Blue", "Black"].map((label) => ({ label, description: `Like ${label}` }));
  await page.setViewportSize({ width: 1100, height: 540 });
  provider.nextRound({ call: "AskUserQuestion", input: { questions: [{ question: "Which?", options }] } });
  provider.nextRound(lines);
  await send("Ask me");
  await page.getByTestId("question-option-0").and(focused()).waitFor();
  const top = (part: Locator) => part.evaluate((e) => e.getBoundingClientRect().top);
  // The difference is negative if the question's first tab has been scrolled out above the list's
  // upper edge.
  expect((await top(page.getByTestId("question-tab-0"))) - (await top(list()))).toBeGreaterThanOrEqual(0);
  // The first key shows the rest, the second chooses and the third sends.
  for (let keys = 0; keys < 3; keys++) {
    await letKeysCount();
    await page.keyboard.press("Enter");
  }
  await page.getByText("Line 79.").waitFor();
  await expect.poll(distance).toBeLessThan(20);
  expect(lastResult()).toContain("Red");
});

it("shows the host's clock of a question in every window, until somebody touches it", async () => {
  await page.close();
  // The window from beforeEach has another mode and no time limit. It is closed here because the
  // variable is about to point to the new one, which afterEach then closes.
  await chatWindow.close();
  chatWindow = await openChatWindow(browser, {
    lastChosenPermissionMode: TAKES_THE_WHEEL,
    autoAnswerQuestionsTimeoutSeconds: 10,
  });
  ({ page, provider } = chatWindow);
  const options = ["Red", "Green"].map((label) => ({ label }));
  const question = { call: "AskUserQuestion", input: { questions: [{ question: "Which?", options }] } };
  const countdown = page.getByTestId("question-auto-answer-countdown");
  let ask = () => {};
  // A promise runs its function at once, so ask is already the real resolver when the round below
  // is queued. The reply stops after "Well." until ask is called.
  const until = new Promise<void>((resolve) => {
    ask = resolve;
  });
  provider.nextRound("Well.", { until }, question);
  provider.nextRound("As you like.");
  await send("Begin");
  await page.getByText("Well.").waitFor();
  // The user is writing before the question arrives, and this alone must keep the countdown from
  // running.
  await page.keyboard.type("No, no");
  // Then the host has stored it as well.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  ask();
  await page.getByTestId("question-option-1").waitFor();
  // Waiting for "detached" also succeeds at once if the countdown never appeared. The wait for the
  // option before it makes sure that the question is on screen.
  await countdown.waitFor({ state: "detached" });
  await page.getByTestId("question-option-1").click();
  await page.getByTestId("question-submit").click();
  await page.getByText("As you like.").waitFor();

  provider.nextRound(question);
  await send("Ask me");
  // Both controls are used and the tab is left and opened again. The question must still be there,
  // but without its countdown.
  await page.getByTestId("question-auto-answer-disable").click();
  await page.getByTestId("question-auto-answer-enable").click();
  await page.keyboard.press("Control+t");
  await page.getByRole("tab").first().click();
  await page.getByTestId("question-option-1").waitFor();
  await countdown.waitFor({ state: "detached" });
  provider.nextRound("Green it is.");
  await page.getByTestId("question-option-1").click();
  await page.getByTestId("question-submit").click();
  await page.getByText("Green it is.").waitFor();

  const other = await openWindow(browser, chatWindow.vantre.address);
  await other.getByText(basename(chatWindow.project.path), { exact: true }).click();
  await other.getByText("Green it is.").waitFor();
  provider.nextRound(question);
  await send("Once more");
  await countdown.waitFor();
  provider.nextRound("Red it is.");
  // With the first page gone, the countdown must go on in the other window, and the reply must
  // come although nobody clicks. The clock therefore can't live in the page that asked.
  await page.close();
  await other.getByTestId("question-auto-answer-countdown").waitFor();
  await other.getByText("Red it is.").waitFor();
  const { messages = [] } = provider.requests.findLast(({ tools }) => tools.length > 0) ?? {};
  expect(messages.flatMap(({ results }) => results).at(-1)?.text).toContain("Red");
});

it("shows what was asked in another window while the chat's tab was hidden", async () => {
  // A reply's last text can appear before its turn is over. The missing stop button shows that the
  // turn has ended, in whichever window is passed.
  const finished = (window: Page) => window.getByTestId("stop-button").waitFor({ state: "detached" });
  provider.nextRound("First answer.");
  await send("First question");
  await page.getByText("First answer.").waitFor();
  await finished(page);
  const other = await openWindow(browser, chatWindow.vantre.address);
  await other.getByText(basename(chatWindow.project.path), { exact: true }).click();
  await other.getByText("First answer.").waitFor();
  await page.keyboard.press("Control+t");
  // Makes sure that the first window no longer displays the chat before the second question is
  // asked elsewhere.
  await page.getByText("First answer.").waitFor({ state: "detached" });
  provider.nextRound("Second answer.");
  await other.getByTestId("chat-input").fill("Second question");
  await other.keyboard.press("Enter");
  await other.getByText("Second answer.").waitFor();
  await finished(other);
  // Closed before the reload, so the second answer can't reach the page through the window in
  // which it was asked.
  await other.close();
  await page.reload();
  await page.getByRole("tab").first().locator("[data-status=done]").waitFor();
  await page.getByRole("tab").first().click();
  await page.getByText("Second answer.").waitFor();
});

it("marks the tab of a chat whose reply a reload has broken off", async () => {
  // This test never creates the file, so the command is still waiting when the reload comes.
  provider.nextRound(run(waitsForFile("go")));
  await send("Run it");
  await page.getByTestId("permission-allow-once").click();
  await page.getByRole("tab").first().locator("[data-status=generating]").waitFor();
  await page.keyboard.press("Control+t");
  await page.getByRole("tab").nth(1).waitFor();
  await page.reload();
  await page.getByRole("tab").first().locator("[data-status=error]").waitFor();
  await page.getByRole("tab").first().click();
  await page.getByText("closed or reloaded before this reply was complete").waitFor();
});

it("shows what a command prints while it runs", async () => {
  provider.nextRound(run(`echo first; ${waitsForFile("go")}; echo second`));
  provider.nextRound("It ran.");
  await send("Run it");
  await page.getByTestId("permission-allow-once").click();
  await page.getByRole("button", { name: "Bash Try it" }).click();
  const output = page.locator("pre").filter({ has: page.getByText("Live") });
  await output.filter({ hasText: "first" }).waitFor();
  // "first" is visible while the command still waits for the file, so the output was shown before
  // the command ended. An empty file is enough to let it go on.
  expect(await output.textContent()).not.toContain("second");
  await writeFile(inProject("go"), "");
  await page.getByText("It ran.").waitFor();
});

it("tells what went wrong, and goes on from there", async () => {
  provider.nextRound({ refuse: 401, message: "Incorrect API key provided" });
  await send("Hello");
  await page.getByText("Not authenticated with Practice (401)").waitFor();
  // Queued before the click, because Continue asks the model again without a new message.
  provider.nextRound("Here I am.");
  await page.getByRole("button", { name: "Continue" }).click();
  await page.getByText("Here I am.").waitFor();
});

it("stays at the newest line, unless the user reads further up", async () => {
  let goOn = () => {};
  const until = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // Holds the reply after the first 80 lines, so that the user can scroll up in the middle of it.
  // The Glob call at the end leads to a further round, "The end.".
  provider.nextRound(lines, { until }, `\n\n${lines}`, { call: "Glob", input: { pattern: "*" } });
  provider.nextRound("The end.");
  await send("Write a lot");
  await page.getByText("Line 79.").waitFor();
  await expect.poll(distance).toBeLessThan(20);
  // Wheel events go to what lies under the pointer, so it has to be over the list.
  await list().hover();
  await page.mouse.wheel(0, -600);
  await expect.poll(distance).toBeGreaterThan(500);
  await send("And a last line");
  await page.getByText("Sending…").waitFor();
  goOn();
  await page.getByText("The end.").waitFor();
  // The view was more than 500 from the end, and 80 more lines have come in below it since. A view
  // that stayed put is now further away than before, while one that followed the reply or the sent
  // message would be near 0.
  expect(await distance()).toBeGreaterThan(600);
});
