/*
 * Tests what a user reads in a chat window: links, commands, agents, folded messages, split panes,
 * searched and copied text. One browser serves all tests, while `beforeEach` opens a chat window
 * for each of them and `afterEach` closes it. A test queues what the provider will answer, sends a
 * message and then waits for the page to show the outcome, so the queue must be filled before the
 * message goes out. Tests that only need finished chats store them through a client instead and
 * ask the provider nothing.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import { connectClient } from "./support/socketClient";
import { storeChat } from "./support/storedChats";
import { openTestbed } from "./support/testbed";
import { waitsForFile } from "./support/toolSteps";
import { launchBrowser, openWindow } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
// `browser` is still unset if the launch failed; the `?.` keeps that from raising a second error
// here.
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser);
  page = chatWindow.page;
});
afterEach(() => chatWindow?.close());

/**
 * Paths are relative to the project of the current test's window. Missing folders are made and an
 * existing file is overwritten, which is how a picture changes while it is on show.
 */
const write = async (path: string, text: string) => {
  const file = join(chatWindow.project.path, path);
  await mkdir(join(file, ".."), { recursive: true });
  await writeFile(file, text);
};

/**
 * Returns once Enter is pressed, not when the reply has arrived, so callers wait for something
 * from the answer themselves.
 */
async function ask(answer: string): Promise<void> {
  chatWindow.provider.nextRound(answer);
  await page.getByTestId("chat-input").fill("Tell me");
  await page.keyboard.press("Enter");
}

/**
 * Keeps three backticks out of the template strings below, where each would need escaping.
 */
const FENCE = "```";

it("opens the project's files from a reply and from a file, and says when one isn't there", async () => {
  // The width is what tells one version of the picture from the next.
  const draw = (width: number) =>
    write("docs/a.svg", `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="40"/>`);
  // `naturalWidth` is the size of the loaded file, whatever the layout does with it, so it changes
  // only when the new picture is really there. The function runs in the page and can't see the
  // outer `width`, hence the argument.
  const showsDrawing = (width: number) =>
    page.waitForFunction(
      (width) => document.querySelector<HTMLImageElement>("img[alt=shot]")?.naturalWidth === width,
      width,
    );
  await write("README.md", "# Top\n\n[guide](docs/guide.md)");
  // Bears the same name as the file in the root. `../README.md` in the guide must lead to "Top",
  // and this one would show "Docs".
  await write("docs/README.md", "# Docs");
  // The 4000 paragraphs push "The end" far down, so it comes into view only if a link scrolls to
  // it.
  await write(
    "docs/guide.md",
    `# Guide\n\n[up](../README.md) [end](#the-end) ![shot](a.svg)\n\n${"Text\n\n".repeat(4000)}## The end`,
  );
  await draw(40);
  await write("coverage/index.html", "<h1>Covered</h1>");
  // Git ignores this folder, yet links into it must open.
  await write(".gitignore", "coverage");
  await write("LICENSE", "Ours");
  // The link in `coverage/notes.md` has to resolve beside that note and show "Theirs"; resolved
  // from the root it would show "Ours".
  await write("coverage/LICENSE", "Theirs");
  await write("coverage/notes.md", "[licence](LICENSE)");
  await ask(
    "[readme](README.md) [notes](coverage/notes.md) [coverage](coverage/index.html) [gone](src/gone.md) [last](docs/guide.md#the-end)",
  );
  const open = (name: string) => page.getByRole("link", { name, exact: true }).click();
  const heading = (name: string) => page.getByRole("heading", { name, exact: true });
  // The chat's tab bears the text of the message that `ask` sent.
  const goBack = () => page.getByRole("tab", { name: "Tell me" }).click();

  await open("gone");
  await page.getByText("Couldn't open gone.md").waitFor();
  // The chat's links stay within reach beside the opened page: `notes` is clicked next without
  // going back to the chat's tab.
  await open("coverage");
  const address = page.getByPlaceholder("Enter URL");
  await expect.poll(() => address.inputValue()).toContain("coverage/index.html");
  await open("notes");
  await open("licence");
  await page.getByText("Theirs").waitFor();
  await goBack();
  await open("readme");
  await heading("Top").waitFor();
  await open("guide");
  await heading("Guide").waitFor();
  await showsDrawing(40);
  // Overwrites the picture while the guide is open; the new one must appear without opening the
  // guide again.
  await draw(50);
  await showsDrawing(50);
  // Measures the position, since a heading can be in the document and still be far out of view.
  // Polling leaves time for the scroll.
  const showsEnd = () =>
    expect
      .poll(() => heading("The end").evaluate((element) => element.getBoundingClientRect().top))
      .toBeLessThan(720);
  await open("end");
  await showsEnd();
  // Leaves the guide at its top and in "Edit". The link to `#the-end` then has to bring back the
  // rendered text, scroll again and show the picture that was changed in between.
  await heading("Guide").scrollIntoViewIfNeeded();
  await page.getByRole("radio", { name: "Edit" }).click();
  await draw(60);
  await goBack();
  await open("last");
  await showsEnd();
  await showsDrawing(60);
  await open("up");
  await heading("Top").waitFor();
  // The guide and the README were each asked for twice. A link that opened another tab for a
  // document already open would raise this count.
  expect(await page.getByRole("tab").count()).toBe(5);
});

it("runs the command of a step as it was written", async () => {
  // The fence is indented by three spaces because it belongs to the list item, and just those
  // three must go. The line with "two" has five, so two remain. An `EOF` that kept its indent
  // would not end the here-document.
  await ask(
    `1. Write it:\n   ${FENCE}bash\n   cat > a.txt <<'EOF'\n   one\n     two\n   EOF\n   ${FENCE}\n2. Read it.`,
  );
  await page.getByRole("button", { name: ">_ Run" }).click();
  await page.getByRole("button", { name: ">_ Rerun" }).waitFor();
  // A file that isn't there yet reads as empty, so the poll goes on.
  const written = () => readFile(join(chatWindow.project.path, "a.txt"), "utf8").catch(() => "");
  await expect.poll(written, { timeout: 30_000 }).toBe("one\n  two\n");
});

it("shows an agent at work in its own tab", async () => {
  const { provider } = chatWindow;
  // The agent's command waits for the file `go`, so the test decides when the agent may end.
  const wait = { call: "Bash", input: { command: waitsForFile("go"), description: "Wait" } };
  const answers = [[wait], ["It went."]];
  // Chat and agent ask the same provider. The agent's requests are picked out by their content, so
  // they don't use up the rounds queued for the chat.
  provider.whenever(
    ({ system, messages }) => system.includes("You are an agent") && messages[0].text === "Work",
    () => answers.shift() ?? [],
  );
  // These go to the chat in order: it starts the agent, ends its turn, and speaks again once the
  // agent's result comes in.
  provider.nextRound({ call: "SpawnAgent", input: { name: "Helper", prompt: "Work", background: true } });
  provider.nextRound("It works.");
  provider.nextRound("All done.");
  await page.getByTestId("chat-input").fill("Start it");
  await page.keyboard.press("Enter");
  await page.getByText("It works.").waitFor();
  // Escape stops a reply, but not the agent that it left at work.
  await page.getByRole("button", { name: "Stop background subagents" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Open in Tab" }).click();
  const command = page.locator("[data-component='ChatMessages']").getByText("Wait", { exact: true });
  await command.waitFor();
  await page.getByRole("tab").first().click();
  await command.waitFor({ state: "hidden" });
  await page.getByRole("tab").nth(1).click();
  await command.waitFor();
  // By then the window has heard which chats have a turn; an agent has none.
  await page.evaluate(() => window.hostAPI.chatIsGenerating("any"));
  // Looks once instead of waiting, since a wait would also pass if the command had vanished and
  // come back.
  expect(await command.isVisible()).toBe(true);
  // The agent's tab was in front, and must be so again after the reload without a click.
  await page.reload();
  await command.waitFor();
  await page.getByRole("tab").first().click();
  await command.waitFor({ state: "hidden" });
  // The agent ends while its tab is in the background, and its last words must be there when the
  // tab is opened.
  await write("go", "");
  await page.getByText("All done.").waitFor();
  await page.getByRole("tab").nth(1).click();
  await page.getByText("It went.").waitFor();
});

it("folds a long message, and keeps its half-written edit while another chat is looked at", async () => {
  const log = Array.from({ length: 600 }, (_, line) => `Line ${line}`).join("\n");
  chatWindow.provider.nextRound("I see.");
  await page.getByTestId("chat-input").fill(log);
  await page.keyboard.press("Enter");
  await page.getByText("I see.").waitFor();
  const height = async () =>
    (await page.locator("[data-component='UserMessage']").boundingBox())?.height ?? 0;
  // Folded, 600 lines take less than 600 pixels; unfolded they must take over 6000, which is more
  // than 10 for each line.
  expect(await height()).toBeLessThan(600);
  await page.getByRole("button", { name: "Show more" }).click();
  await expect.poll(height).toBeGreaterThan(6000);
  const wayBack = page.getByRole("button", { name: "Go to the newest line" });
  await wayBack.click();
  await wayBack.waitFor({ state: "hidden" });

  await page.getByRole("button", { name: "Edit message" }).click();
  const editor = page.getByRole("textbox", { name: "Edit message text" });
  await editor.fill("Something else");
  // The editor leaves the document altogether here, so its text can't survive in the element
  // itself.
  await page.getByLabel("New chat").click();
  await editor.waitFor({ state: "detached" });
  await page.getByRole("tab").first().click();
  await expect.poll(() => editor.inputValue()).toBe("Something else");
  // Escape gives up the edit, and the message comes back folded.
  await editor.press("Escape");
  await page.getByRole("button", { name: "Show more" }).waitFor();
});

it("shows the messages of each chat that comes to the front, also when nobody clicked on its tab", async () => {
  // A window that begins with these chats has a tab for each.
  const { client, project, vantre, close } = await openTestbed({ opensProject: true });
  onTestFinished(close);
  await addPracticeModel(client);
  for (const title of ["One", "Two", "Three", "Four"])
    await storeChat(client, project.path, title, 2, {
      question: () => `Question ${title}`,
      answer: () => [{ type: "raw_text", content: `Answer ${title}` }],
    });
  client.close();
  // Hides the outer `page`: the steps below happen in the window of this testbed.
  const page = await openWindow(browser, vantre.address);
  onTestFinished(() => page.close());
  const tab = (name: string) => page.getByRole("tab", { name, exact: true });
  const pane = (index: number) => page.locator("[data-pane-id]").nth(index);
  const isRead = (index: number, name: string) => pane(index).getByText(`Answer ${name}`).waitFor();
  await tab("One").click();
  await page.getByTestId("split-pane-vertical").click();
  await pane(1).getByRole("tab").waitFor();

  await tab("One").click();
  await tab("Two").dragTo(pane(1), { targetPosition: { x: 200, y: 300 } });
  await isRead(1, "Two");
  await tab("One").dragTo(pane(1), { targetPosition: { x: 200, y: 300 } });
  await isRead(1, "One");
  // The first pane has lost "Two" and then "One", the tab that was clicked last. "Three" came to
  // the front by itself and must still show its messages.
  await isRead(0, "Three");
});

describe("with a browser that can search its pages", () => {
  // The one that comes with the packages finds no words, in no page.
  needsProgram("chromium");

  it("has the words of all messages on the page", async () => {
    const client = await connectClient(chatWindow.vantre.address);
    // Questions and answers share the count of 400, so their numbers run from 0 to 199.
    await storeChat(client, chatWindow.project.path, "Long", 400, {
      question: (number) => `Question${number}`,
      answer: (number) => [
        { type: "raw_text", content: `Answer **word**${number}.\n\n${"Text. ".repeat(300)}` },
      ],
    });
    client.close();
    await page.reload();
    await page.getByRole("tab", { name: "Long" }).click();
    await page.getByText("Question199").waitFor();
    const find = (text: string) =>
      page.evaluate((words) => {
        // `find` goes on from the current selection; without this, a text above the last match
        // could be missed.
        getSelection()?.removeAllRanges();
        return (window as unknown as { find(text: string): boolean }).find(words);
      }, text);
    // The first text runs across the edge of a bold word. "Answer word0." has to come last,
    // because `find` leaves its match selected and the next step scrolls to that selection.
    for (const words of ["Answer word150", "Question1", "Answer word0."])
      await expect.poll(() => find(words)).toBe(true);
    // The browser's own search goes there, too.
    await page.evaluate(() => getSelection()?.anchorNode?.parentElement?.scrollIntoView());
    await page.getByText("Answer word0.").and(page.locator("p")).waitFor();
    const selected = await page.evaluate(() => {
      getSelection()?.selectAllChildren(document.querySelector("[data-component='ChatMessages']") as Element);
      return getSelection()?.toString() ?? "";
    });
    for (const words of ["Question0", "Question100", "Question199"]) expect(selected).toContain(words);
  });
});

it("gives copied text to other programs with its structure, but without the window's colours", async () => {
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  // The empty line and the indent inside the code must survive copying.
  const code = `${FENCE}js\nfirst();\n\n  last();\n${FENCE}`;
  const diagram = `${FENCE}mermaid\npie\n  "Ann": 14\n${FENCE}`;
  const table = "| Name | Cost |\n| --- | --- |\n| Ann | 14 € |";
  const answer = `# Trip\n\nOn **Friday**, see [it](https://a.test/).\n\n1. Ann\n2. Bob\n\n${table}\n\n${code}\n\n${diagram}\n\nBye\u00a0Ann`;
  await ask(answer);
  await page.getByText("Bye").waitFor();
  const copied = () =>
    page.evaluate(async () => {
      // Line breaks between two tags are dropped, as they mean nothing there; those inside `pre`
      // stay, since text surrounds them.
      const [item] = await navigator.clipboard.read();
      const read = async (type: string) => (await item.getType(type)).text();
      return [(await read("text/html")).replace(/>\n</g, "><"), await read("text/plain")];
    });
  const copy = async (from: string, to: string) => {
    await page.evaluate(
      ([from, to]) => {
        const find = (selector: string) => document.querySelector(`.markdown-content ${selector}`) as Element;
        // The offsets count child nodes: the selection runs from before the first child of `from`
        // to behind the first child of `to`.
        getSelection()?.setBaseAndExtent(find(from), 0, find(to), 1);
      },
      [from, to],
    );
    await page.keyboard.press("Control+C");
    return copied();
  };
  const rows = "<tr><td>Ann</td><td>14 €</td></tr>";
  // Code is bare text in `pre`, the diagram is its source instead of a drawing, and the table
  // brings its own border.
  const whole = `<h1>Trip</h1><p>On <strong>Friday</strong>, see <a href="https://a.test/">it</a>.</p><ol><li>Ann</li><li>Bob</li></ol><table border="1"><thead><tr><th>Name</th><th>Cost</th></tr></thead><tbody>${rows}</tbody></table><div><pre>first();\n\n  last();</pre></div><pre>pie\n  "Ann": 14</pre><p>Bye&nbsp;Ann</p>`;
  await expect
    .poll(() => copy("h1", "p:last-child"))
    .toEqual([whole, expect.stringMatching(/^Trip\nOn Friday, see it\.\n[\s\S]*Ann\t14 €[\s\S]*Bye Ann$/)]);
  // Cells alone still come as a table, without the header that wasn't selected, and a tab parts
  // them in the plain text. A selection within one cell is just its text, as the next check shows.
  expect(await copy("td", "td + td")).toEqual([
    `<table border="1"><tbody>${rows}</tbody></table>`,
    "Ann\t14 €",
  ]);
  expect(await copy("td", "td")).toEqual(["Ann", "Ann"]);
  await page.getByText("Bye").click();
  // Selecting everything must copy the answer alone, without the question above it.
  for (const key of ["Control+A", "Control+A", "Control+C"]) await page.keyboard.press(key);
  expect((await copied())[0]).toBe(whole);

  // The button gives editors the markdown.
  const press = () => page.getByTestId("response-summary").getByRole("button").click();
  await expect.poll(() => press().then(copied)).toEqual([whole, answer]);
  // Takes away what a page needs to write several formats at once. The button must then still copy
  // the markdown, as plain text only.
  await page.evaluate(() => Reflect.deleteProperty(window, "ClipboardItem"));
  await press();
  const types = () => page.evaluate(async () => (await navigator.clipboard.read())[0].types);
  await expect.poll(types).toEqual(["text/plain"]);
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(answer);
});
