/*
 * Drives a window and its host through turns that are cut short, then compares three accounts of
 * what happened: the project's files, the reply on the screen, and the messages in the model's
 * next request. Rounds are queued with the scripted provider before the prompt or click that uses
 * them up, so that order matters. The table-driven test brings a turn to a chosen step, breaks it
 * off in a chosen way and asks a follow-up question, whose request shows what the model was told.
 * The later tests follow single cases further. The browser is shared, but testbed and project are
 * new for each test.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import { addPracticeModel } from "./support/practiceModel";
import type { Part } from "./support/provider/script";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, makeFolder, openProject, openWindow } from "./support/vantre";

// Whatever cuts a turn short, the disk, the screen and the next request agree about what has happened.

let browser: Browser;
let testbed: Testbed;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
// The testbed must be assigned before the file is written, because at() takes the project folder
// from it.
beforeEach(async () => {
  testbed = await openTestbed({ opensProject: true });
  await addPracticeModel(testbed.client);
  await writeFile(at("a.txt"), BEFORE);
});
// The window goes before its host. The optional call covers a test that failed before open() had
// made a page.
afterEach(async () => {
  await page?.close();
  await testbed.close();
});

const BEFORE = "one\ntwo\nthree\nfour\n";
/**
 * Differs from BEFORE in the second line alone, which is what EDIT does to the file.
 */
const EDITED = "one\n2\nthree\nfour\n";
/**
 * A function and not a fixed path, since each test has a project folder of its own.
 */
const at = (name: string) => join(testbed.project.path, name);
/**
 * A file that can't be read counts as null, so "was never written" can be compared like any other
 * content.
 */
const onDisk = (name: string) => readFile(at(name), "utf8").catch(() => null);
/**
 * The first reply on the page, which stays the one that was cut short even after the follow-up has
 * been answered.
 */
const reply = () => page.locator('[data-component="ResponseContentDisplay"]').first();
/**
 * Requests that offer no tools are passed over, so a side request without tools can't be taken for
 * the turn's own. With no such request yet the list is empty, and the waiting callers simply try
 * again.
 */
const lastRequest = () => testbed.provider.requests.findLast(({ tools }) => tools.length > 0)?.messages ?? [];

/**
 * The permission mode has to be stored before the window opens, as the window is to start with it.
 * The client is closed after that, which leaves the window as the one that talks to the host for
 * the test.
 */
async function open(lastChosenPermissionMode: PermissionMode): Promise<void> {
  await testbed.client.request("store:set", "preferences", { lastChosenPermissionMode });
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
}

async function send(text: string): Promise<void> {
  // While the stop button is there a turn is still running. Waiting for it to go makes the text
  // start a new turn.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  await page.getByTestId("chat-input").click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
}

/** each call of the model's last request, with its result */
function toldCalls(): [string, string | undefined][] {
  // Calls and results can sit in different messages, so they are gathered separately and paired by
  // id. A call without a result gives undefined, which fails the comparisons below: the model must
  // not be left with an unanswered call.
  const results = lastRequest().flatMap((message) => message.results);
  return lastRequest()
    .flatMap(({ calls }) => calls)
    .map(({ id, name }) => [name, results.find((result) => result.id === id)?.text]);
}

const READ: Part = { call: "Read", input: { file_path: "a.txt" } };
const EDIT: Part = {
  call: "Edit",
  input: { file_path: "a.txt", old_string: "two", new_string: "2", what: "Count in figures", why: "Asked" },
};
const bash = (command: string): Part => ({ call: "Bash", input: { command, description: "Migrate" } });
/**
 * The shell turns $? into 0, so MIGRATED-0 can come from the output but not from the command's own
 * text. The log is appended to, so a second run would leave two lines. The long sleep keeps the
 * command running until something breaks it off.
 */
const COMMAND = bash("echo MIGRATED-$?; echo m >> log; sleep 600");

const STEPS = ["read", "edit", "question", "command"] as const;
type Step = (typeof STEPS)[number];

/** Begins the turn, and comes back as soon as the host has got so far. */
async function runUntil(step: Step): Promise<void> {
  const { provider } = testbed;
  // The step's place in STEPS decides how many rounds are queued: "read" gives one and "edit" two.
  // "question" gives three, and so does "command", whose slice(0, 4) runs past the end of the
  // list. Those two differ only in whether the question is answered.
  const rounds = [READ, EDIT, COMMAND].slice(0, STEPS.indexOf(step) + 1);
  for (const round of rounds) provider.nextRound(round);
  const isAsking = rounds.includes(COMMAND);
  // With no question to hold the turn, a silent round does it: the model is asked again after the
  // last tool and doesn't answer.
  if (!isAsking) provider.nextRound({ silence: true });
  await send("Migrate it");
  if (!isAsking)
    return vi.waitFor(() => expect(toldCalls()).toHaveLength(rounds.length), {
      interval: 2,
      timeout: 30_000,
    });
  await page.getByTestId("permission-allow-once").waitFor();
  if (step === "question") return;
  await page.getByTestId("permission-allow-once").click();
  // The log proves that the command has started, and the line count below that its output has
  // reached the screen. Cutting in before both would make the expected MIGRATED-0 a matter of
  // luck.
  await vi.waitFor(async () => expect(await onDisk("log")).toBe("m\n"));
  await reply().getByText("1 line", { exact: true }).last().waitFor();
}

const WAYS = {
  reload: () => page.reload(),
  Stop: () => page.getByTestId("stop-button").click(),
  No: async () => {
    // A denial lets the turn go on, so the model's next words must be ready before the click.
    // Enter then sends the denial off without a reason.
    testbed.provider.nextRound("As you wish.");
    await page.getByTestId("permission-deny").click();
    await page.keyboard.press("Enter");
    await page.getByText("As you wish.").waitFor();
  },
  kill: async () => {
    // The host gets no chance to save anything on its way out, so what the new window shows must
    // have been on the disk already. The address is read after the restart.
    await testbed.restart("SIGKILL");
    testbed.client.close();
    await page.close();
    page = await openWindow(browser, testbed.vantre.address);
  },
};

/**
 * The last column is what the model must read as the Bash call's result. Where it's left out, the
 * turn never got to the command. The s flag lets the dot cross lines, since the note and the
 * output stand on different ones. "No" fits the question alone, as nothing else can be denied.
 */
const CASES: [way: keyof typeof WAYS, Step, footnote: RegExp, command?: RegExp][] = [
  ["reload", "read", /INTERRUPTED/],
  ["reload", "edit", /INTERRUPTED/],
  ["reload", "question", /WAITING FOR YOU/, /message that follows may be their answer/],
  ["reload", "command", /INTERRUPTED/, /Broken off.*MIGRATED-0/s],
  ["Stop", "read", /STOPPED/],
  ["Stop", "edit", /STOPPED/],
  ["Stop", "question", /STOPPED/, /message that follows may be their answer/],
  ["Stop", "command", /STOPPED/, /Stopped by the user.*MIGRATED-0/s],
  ["No", "question", /COMPLETED/, /denied this call/],
  ["kill", "read", /INTERRUPTED/],
  ["kill", "edit", /INTERRUPTED/],
  ["kill", "question", /WAITING FOR YOU/, /message that follows may be their answer/],
  ["kill", "command", /INTERRUPTED/, /Broken off.*MIGRATED-0/s],
];

it.each(CASES)("%s at the %s", async (way, step, footnote, command) => {
  await open(PermissionMode.EditFreely);
  await runUntil(step);
  await WAYS[way]();
  // The footnote shows that the window has taken in the cut. Sending earlier could mix the
  // follow-up with the old turn.
  await page.getByTestId("response-summary").filter({ hasText: footnote }).waitFor();

  testbed.provider.nextRound("That is what I did.");
  await send("What did you do?");
  await page.getByText("That is what I did.").waitFor();

  const hasEdited = step !== "read";
  expect(await onDisk("a.txt")).toBe(hasEdited ? EDITED : BEFORE);
  // Exactly one "m" also rules out that the command was run again after a reload or a restart.
  expect(await onDisk("log")).toBe(step === "command" ? "m\n" : null);

  const shown = await reply().innerText();
  if (way !== "No") expect(shown).toMatch(/Read\W+a\.txt/);
  expect(/Count in figures|Edit\W+a\.txt/.test(shown)).toBe(hasEdited);
  expect(/Migrate\s+(Stopped|Denied)/.test(shown)).toBe(command !== undefined);
  // A finished reply must not keep a spinner, a waiting step or an open question.
  expect(
    await reply()
      .locator('[data-state="executing"], [data-state="queued"], [data-testid="permission-modal"]')
      .count(),
  ).toBe(0);

  // The list is compared whole, so a call that is lost, doubled or out of order fails as well as a
  // wrong result.
  expect(toldCalls()).toEqual([
    ["Read", expect.any(String)],
    ...(hasEdited ? [["Edit", "Edited a.txt."]] : []),
    ...(command ? [["Bash", expect.stringMatching(command)]] : []),
  ]);
  expect(lastRequest()[0].text).toContain("Migrate it");
});

it("gives the model a call that was approved after a reload, with its output as the result", async () => {
  await open(PermissionMode.ConfirmAll);
  testbed.provider.nextRound("I will run it.", bash("echo MIGRATED-$?"));
  await send("Migrate it");
  await page.getByTestId("permission-allow-once").waitFor();
  await page.reload();
  testbed.provider.nextRound("It ran.");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("It ran.").waitFor();
  expect(toldCalls()).toEqual([["Bash", expect.stringContaining("MIGRATED-0")]]);
  // The output belongs in the call's result. Found in a message's text, it would mean that the
  // host had retold it in words.
  expect(
    lastRequest()
      .map(({ text }) => text)
      .join(),
  ).not.toContain("MIGRATED-0");
});

it("keeps a question open while the window shows another project", async () => {
  await open(PermissionMode.ConfirmAll);
  testbed.provider.nextRound("I will run it.", bash("echo MIGRATED-$?"));
  await send("Migrate it");
  await page.getByTestId("permission-allow-once").waitFor();
  const other = await makeFolder();
  // Goes to the other project and then back, so the question must outlive the window's absence.
  for (const path of [other.path, testbed.project.path]) {
    await page.getByRole("button", { name: "Vantre" }).first().click();
    await page.getByRole("menuitem", { name: "Switch project…" }).click();
    await openProject(page, path);
  }
  testbed.provider.nextRound("It ran.");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("It ran.").waitFor();
  expect(toldCalls()).toEqual([["Bash", expect.stringContaining("MIGRATED-0")]]);
  await other.remove();
});

it("stops a command that was approved after a reload", async () => {
  await open(PermissionMode.EditFreely);
  await runUntil("question");
  await page.reload();
  await page.getByTestId("permission-allow-once").click();
  // Stopping before the log is written might hit a command that hadn't begun, which is a different
  // case.
  await vi.waitFor(async () => expect(await onDisk("log")).toBe("m\n"));
  await page.getByTestId("stop-button").click();
  await page.getByText("STOPPED AFTER").waitFor();
  testbed.provider.nextRound("Half of it.");
  await send("What did you do?");
  await page.getByText("Half of it.").waitFor();
  expect(toldCalls().at(-1)).toEqual(["Bash", expect.stringContaining("Stopped by the user")]);
});

it("leaves the user's own line alone, whether an edit is denied or reverted", async () => {
  await open(PermissionMode.AskBeforeEdits);
  const { provider } = testbed;
  for (const round of [READ, EDIT, "Left it."]) provider.nextRound(round);
  await send("Count");
  await page.getByTestId("permission-deny").waitFor();
  // The user's line is added while the question is open, so denying the edit must not put back an
  // older copy of the file.
  await writeFile(at("a.txt"), `${BEFORE}mine\n`);
  await page.getByTestId("permission-deny").click();
  await page.keyboard.press("Enter");
  await page.getByText("Left it.").waitFor();
  await page.getByText("Not written: You said no.").waitFor();
  const pill = page.getByRole("button", { name: /^Review (\+|Accepted)/ });
  // A denied edit has changed nothing, so there must be nothing to look through or revert.
  expect(await pill.count()).toBe(0);

  for (const round of [READ, EDIT, "Changed it."]) provider.nextRound(round);
  await send("Now do");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Changed it.").waitFor();
  expect(JSON.stringify(lastRequest())).not.toContain("[File edited");
  // Two lines of the user's now follow the agent's edit. Reverting must turn "2" back into "two"
  // and keep "mine" and "more", so it can't simply restore the earlier file. Putting the change
  // back must spare them too.
  await writeFile(at("a.txt"), `${EDITED}mine\nmore\n`);
  await pill.hover();
  await page.getByRole("button", { name: "Revert All" }).click();
  await page.getByRole("button", { name: "Revert 1 file" }).click();
  await page.getByTestId("review-changes").getByText("Changes reverted").waitFor();
  expect(await onDisk("a.txt")).toBe(`${BEFORE}mine\nmore\n`);
  await page.getByTitle("Put back changes: a.txt").click();
  await vi.waitFor(async () => expect(await onDisk("a.txt")).toBe(`${EDITED}mine\nmore\n`));
  // The host's notes on a turn's calls go once the reply is stored.
  const chats = await readdir(at(".vantre/chats"), { recursive: true });
  // One chat leaves one matching path, its history. A path with "calls" in it would be a leftover.
  expect(chats.filter((path) => /history|calls/.test(path))).toEqual([expect.stringContaining("history")]);
});

it("keeps every message, and calls only a whole answer completed", async () => {
  await open(PermissionMode.EditFreely);
  const { provider } = testbed;
  provider.nextRound({ stop: "content_filter" });
  await send("first");
  await page.getByTestId("response-failure-continue").waitFor();
  // Two rounds for one message: the first is cut off by its length, and the request that carries
  // the answer on is refused. The turn must use up both, or the third message would meet the
  // refusal.
  provider.nextRound("Step 1 of 5: first do", { stop: "length" });
  provider.nextRound({ refuse: 402 });
  await send("second");
  // Counting from zero, nth(1) is the second such footnote, so the filtered first answer must be
  // called interrupted too.
  await page.getByTestId("response-summary").filter({ hasText: "INTERRUPTED" }).nth(1).waitFor();
  provider.nextRound("A whole answer.");
  await send("third");
  await page.getByText("COMPLETED IN").waitFor();
  expect(
    lastRequest()
      .map(({ text }) => text)
      .join(),
  ).toMatch(/first.*second.*Step 1 of 5.*third/s);

  // No round is queued for this, as the command is expected to be handled without the model. The
  // earlier answer must stay in view.
  await send("/rename Another title");
  await page.getByText("Session Rename").waitFor();
  expect(await page.getByText("A whole answer.").isVisible()).toBe(true);
});
