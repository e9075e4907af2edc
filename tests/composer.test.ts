/*
 * Drives the chat page in a real browser, against a running host and a scripted model, and checks
 * that what the user types, pastes, mentions or picks reaches the model whole, once and in order,
 * or comes back to the editor. One browser serves all tests, while `beforeEach` opens a new chat
 * window and refills the shared `page`, `project` and `provider`. Tests queue the model's replies,
 * act with keyboard and mouse, wait for visible text, and then read the recorded requests through
 * `rounds` and `said`. A Bash call that waits for a file holds a turn open until the test writes
 * that file.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import type { ScriptedProvider } from "./support/provider";
import { skillText, writeFiles } from "./support/skillSources";
import { waitsForFile } from "./support/toolSteps";
import { launchBrowser, openWindow } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let project: ChatWindow["project"];
let provider: ScriptedProvider;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch failed, `browser` is still undefined. The optional call keeps that first error
// from being covered by a second one.
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser);
  ({ page, project, provider } = chatWindow);
  // The click puts the focus into the editor, which the tests rely on when they type through
  // `page.keyboard` without naming a target.
  await editor().click();
});
afterEach(() => chatWindow?.close());

/**
 * Looked up anew on each call, so it follows `page` when a test replaces it. Inputs that are in
 * the page but hidden are left out.
 */
const editor = () => page.getByTestId("chat-input").filter({ visible: true });
/**
 * Requests without tools don't count as rounds of the agent, so a test of a model without tools
 * has to read `provider.requests` itself.
 */
const rounds = () => provider.requests.filter(({ tools }) => tools.length > 0);
/** what the user has said, as the model last saw it */
const said = (words: RegExp) =>
  rounds()
    .at(-1)
    ?.messages.filter(({ role }) => role === "user")
    .flatMap(({ text }) => text.match(words) ?? []);

it("sends a message once, and keeps what is typed behind it", async () => {
  provider.nextRound("Hello.");
  await page.keyboard.type("Hi there");
  await page.keyboard.press("Enter");
  // The second Enter meets an empty editor and a reply on its way. It must neither send the
  // message again nor send an empty one.
  await page.keyboard.press("Enter");
  await page.keyboard.type("and more");
  await page.getByText("Hello.", { exact: true }).waitFor();
  // The stop button goes away when the turn has ended. Counting requests before that could miss a
  // late second one.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  expect(rounds()).toHaveLength(1);
  expect(said(/Hi there|and more/g)).toEqual(["Hi there"]);
  expect(await editor().innerText()).toBe("and more");
});

it("takes a click into the empty part of its box as one into the text", async () => {
  await page.keyboard.type("old");
  const box = await editor().boundingBox();
  const controls = await page.getByText("Agentic", { exact: true }).boundingBox();
  // The point lies 12 pixels above the row of controls, below the single line of text. If the
  // click didn't focus the editor, Ctrl+A and the typing would miss it and "old" would stay.
  await page.mouse.click((box?.x ?? 0) + 200, (controls?.y ?? 0) - 12);
  await page.keyboard.press("Control+a");
  await page.keyboard.type("new");
  expect(await editor().innerText()).toBe("new");
});

it("takes messages into the running turn in their order, each once", async () => {
  provider.nextRound({ call: "Bash", input: { command: waitsForFile("go"), description: "Wait" } });
  provider.nextRound("All seen.");
  // The stopped host can't react, so "Begin" and "second" are both sent before it has started the
  // turn. SIGCONT follows inside the loop, and "third" and "fourth" meet a host that runs.
  chatWindow.vantre.process.kill("SIGSTOP");
  for (const text of ["Begin", "second", "third", "fourth"]) {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Enter");
    if (text !== "second") continue;
    // Another press means "now", but the turn that is only beginning isn't given up for that.
    await page.keyboard.press("Enter");
    chatWindow.vantre.process.kill("SIGCONT");
  }
  // What reaches the host before the turn's first request goes with that, the rest with the second.
  const lastOnItsWay = page
    .getByRole("listitem")
    .filter({ hasText: "fourth" })
    .filter({ hasText: "Sending" });
  // "fourth" may already be in the first request, or still stand in the list as being sent. Either
  // case gives 1: when `said` finds nothing, `||` falls through to the number of list items.
  await expect.poll(async () => said(/fourth/g)?.length || (await lastOnItsWay.count())).toBe(1);
  await page.evaluate(() => window.hostAPI.isFirstWindow());
  await writeFile(join(project.path, "go"), "");
  await page.getByText("All seen.").waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  // One request comes before the command and one after it. Additional messages must join these two
  // and not start a turn of their own.
  expect(rounds()).toHaveLength(2);
  expect(said(/Begin|second|third|fourth/g)).toEqual(["Begin", "second", "third", "fourth"]);
});

it("brings back after a reload what wasn't sent yet, in each chat", async () => {
  provider.nextRound({ call: "Bash", input: { command: waitsForFile("go"), description: "Wait" } });
  await page.keyboard.type("Begin");
  await page.keyboard.press("Enter");
  await page.getByText("IN PROGRESS").waitFor();
  await page.keyboard.type("waits in the queue");
  await page.keyboard.press("Enter");
  await page.keyboard.type("half a sen");
  await page.getByLabel("New chat").click();
  // An empty editor reads as a single line break, not as an empty string. The same comparison
  // marks "empty" in the other tests.
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("\n"));
  await page.keyboard.type("a new thought");
  await page.reload();
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("a new thought"));
  await page.getByRole("tab").first().click();
  // The queued message and the unfinished draft come back as one text, the queued one first,
  // because it was written first.
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("waits in the queue\nhalf a sen"));
  // Leaving the chat and reloading once more shows that restored text is itself kept, and isn't
  // doubled by being restored twice.
  await page.getByRole("tab").last().click();
  await page.getByRole("tab").first().click();
  await page.reload();
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("waits in the queue\nhalf a sen"));
});

it("gives back a message that the host never got", async () => {
  chatWindow.vantre.process.kill("SIGSTOP");
  await page.keyboard.type("Anybody there?");
  await page.keyboard.press("Enter");
  // The editor has already let go of the message although the stopped host can't have read it.
  // Killing the host then ends any hope of an answer, so the text has to return in front of what
  // was typed since.
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("\n"));
  await page.keyboard.type("Hello?");
  chatWindow.vantre.process.kill("SIGKILL");
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("Anybody there?\nHello?"));
});

it("attaches long pasted texts and large files whole", async () => {
  // 27 characters times 40,000 make 1,080,000, and as `é` takes two bytes in UTF-8, 1,120,000
  // bytes. A mix-up of characters and bytes would show in the comparison below.
  const pasted = "A line of the log, with é.\n".repeat(40_000);
  await page.evaluate((text) => {
    // The paste is a made-up event with its own data, so the test needs no access to the system's
    // clipboard. It goes to the focused element and bubbles like a real one.
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    document.activeElement?.dispatchEvent(
      new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
    );
  }, pasted);
  const table = join(project.path, "table.csv");
  await writeFile(table, "1,2,3\n".repeat(500_000));
  await page.locator("input[type=file]").first().setInputFiles(table);
  // Both attachments must be there before Enter, or the message could leave without one of them.
  // The state `attached` asks for the element in the page, not for it to be visible.
  await page.getByLabel("Remove: table.csv").waitFor({ state: "attached" });
  await page.getByLabel(/Remove: pasted-/).waitFor({ state: "attached" });

  provider.nextRound("I see both.");
  await page.keyboard.type("Look");
  await page.keyboard.press("Enter");
  await page.getByText("I see both.").waitFor();
  const chats = join(project.path, ".vantre", "chats");
  const [chat] = (await readdir(chats)).filter((name) => name.startsWith("chat-"));
  const media = join(chats, chat, "media");
  const kept = await Promise.all(
    (await readdir(media)).sort().map((name) => readFile(join(media, name), "utf8")),
  );
  // `kept` is sorted by content, and the table starts with "1", which sorts before the "A" of the
  // log. That is why the table is expected first.
  expect(kept.sort()).toEqual([await readFile(table, "utf8"), pasted]);
  // Sets are compared because a name may occur more than once in what the model sees.
  expect(new Set(said(/pasted-|table\.csv/g))).toEqual(new Set(["pasted-", "table.csv"]));
});

it("goes on with the message after clicks on files in the tree, which add them to it", async () => {
  const attached = (name: string) => page.getByLabel(`Remove: ${name}`).waitFor({ state: "attached" });
  const tree = page.getByRole("tree");
  for (const name of ["a.md", "b.md", "c.md"]) await writeFile(join(project.path, name), name);
  await page.getByTestId("side-panel-button-folder").click();
  for (const name of ["a.md", "b.md"]) {
    await tree.getByText(name).click();
    await attached(name);
  }
  // After a click on a file the focus must return to the editor by itself, since the typing below
  // goes wherever the focus is.
  await editor().and(page.locator(":focus")).waitFor();
  await page.keyboard.type("Compare them");
  expect(await editor().innerText()).toBe("Compare them");

  await tree.press("ArrowDown");
  await page.keyboard.press(" ");
  await attached("c.md");
  // With the keyboard it is the other way round: the file is added, but the focus stays in the
  // tree, so the user can go on moving through it.
  await tree.and(page.locator(":focus")).waitFor();
});

it("tells two mentioned files of one name apart", async () => {
  await mkdir(join(project.path, "lib"));
  await writeFile(join(project.path, "lib", "a.ts"), "inner");
  await writeFile(join(project.path, "lib", "only.ts"), "the only one");
  await writeFile(join(project.path, "a.ts"), "outer");
  await page.getByTestId("side-panel-button-folder").click();
  await page.getByRole("treeitem", { name: "lib" }).click();
  // Waiting for a second row named `a.ts` makes sure that the folder is open and both files are
  // known before the mention is typed.
  await page.getByRole("treeitem", { name: "a.ts" }).nth(1).waitFor();
  await editor().click();
  // The first pattern takes any separator between folder and file. The second rejects every entry
  // that contains "lib", which leaves the file in the project's root.
  for (const place of [/lib.a\.ts/, /^(?!.*lib).*a\.ts/]) {
    await page.keyboard.type("@a.ts");
    await page.getByRole("option", { name: place }).click();
  }
  provider.nextRound("Compared.");
  await page.keyboard.press("Enter");
  await page.getByText("Compared.").waitFor();
  // The plain name stands for the file in `lib`, which was chosen first, and `./a.ts` for the one
  // in the root. The paths checked after the edit confirm this.
  expect(said(/@\{.*?\}/g)).toEqual(["@{file:a.ts}", "@{file:./a.ts}"]);

  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Edit message" }).click();
  provider.nextRound("Compared again.");
  await page
    .getByRole("textbox", { name: "Edit message text" })
    .fill("Anew @{file:a.ts} @{file:./a.ts} only.ts");
  await page.keyboard.press("ControlOrMeta+Enter");
  await page.getByText("Compared again.").waitFor();
  // Two paths and no more: the edited message has replaced the old one, whose mentions would
  // otherwise be found here as well. The plainly typed `only.ts` doesn't count as a mentioned
  // file.
  expect(said(/Anew|(?<=mentioned_file path=")[^"]+/g)).toEqual(["Anew", "lib/a.ts", "a.ts"]);
  await page.locator("[data-pathpill]").nth(1).dblclick();
  await page.locator(".monaco-editor").getByText("outer").waitFor();
  // A name that was typed without its folder means the only file of that name.
  await page.getByRole("tab").first().click();
  await page.locator("[data-pathpill]").last().click();
  await page.locator(".monaco-editor").getByText("the only one").waitFor();
});

it("shows the line that a link in a reply names, also if the file is open at another place", async () => {
  const lines = Array.from({ length: 1000 }, (_, index) => `line ${index + 1}.`);
  await writeFile(join(project.path, "long.txt"), lines.join("\n"));
  provider.nextRound("See `long.txt:900` and `long.txt:20`.");
  await page.keyboard.type("Where?");
  await page.keyboard.press("Enter");
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  for (const line of [900, 20]) {
    await page.getByRole("tab").first().click();
    await page.getByText(`long.txt:${line}`, { exact: true }).click();
    await page.locator(".monaco-editor").getByText(`line ${line}.`, { exact: true }).waitFor();
  }
});

it("sends a mentioned file whole where the model has no tools to read it", async () => {
  // The shortcut changes the workflow mode, and the label has to show Manual before anything is
  // typed, or the message could still go out with tools.
  await page.keyboard.press("ControlOrMeta+.");
  await page.getByLabel("Workflow mode: Manual").waitFor();
  await page.keyboard.type("What says @note");
  // The file is found although it's newer than the question.
  await writeFile(join(project.path, "note.txt"), "It rains.");
  await page.getByRole("option", { name: /note\.txt/ }).click();
  provider.next("Rain.");
  await page.keyboard.press("Enter");
  await page.getByText("Rain.", { exact: true }).waitFor();
  const asked = provider.requests.flatMap(({ messages }) => messages.map(({ text }) => text));
  // The file's content stands in the same text as the question and ahead of it, since this model
  // has no way to fetch it.
  expect(asked.find((text) => text.includes("What says"))).toMatch(
    /<file name="note\.txt">\nIt rains\.\n<\/file>[\s\S]*What says/,
  );
});

it("gives the model what a pill stands for, also when it was cut out or deleted and came back", async () => {
  // The name contains braces, the same characters that enclose a mention in the message text, so a
  // careless reading would end the mention too early.
  await writeFile(join(project.path, "odd{name}.txt"), "");
  // Enter means "choose" only while the option is listed, so the option is awaited first. Waiting
  // for the pill then makes sure that the next Enter sends.
  const choose = async (typed: string) => {
    await page.keyboard.type(typed);
    await page.getByRole("option", { name: "odd{name}.txt" }).waitFor();
    await page.keyboard.press("Enter");
    await editor().getByText("odd{name}.txt").waitFor();
  };
  const send = async (answer: string) => {
    provider.nextRound(answer);
    await page.keyboard.press("Enter");
    await page.getByText(answer).waitFor();
    await page.getByTestId("stop-button").waitFor({ state: "detached" });
  };
  const detail = { text: "a line that was printed", commandLine: "npm test", shell: "bash", lineCount: 1 };
  // The event puts a pill into the editor that shows the command line, while the printed text is
  // what the model must get in its place.
  await page.evaluate(
    (output) => dispatchEvent(new CustomEvent("terminal-capture", { detail: output })),
    detail,
  );
  await editor().getByText("npm test").waitFor();
  // The search field takes the focus away, and the click on the pill has to bring it back, or the
  // words typed next would land in the search.
  await page.keyboard.press("ControlOrMeta+f");
  await page.locator("input:focus").waitFor();
  await editor().getByText("npm test").click();
  await page.keyboard.type("typed behind it ");
  expect(await editor().innerText()).toContain("typed behind it");
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.press("ControlOrMeta+x");
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("\n"));
  await page.keyboard.press("ControlOrMeta+v");
  await page.keyboard.press("ControlOrMeta+End");
  await choose("@odd");
  // Both pills are deleted together and brought back by undo. What they stand for must survive
  // that, not just their labels.
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.press("Backspace");
  await vi.waitFor(async () => expect(await editor().innerText()).toBe("\n"));
  await page.keyboard.press("ControlOrMeta+z");
  await editor().getByText("npm test").waitFor();
  await send("Both are here.");
  const MEANT = /a line that was printed|(?<=mentioned_file path=")[^"]+/g;
  expect(said(MEANT)).toEqual(["odd{name}.txt", "a line that was printed"]);

  // The list is there again for the same letters, also in the middle of a text.
  await page.keyboard.type("Is  right?");
  // The text has seven characters behind the gap, so seven steps to the left put the caret between
  // the two spaces: "Is " before it, " right?" after it.
  for (const _ of " right?") await page.keyboard.press("ArrowLeft");
  await choose("@odd");
  await send("It is.");
  // The closing brace in the name is escaped with one backslash, written as two in the source. The
  // two spaces are the one set behind the pill and the one that was already there.
  expect(said(/Is .*/g)).toEqual(["Is @{file:odd{name\\}.txt}  right?"]);
});

it("writes a suggestion below what the user has typed, in place of the one before", async () => {
  await page.keyboard.type("In our tea shop");
  const tiles = page.locator("section", { hasText: "Suggestions" }).getByRole("button");
  await tiles.nth(0).click();
  const hasText = (text: RegExp) => vi.waitFor(async () => expect(await editor().innerText()).toMatch(text));
  await hasText(/^In our tea shop\nStudy/);
  await tiles.nth(1).click();
  // The `s` flag lets the dot cross line breaks, so "Study" is ruled out anywhere below, not just
  // on the same line.
  await hasText(/^In our tea shop\nWrite(?!.*Study)/s);
});

it("takes a slash that isn't a command's as a part of the text", async () => {
  // The text starts with a slash and also holds blank lines, an indentation and a second slash,
  // each of which could be lost on the way. `insertText` enters it in one go, so its line breaks
  // don't press Enter.
  const asked = "/etc/hosts looks wrong:\n\nfirst\n\n    second in /mnt";
  provider.nextRound("So it does.");
  await page.keyboard.insertText(asked);
  await page.keyboard.press("Enter");
  await page.getByText("So it does.").waitFor();
  expect(rounds().at(-1)?.messages.at(-1)?.text).toContain(asked);
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Edit message" }).click();
  expect(await page.getByRole("textbox", { name: "Edit message text" }).inputValue()).toBe(asked);
});

it("draws a few of very many commands, and reaches all of them", async () => {
  const names = Array.from({ length: 300 }, (_, index) => `check-${index}`);
  await writeFiles(
    join(project.path, ".claude", "skills"),
    Object.fromEntries(names.map((name) => [`${name}/SKILL.md`, skillText(name)])),
  );
  // Only the names made here are counted, since the host may know other skills too. Typing starts
  // when all 300 are found, or the list could open with just a part of them.
  const countListed = async () => {
    const skills = await page.evaluate(() => window.hostAPI.skills.getAll());
    return skills.filter(({ name }) => names.includes(name)).length;
  };
  await expect.poll(countListed).toBe(names.length);
  await page.keyboard.type("/check-");
  const rows = page.getByRole("option", { name: /^\/check-/ });
  await rows.first().waitFor();
  // From the first row, ArrowUp goes round to the last one, so a row far outside the drawn part
  // has to be selected and scrolled into view.
  await page.keyboard.press("ArrowUp");
  const isLastInView = () =>
    rows.and(page.getByRole("option", { selected: true })).evaluate((row) => {
      const [list, place] = [row.closest("[role=listbox]"), row].map((one) => one?.getBoundingClientRect());
      return list && place && place.top > list.top && place.top < list.bottom;
    });
  await expect.poll(isLastInView).toBe(true);
  // Fewer than 50 rows may be in the page although 300 match. The check comes after the jump to
  // the end, so both parts must hold at the same time.
  expect(await rows.count()).toBeLessThan(50);
  // Enter puts the command into the editor with a space behind it, ready for arguments, and
  // doesn't send it yet.
  await page.keyboard.press("Enter");
  await expect.poll(() => editor().innerText()).toMatch(/^\/check-\d+ $/);
});

it("lets a running command finish when Enter is pressed once more", async () => {
  await writeFile(join(project.path, "notes.md"), "");
  provider.nextRound({
    call: "Bash",
    input: { command: `${waitsForFile("go")}; echo whole`, description: "Wait" },
  });
  provider.nextRound("All seen.");
  // The line break in a typed text presses Enter, so this types and sends in one step.
  await page.keyboard.type("Begin\n");
  await page.getByText("Wait", { exact: true }).waitFor();
  await page.keyboard.type("with @notes");
  await page.getByRole("option", { name: "notes.md" }).waitFor();
  // Three presses with three meanings: this one picks the file, the next sends the message, and
  // the last asks for it to go out as soon as the running step is done.
  await page.keyboard.press("Enter");
  await editor().getByText("notes.md").waitFor();
  await page.keyboard.press("Enter");
  await page
    .getByRole("listitem")
    .filter({ hasText: "with notes.md" })
    .filter({ hasText: "Sending" })
    .waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("Sends when the running step is done").waitFor();
  await writeFile(join(project.path, "go"), "");
  await page.getByText("All seen.").waitFor();
  expect(rounds()).toHaveLength(2);
  expect(JSON.stringify(rounds()[1].messages)).toContain("whole");
  expect(said(/(?<=mentioned_file path=")[^"]+/g)).toEqual(["notes.md"]);
});

it("keeps a message waiting while a call needs consent, also when Enter is pressed once more", async () => {
  const make = (name: string) => ({ call: "Bash", input: { command: `touch ${name}`, description: "Make" } });
  provider.nextRound(make("one.txt"), make("two.txt"));
  provider.nextRound("Understood.");
  // With "Confirm all" each of the two calls stops for consent, which gives the message something
  // to wait behind.
  await page.getByRole("button", { name: /^Permission mode/ }).click();
  await page.getByRole("menuitemradio", { name: /^Confirm all/ }).click();
  await editor().click();
  await page.keyboard.type("Begin\n");
  await page.getByTestId("permission-allow-once").waitFor();
  await editor().click();
  await page.keyboard.type("Yes\n");
  await page.getByText('Waits for your answer above: "Yes" or "No"').waitFor();
  // Pressing Enter again must not push the message past the open consent, nor count as the consent
  // itself.
  await page.keyboard.press("Enter");
  // The calls ask one after the other. Waiting for the file's name first makes sure that the click
  // allows the call it is meant for.
  for (const name of ["one.txt", "two.txt"]) {
    await page.getByText(name, { exact: true }).waitFor();
    await page.getByTestId("permission-allow-once").click();
  }
  await page.getByText("Understood.").waitFor();
  expect(said(/Begin|Yes/g)).toEqual(["Begin", "Yes"]);
  expect(await readdir(project.path)).toEqual(expect.arrayContaining(["one.txt", "two.txt"]));
});

it.each(["at once", "after a reload", "from the queue"])(
  "takes a message for the answers that are missing in a question's form, %s",
  async (when) => {
    // The setting is given when the window opens, so the window from `beforeEach` is replaced. The
    // shared variables have to be filled anew, or the helpers would go on using the closed one.
    if (when === "from the queue") {
      await chatWindow.close();
      chatWindow = await openChatWindow(browser, { sendCuedMessagesAfterTurn: true });
      ({ page, project, provider } = chatWindow);
      await editor().click();
    }
    const options = ["Tea", "Coffee"].map((label) => ({ label }));
    const questions = [{ question: "Which?", options }, { question: "Sugar?" }];
    provider.nextRound({ call: "AskUserQuestion", input: { questions } });
    provider.nextRound("Understood.");
    await page.keyboard.type("Begin\n");
    // Options count from 0, so this is "Coffee". The second question has no options and shows a
    // free input, which is left empty.
    await page.getByTestId("question-option-1").click();
    await page.getByTestId("question-free-input").waitFor();
    if (when === "after a reload") {
      // The choice already made must outlive the reload: the form comes back at the free input of
      // the second question, not at the first.
      await page.reload();
      await page.getByTestId("question-free-input").waitFor();
    }
    await editor().click();
    await page.keyboard.type("Without sugar\n");
    // Here the message first waits for the end of the turn, which can't come while the question is
    // open. The second Enter sends it now.
    if (when === "from the queue") {
      await page.getByText("Sends after the turn — Enter again to send now").waitFor();
      await page.keyboard.press("Enter");
    }
    await page.getByText("Understood.").waitFor();
    await page.getByText("Coffee, Answered in the message below").waitFor();
    // The model gets the form's result and the message together: "Coffee" for the first question,
    // a pointer to the message for the second, and the text itself unchanged.
    const { text, results } = rounds()[1].messages.at(-1) ?? {};
    expect(text).toBe("Without sugar");
    expect(JSON.parse(results?.[0].text ?? "").answers).toEqual([
      { question: "Which?", answer: "Coffee" },
      { question: "Sugar?", answer: expect.stringContaining("message that follows") },
    ]);
  },
);

it.each(["a command", "a message from another window"])(
  "takes %s for the answer to the agent's question, and keeps what was chosen in its form",
  async (what) => {
    const options = ["Tea", "Coffee"].map((label) => ({ label }));
    const questions = [{ question: "Which?", options }, { question: "Sugar?" }];
    provider.nextRound({ call: "AskUserQuestion", input: { questions } });
    provider.nextRound("Understood.");
    await page.keyboard.type("Begin\n");
    await page.getByTestId("question-option-1").waitFor();
    if (what !== "a command") {
      // `page` now means the second window, so `editor` and all further steps act there, on a form
      // that was opened by the first window's message.
      page = await openWindow(browser, chatWindow.vantre.address);
      await page.getByText(basename(project.path), { exact: true }).click();
    }
    await page.getByTestId("question-option-1").click();
    await page.getByTestId("question-free-input").waitFor();
    await editor().click();
    await page.keyboard.type(what === "a command" ? "/fix the sugar\n" : "No sugar\n");
    await page.getByText("Understood.").waitFor();
    await page.getByText("Coffee, Answered in the message below").waitFor();
    expect(rounds()).toHaveLength(2);
    expect(rounds()[1].messages.at(-1)?.text).toContain("sugar");
    const [result] = rounds()[1].messages.flatMap(({ results }) => results);
    expect(JSON.parse(result.text).answers[0]).toEqual({ question: "Which?", answer: "Coffee" });
    await page.close();
  },
);

it("keeps a message for after the turn if the user wants that, also while the agent asks a question", async () => {
  await chatWindow.close();
  chatWindow = await openChatWindow(browser, { sendCuedMessagesAfterTurn: true });
  ({ page, project, provider } = chatWindow);
  const options = ["Tea", "Coffee"].map((label) => ({ label }));
  provider.nextRound({ call: "AskUserQuestion", input: { questions: [{ question: "Which?", options }] } });
  provider.nextRound("Coffee it is.");
  provider.nextRound("Sugar too.");
  await editor().click();
  await page.keyboard.type("Begin\n");
  await page.getByTestId("question-option-1").waitFor();
  await editor().click();
  // With this setting the message must not answer the question. It stays in the queue, and the
  // form can still be filled in and submitted.
  await page.keyboard.type("Then add sugar\n");
  await page.getByText("Sends after the turn — Enter again to send now").waitFor();
  await page.getByTestId("question-option-1").click();
  await page.getByTestId("question-submit").click();
  await page.getByText("Sugar too.").waitFor();
  // The second round carries the form's answer. The queued message leads to a round of its own
  // after that, which is why three replies were scripted.
  expect(rounds()[1].messages.at(-1)?.results[0].text).toContain("Coffee");
  expect(said(/Begin|Then add sugar/g)).toEqual(["Begin", "Then add sugar"]);
});

it("stops a reply at Escape, but not at an Escape in a search field", async () => {
  let goOn = () => {};
  // A promise runs its function at once, so `goOn` already holds the real `resolve` when the reply
  // is queued. The empty function before it just gives the variable a value of the right type.
  const until = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // The reply stops after "Begun." until `goOn` is called, and falls silent after "Gone on."
  // without ending, so the turn is still there to be stopped by Escape.
  provider.nextRound("Begun.\n\n", { until }, "Gone on.\n\n", { silence: true });
  await page.keyboard.type("Hi\n");
  await page.getByText("Begun.").waitFor();
  await page.getByTestId("side-panel-button-chatHistory").click();
  await page.getByLabel("Search Chats").press("Escape");
  // The rest of the reply is released only after the Escape in the search field. If that had
  // stopped the turn, "Gone on." would not appear.
  goOn();
  await page.getByText("Gone on.").waitFor();
  await editor().click();
  await page.keyboard.type("And then?\n");
  await page.getByText("Sending…").waitFor();
  await editor().press("Escape");
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  // Stopping doesn't throw away the message that was still waiting, and doesn't send it either. It
  // is left to the user.
  await page.getByText("Stopped. They wait until you send them.").waitFor();
});

it("gives the keyboard to the pane that was clicked, and to no other", async () => {
  const pane = (place: number) => page.locator("[data-pane-id]").nth(place);
  provider.nextRound("Hello.");
  await page.keyboard.type("Hi\n");
  await page.getByText("Hello.", { exact: true }).waitFor();
  await page.getByTestId("split-pane-vertical").click();
  await pane(1).getByTestId("chat-input").click();
  await page.keyboard.press("ControlOrMeta+Shift+/");
  await page.getByRole("listbox").first().waitFor();
  // Both panes have a chat input, so a shortcut heard by each of them would open two lists.
  expect(await page.getByRole("listbox").count()).toBe(1);
  await page.keyboard.press("Escape");

  const filePath = join(project.path, "note.txt");
  await writeFile(filePath, "note");
  await page.evaluate((detail) => dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail })), {
    filePath,
  });
  await pane(1).locator(".view-line").waitFor();
  // The click goes to an empty place among the messages, not to the input, and still has to move
  // the focus into the input of that same pane.
  await pane(0)
    .locator("[data-component=ChatMessages]")
    .click({ position: { x: 20, y: 250 } });
  await pane(0).locator("[data-testid=chat-input]:focus").waitFor();
  await pane(1).locator(".view-line").click();
  // A click in the middle of a line that is longer than its text puts the caret at the end, so the
  // letter turns "note" into "notes". In the wrong pane it would end up in the chat.
  await page.keyboard.type("s");
  await pane(1).getByText("notes").waitFor();

  // The chat beside a file is still the user's.
  await page.keyboard.press("ControlOrMeta+.");
  await pane(0).getByLabel("Workflow mode: Manual").waitFor();
  await page.keyboard.press("ControlOrMeta+Shift+/");
  await page.getByRole("listbox").waitFor();
});

it("stays in view under an announcement in a narrow pane", async () => {
  await page.setViewportSize({ width: 300, height: 600 });
  await page.getByTestId("feature-announcement-dismiss").waitFor();
  // Without a frame the result is NaN, which is less than no number. The poll then goes on instead
  // of passing on an editor that isn't drawn.
  const lowerEdge = async () => {
    const frame = await editor().boundingBox();
    return frame ? frame.y + frame.height : Number.NaN;
  };
  await expect.poll(lowerEdge).toBeLessThan(600);
});

it("has its buttons in view beside an open panel in half a screen", async () => {
  await page.setViewportSize({ width: 640, height: 600 });
  await page.getByTestId("side-panel-button-folder").click();
  const send = page.locator('[data-companion-target="send-button"]');
  await page.getByPlaceholder(/^Search files/).waitFor();
  // The right edge is the left one plus the width, and has to stay inside the 640 pixels of the
  // window. As above, NaN keeps a missing button from passing.
  const rightEdge = async () => {
    const frame = await send.boundingBox();
    return frame ? frame.x + frame.width : Number.NaN;
  };
  await expect.poll(rightEdge).toBeLessThan(640);
});
