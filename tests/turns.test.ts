/*
 * Plays whole turns of the coding chat in a real browser page, with a scripted provider giving the
 * model's answers. The browser is shared by the tests, while each of them gets a fresh chat window
 * with its own project and provider. A test queues the rounds first and sends its message after
 * that, because a sent message begins to use them at once. It then waits for text on the page and
 * checks what the turn left behind: files, processes, the chat's history or the requests that the
 * provider recorded.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import { processesOf } from "./support/processes";
import type { ScriptedProvider } from "./support/provider";
import { waitsForFile } from "./support/toolSteps";
import { launchBrowser } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let project: ChatWindow["project"];
let provider: ScriptedProvider;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch in `beforeAll` fails, this still runs with `browser` unset; the `?.` keeps a
// second error from covering the first.
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser);
  // The parentheses are needed, since a statement that begins with a brace would be read as a
  // block.
  ({ page, project, provider } = chatWindow);
});
afterEach(() => chatWindow?.close());

/**
 * Resolves once Enter is pressed, not when the answer is there, so the tests wait for a text or a
 * button themselves.
 */
async function send(text: string): Promise<void> {
  await page.getByTestId("chat-input").fill(text);
  await page.getByTestId("chat-input").press("Enter");
}

it("reads, runs a command and edits in one turn", async () => {
  await writeFile(join(project.path, "a.js"), "export const a = 1;\n");
  // A tool call ends a round and its result goes out with the next request, so three calls and a
  // closing sentence take four rounds.
  provider.nextRound("I'll look.", { call: "Read", input: { file_path: "a.js" } });
  provider.nextRound({ call: "Bash", input: { command: "echo out", description: "Print" } });
  provider.nextRound({
    call: "Edit",
    input: { file_path: "a.js", old_string: "a = 1", new_string: "a = 2", what: "Change a", why: "Asked" },
  });
  provider.nextRound("Now a is 2.");
  await send("Make a 2");
  // The closing text belongs to the round after the Edit, so once it shows, the file on disk has
  // its final content.
  await page.getByText("Now a is 2.").waitFor();
  expect(await readFile(join(project.path, "a.js"), "utf8")).toBe("export const a = 2;\n");
});

it("stops in the middle of a command, and takes the next message", async () => {
  // The process id makes the command line unique: with id 4321 it is `sleep 71.4321`, which a test
  // run beside this one won't have started.
  const command = `sleep 71.${process.pid}`;
  provider.nextRound("Waiting.", { call: "Bash", input: { command, description: "Wait" } });
  await send("Wait");
  // Without this wait, Stop could come before the command exists, and the empty list below would
  // prove nothing.
  await vi.waitFor(() => expect(processesOf(command)).toHaveLength(1));
  await page.getByTestId("stop-button").click();
  await vi.waitFor(() => expect(processesOf(command)).toEqual([]));
  await page.getByTestId("stop-button").waitFor({ state: "detached" });

  provider.nextRound("Here again.");
  await send("Go on");
  await page.getByText("Here again.").waitFor();
});

it("gets over a lost connection and a full answer, also in mid-sentence, and waits for it no longer than the user", async () => {
  provider.nextRound({ breakOff: true });
  provider.nextRound("Sorry, here I am.");
  await send("Hello");
  await page.getByText("Sorry, here I am.").waitFor();

  // The two halves have to join without a blank or a break, or the whole sentence is never found
  // on the page.
  provider.nextRound("Half a sen", { breakOff: true });
  provider.nextRound("tence.");
  await send("And now?");
  await page.getByText("Half a sentence.").waitFor();

  provider.nextRound("Cut at the lim", { stop: "length" });
  provider.nextRound("it of its length.");
  await send("And in full?");
  await page.getByText("Cut at the limit of its length.").waitFor();

  // Nine broken answers outlast the seven attempts that the notice speaks of, so the connection
  // can't recover before Stop is clicked at the fourth.
  for (let answer = 0; answer < 9; answer++) provider.nextRound(`Part ${answer}. `, { breakOff: true });
  await send("And then?");
  await page.getByText("Connection interrupted — retrying (attempt 4/7)").waitFor();
  await page.getByTestId("stop-button").click();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
});

it("wakes its chat when a command in the background has ended, and leaves a begun message alone", async () => {
  provider.nextRound({
    call: "Bash",
    input: { command: `${waitsForFile("go")}; echo finished`, description: "Wait", background: true },
  });
  provider.nextRound("It runs.");
  // No message of the user's asks for this round; the end of the background command has to start
  // it.
  provider.nextRound("It has finished.");
  await send("Start it");
  await page.getByText("It runs.").waitFor();
  // The field isn't clicked again before either half is typed, so a focus lost to the woken turn
  // would show up as well as a lost text.
  await page.keyboard.type("Half a thou");
  await writeFile(join(project.path, "go"), "");
  await page.getByText("It has finished.").waitFor();
  await page.keyboard.type("ght");
  expect(await page.getByTestId("chat-input").innerText()).toBe("Half a thought");
  // The request for the chat's title may come last.
  const woken = provider.requests.findLast(({ tools }) => tools.length > 0);
  expect(woken?.messages.at(-1)?.text).toContain("<task-notification>");
});

it("shortens a conversation that has outgrown the model, and goes on", async () => {
  for (const name of ["a", "b", "c", "d"]) {
    // A line has 27 characters with its line break, so each file adds about 21,600 to the
    // conversation.
    await writeFile(join(project.path, name), `A long line of the file ${name}.\n`.repeat(800));
    provider.nextRound({ call: "Read", input: { file_path: name } });
  }
  provider.nextRound({
    refuse: 400,
    code: "context_length_exceeded",
    message: "Maximum context length exceeded",
  });
  provider.nextRound("I have read it.");
  await send("Read it");
  await page.getByText("I have read it.").waitFor();
  const sizes = provider.requests
    .filter(({ tools }) => tools.length > 0)
    .map(({ messages }) => JSON.stringify(messages).length);
  // Four requests are answered with a Read, the fifth is refused as too long and the sixth is its
  // shortened repetition. So `sizes[4]` is the refused one, and the next must be at least a fifth
  // smaller.
  expect(sizes).toHaveLength(6);
  expect(sizes[5]).toBeLessThan(sizes[4] * 0.8);
});

it("keeps the window's secret address out of the chat when a part of the window is missing", async () => {
  await page.route("**/codingAgent-*.js", (route) => route.fulfill({ status: 404 }));
  await page.reload();
  await send("Begin");
  await page.getByText("A part of this window couldn't be loaded.").waitFor();
  await page.getByRole("button", { name: "Continue" }).waitFor();
  const chats = join(project.path, ".vantre/chats");
  const [chat] = (await readdir(chats)).filter((name) => name.startsWith("chat-"));
  const history = () => readFile(join(chats, chat, "history.jsonl"), "utf8");
  // Polled before the check below, because a history that doesn't hold the error yet would pass
  // that check for nothing.
  await expect.poll(history).toContain("couldn't be loaded");
  expect(await history()).not.toContain(new URL(page.url()).pathname);

  await page.unroute("**/codingAgent-*.js");
  provider.nextRound("It goes on.");
  // The host has the page reload, which shows the same button until then.
  await Promise.all([page.waitForEvent("load"), page.getByRole("button", { name: "Reload" }).click()]);
  await page.getByRole("button", { name: "Continue" }).click();
  await page.getByText("It goes on.").waitFor();
});
