/*
 * Checks what the agent's requests tell the model, with a scripted provider that plays the model
 * and records what it is sent. A test opens a chat, queues the replies as rounds, types as the
 * user would and then reads `agentRequests()`: what was said, called and answered has to be there
 * in order, and a piece of news once. Each agent request uses up one round, so a round's index is
 * also that of its request. `open` replaces `chat` and `page`, and has to run before the helpers
 * that use them.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { PermissionMode } from "../contract";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import type { Part, SeenMessage } from "./support/provider/script";
import { connectClient } from "./support/socketClient";
import { waitsForFile } from "./support/toolSteps";
import { launchBrowser } from "./support/vantre";

let browser: Browser;
let chat: ChatWindow;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterEach(() => chat?.close());
afterAll(() => browser?.close());

async function open(lastChosenPermissionMode: PermissionMode, window?: number): Promise<void> {
  chat = await openChatWindow(browser, { lastChosenPermissionMode }, undefined, window);
  ({ page } = chat);
}

const read = (file_path: string): Part => ({ call: "Read", input: { file_path } });
const bash = (command: string): Part => ({ call: "Bash", input: { command, description: "Look" } });
const edit = (old_string: string, new_string: string): Part => ({
  call: "Edit",
  input: { file_path: "a.ts", old_string, new_string, what: "Rename", why: "Asked" },
});
/**
 * Requests without tools, such as the one for a chat's title, don't count here. Index 0 is thus
 * the agent's first request in the chat, and request n comes after n rounds.
 */
const agentRequests = () => chat.provider.requests.filter(({ tools }) => tools.length > 0);

/** One turn: the user asks, answers what the agent asks, and reads the last words. */
async function turn(text: string, rounds: Part[][], ...answers: ("Yes" | { no: string })[]): Promise<void> {
  // The rounds have to be queued before Enter is pressed, since the agent may ask for the first
  // one at once.
  for (const round of rounds) chat.provider.nextRound(...round);
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  await page.getByTestId("chat-input").click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
  // Takes one answer for each question, in the order they come up. One too many would wait for a
  // button that doesn't show; one too few would leave the turn standing, with its last words
  // unsaid.
  for (const answer of answers)
    if (answer === "Yes") await page.getByTestId("permission-allow-once").click();
    else {
      await page.getByTestId("permission-deny").click();
      await page.keyboard.type(answer.no);
      await page.keyboard.press("Enter");
    }
  // The last part of the last round has to be a plain text. A call would become "[object Object]"
  // here, which no page shows.
  await page.getByText(String(rounds.at(-1)?.at(-1)), { exact: true }).waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
}

/** What the model said and called, in its order, as one request tells it. */
const deeds = (messages: SeenMessage[]) =>
  messages
    .filter(({ role }) => role === "assistant")
    .map(({ text, calls }) => [text.trim(), ...calls.map(({ name, input }) => [name, input])]);
const played = (rounds: Part[][]) =>
  rounds.map((parts) => [
    parts.filter((part) => typeof part === "string").join(""),
    ...parts.flatMap((part) => (typeof part === "object" && "call" in part ? [[part.call, part.input]] : [])),
  ]);

it("tells the model each earlier turn as it was, and no more of it changes once two turns have passed", async () => {
  await open(PermissionMode.AskBeforeEdits);
  const file = join(chat.project.path, "a.ts");
  // Ten lines of 25 characters, fifty of 27 and the last one of 25 make 1,625 bytes in 61 lines,
  // which the shortened result further down gives as "2 KB, 61 lines".
  const lines = Array.from({ length: 60 }, (_, index) => `export const value${index} = ${index};\n`).join("");
  await writeFile(file, `${lines}export const end = true;\n`);
  // The answers stand for the calls that ask. In the first turn the edit of "const finish" fails
  // without a question, so two answers serve the next edit and the grep. In the third, denying the
  // edit also drops the `npm test` beside it, so one is enough.
  const turns: Parameters<typeof turn>[] = [
    [
      "Rename end",
      [
        ["I'll look.", read("a.ts")],
        [edit("const finish", "const done")],
        ["It has another name.", edit("const end", "const done"), bash("grep -c done a.ts")],
        ["Renamed."],
      ],
      "Yes",
      "Yes",
    ],
    ["How many values are there?", [["There are 60."]]],
    [
      "Rename value7 as well",
      [[edit("const value7 ", "const seven "), bash("npm test")], ["Which name would you like?"]],
      { no: "Use lucky." },
    ],
    [
      "Just do it",
      [[read("a.ts"), bash("ls")], [edit("const value7 ", "const lucky ")], ["It is lucky."]],
      "Yes",
      "Yes",
    ],
    ["I took that back. What holds it now?", [[bash("grep -n value7 a.ts")], ["It is value7."]], "Yes"],
    ["Thank you", [["You're welcome."]]],
  ];
  const rounds: Part[][] = [];
  // Holds the index of the request that opens each turn. Turns of 4, 1, 2, 3, 2 and 1 rounds make
  // it 0, 4, 5, 7, 10 and 12.
  const firstOfTurn: number[] = [];
  for (const [text, ...rest] of turns) {
    // Before this turn the user takes the edits back by hand. The old name has to be in the file
    // again before the message goes, or the grep of that turn could miss it.
    if (text.startsWith("I took")) {
      await page.getByRole("button", { name: /^Review (\+|Accepted)/ }).click();
      const review = page.getByRole("region", { name: "Review changes file list" });
      await review.getByRole("button", { name: "Revert All" }).click();
      await review.getByRole("button", { name: "Revert 1 file" }).click();
      await page.getByRole("tab").first().click();
      await expect.poll(() => readFile(file, "utf8")).toContain("const value7 ");
    }
    firstOfTurn.push(agentRequests().length);
    rounds.push(...rest[0]);
    await turn(text, ...rest);
  }
  expect(await readFile(file, "utf8")).toContain("const value7 ");

  const requests = agentRequests();
  expect(requests).toHaveLength(rounds.length);
  // Request n has to retell exactly the n rounds before it: request 4, which opens the second
  // turn, holds rounds 0 to 3.
  for (const [index, { messages }] of requests.entries())
    expect(deeds(messages)).toEqual(played(rounds.slice(0, index)));

  const results = requests.map(({ messages }) => messages.flatMap((message) => message.results));
  const last = results.at(-1)?.map(({ text }) => text) ?? [];
  expect(last).toEqual([
    "[Read: a.ts — re-read before editing; not shown: 2 KB, 61 lines omitted]",
    expect.stringMatching(/^The old text isn't in the file/),
    "Edited a.ts.",
    expect.stringMatching(/^1\n?$/),
    "The user denied this call: Use lucky.",
    "Not run, since the user denied an earlier call in the same reply.",
    expect.stringMatching(/^\[Read: a\.ts — /),
    expect.stringMatching(/^a\.ts\n?$/),
    "Edited a.ts.",
    expect.stringMatching(/^8:export const value7 = 7;\n?$/),
  ]);
  const words = requests.at(-1)?.messages.flatMap(({ texts }) => texts);
  expect(words?.filter((text) => text.includes("taken back your changes"))).toHaveLength(1);

  // A request begins with all that the one before held, but for the last two turns.
  const wire = requests.map(({ body }) =>
    (body.messages as unknown[]).map((message) => JSON.stringify(message)),
  );
  // For `now` = 2, the opening request of turn 0 sets the length, and requests 4 and 5 have to be
  // the same to the letter up to there. What came after the question of two turns ago may still be
  // shortened.
  for (let now = 2; now < turns.length; now++) {
    const asked = requests[firstOfTurn[now - 2]].messages.length;
    const [before, after] = [wire[firstOfTurn[now] - 1], wire[firstOfTurn[now]]];
    expect(after.slice(0, asked)).toEqual(before.slice(0, asked));
  }
});

it("knows the user's rules, what was decided and what was found over two summaries", {
  timeout: 120_000,
}, async () => {
  await open(PermissionMode.EverythingYes, 32_000);
  const names = Array.from({ length: 13 }, (_, index) => `part-${index}.txt`);
  // The key stands between two blocks of 6,000 characters, so the thirteen files come to about
  // 156,000. That has to be enough to bring about at least two summaries in this window.
  for (const [index, name] of names.entries())
    await writeFile(
      join(chat.project.path, name),
      `${"Some words.\n".repeat(500)}key-${index}\n${"More words.\n".repeat(500)}`,
    );
  // It writes down what it can read, and nothing else.
  const written: string[] = [];
  // Plays the model that summarises, and names the keys and decisions found in its request, each
  // once. A later summary can name an early key only if that request still carries it, as output
  // or within the summary before.
  chat.provider.whenever(
    ({ system }) => system.startsWith("You summarise the work"),
    ({ messages }) => {
      const found = JSON.stringify(messages).match(/key-\d+|Decided: \w+/g);
      written.push([...new Set(found)].join(", "));
      return [`What is known: ${written.at(-1)}`];
    },
  );
  // `to` itself is left out: part 0 and `reading(1, 8)` make the eight files of the first turn,
  // and `reading(8, 13)` the other five.
  const reading = (from: number, to: number): Part[][] =>
    names.slice(from, to).map((name) => [bash(`cat ${name}`)]);
  await turn("Never touch CHANGELOG.md. Find the keys.", [
    ["Decided: tabs.", bash(`cat ${names[0]}`)],
    ...reading(1, 8),
    ["Eight of them."],
  ]);
  await turn("Find the others, in French", [...reading(8, 13), ["All of them."]]);
  await turn("Which are they?", [["I know them all."]]);

  expect(written.length).toBeGreaterThan(1);
  const last =
    agentRequests()
      .at(-1)
      ?.messages.flatMap(({ text, results }) => [text, ...results.map((result) => result.text)])
      .join() ?? "";
  // The pattern above picks up keys and decisions, but not the user's sentences. Those can reach
  // the last request only if the program carries them over itself.
  for (const known of [
    "Never touch CHANGELOG.md.",
    "Find the others, in French",
    "Decided: tabs",
    ...names.map((_, index) => `key-${index}`),
  ])
    expect(last).toContain(known);
  // The one summary was made in passing: no turn begins with another.
  expect(last.match(/<conversation_summary>/g)).toHaveLength(1);
});

it("reads what the user wrote beside an open question together with its answer", async () => {
  await open(PermissionMode.AskBeforeEdits);
  await writeFile(join(chat.project.path, "a.ts"), "const end = 1;\n");
  // Plays the turn by hand, since `turn` has no way to send a second message while a question
  // stands.
  chat.provider.nextRound(edit("end", "done"));
  chat.provider.nextRound("As you say.");
  await page.getByTestId("chat-input").click();
  await page.keyboard.type("Rename it");
  await page.keyboard.press("Enter");
  await page.getByTestId("permission-deny").waitFor();
  await page.getByTestId("chat-input").click();
  await page.keyboard.type("It must stay short");
  await page.keyboard.press("Enter");
  await page.getByRole("tabpanel").getByText("It must stay short").waitFor();
  await page.getByTestId("permission-deny").click();
  await page.keyboard.press("Enter");
  await page.getByText("As you say.").waitFor();
  // The last message of the second request has to hold both the denial and the remark. A remark
  // sent as a message of its own would leave one of them missing here.
  const { results, texts } = agentRequests()[1].messages.at(-1) as SeenMessage;
  expect(results[0].text).toMatch(/^The user denied this call/);
  expect(texts.join()).toContain("It must stay short");
});

it("learns within a turn that a background command has ended, and isn't told twice", async () => {
  await open(PermissionMode.EverythingYes);
  const client = await connectClient(chat.vantre.address);
  client.on("task:status-changed", ({ task }) => {
    if (task.status === "completed") void writeFile(join(chat.project.path, "noted"), "");
  });
  // Two files keep the order. The background command waits for "begun", which the second round's
  // command makes; that one waits for "noted", which is written when the task is reported as
  // completed. The task thus ends while the second round is at work.
  const command = `${waitsForFile("begun")}; echo built`;
  await turn("Build it", [
    [{ call: "Bash", input: { command, description: "Build", background: true } }],
    [bash(`touch begun; ${waitsForFile("noted")}`)],
    ["It is built."],
  ]);
  client.close();
  await turn("Thanks", [["Any time."]]);
  const told = agentRequests().map(({ messages }) =>
    messages.flatMap(({ results, texts }) => [...results.map(({ text }) => text), ...texts]),
  );
  const news = told.map(
    (texts) => texts.filter((text) => /<task-notification>[\s\S]*built/.test(text)).length,
  );
  // Request 0 is left out, and request 1 may hold any number. Request 2 has to bring the news
  // within the turn, and request 3, which retells it, must not add a second piece.
  expect(news.slice(1)).toEqual([expect.any(Number), 1, 1]);
});

it("learns once that the user stopped it while it was thinking, and still has what it had read", async () => {
  await open(PermissionMode.EverythingYes);
  const text = "export const value = 1;\n".repeat(60);
  await writeFile(join(chat.project.path, "a.ts"), text);
  await turn("Read it", [[read("a.ts")], ["Read."]]);
  // A reply that never comes gives the test time to press the stop button. The third request is
  // this one, after the two of "Read it".
  chat.provider.nextRound({ silence: true });
  await page.getByTestId("chat-input").click();
  await page.keyboard.type("Explain it");
  await page.keyboard.press("Enter");
  await expect.poll(() => agentRequests().length).toBe(3);
  await page.getByTestId("stop-button").click();
  await turn("Go on", [["It's sixty values."]]);
  await turn("Thanks", [["You're welcome."]]);
  const [after, last] = agentRequests().slice(-2);
  // The stopped turn must not cost the model the file's text: the first result still holds the
  // code itself, not a line that says it was left out.
  expect(after.messages.flatMap(({ results }) => results)[0].text).toContain("export const value = 1;");
  for (const { messages } of [after, last])
    expect(
      messages.flatMap(({ texts }) => texts).filter((one) => one.includes("stopped by the user")),
    ).toHaveLength(1);
});

it("goes on after a reload with all that it had read, in a chat that then gets its title", async () => {
  await open(PermissionMode.EverythingYes);
  const names = [..."abcdef"].map((name) => `${name}.txt`);
  for (const name of names) {
    await writeFile(join(chat.project.path, name), `${name} holds this.\n`.repeat(20));
    chat.provider.nextRound(read(name));
  }
  // The title is asked for without tools and at no fixed point among the rounds, so a rule answers
  // it instead of a place in the queue.
  chat.provider.whenever(({ tools }) => !tools.length, ["Six small files"]);
  chat.provider.nextRound({ silence: true });
  await page.getByTestId("chat-input").click();
  await page.keyboard.type("Compare them");
  await page.keyboard.press("Enter");
  // Six reads and the silent round make seven requests. The page is then reloaded in the middle of
  // a turn, with six results that have to outlast it.
  await expect.poll(() => agentRequests().length).toBe(names.length + 1);
  await page.reload();
  await page.getByText("Compare them").last().waitFor();
  await turn("Go on", [["They are alike."]]);
  const [last] = agentRequests().slice(-1);
  expect(last.messages.flatMap(({ results }) => results.map(({ text }) => text))).toEqual(
    names.map((name) => expect.stringContaining(`${name} holds this.`)),
  );
  await page.getByRole("tab", { name: "Six small files" }).waitFor();
});
