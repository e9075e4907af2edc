/*
 * Drives a real window against a scripted model and checks what remains of replies and texts when
 * the user leaves, quits, reloads or undoes, or when an agent or another program moves files under
 * open tabs. Every test gets its own chat window, in a mode that asks before edits; the helpers
 * read it from shared variables when they are called. A typical test queues the model's rounds,
 * sends a message, allows the tool call and compares the files on disk with what was typed. Rounds
 * have to be queued before the action that makes the host ask the model.
 */
import { existsSync } from "node:fs";
import { readdir, readFile, rename, unlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import type { ScriptedProvider } from "./support/provider";
import { shellIn } from "./support/repository";
import { launchBrowser, openWindow } from "./support/vantre";

let browser: Browser;
let chatWindow: ChatWindow;
let provider: ScriptedProvider;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser, { lastChosenPermissionMode: PermissionMode.AskBeforeEdits });
  ({ page, provider } = chatWindow);
});
afterEach(() => chatWindow?.close());

const at = (name: string) => join(chatWindow.project.path, name);
/**
 * Requests without tools are passed over. The result is JSON, so quotes and line breaks stand in
 * it escaped, which the patterns in the tests allow for.
 */
const lastRound = () => JSON.stringify(provider.requests.findLast(({ tools }) => tools.length > 0)?.messages);

async function send(text: string): Promise<void> {
  await page.getByTestId("chat-input").click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
}

async function openFile(name: string): Promise<void> {
  // waitFor wants the input to be visible, so a test that has a file in front goes back to the
  // chat tab before it calls this.
  await page.getByTestId("chat-input").waitFor();
  const detail = { filePath: at(name) };
  // The callback runs in the browser, where at doesn't exist, so the full path is worked out
  // before and handed in.
  await page.evaluate(
    (detail) => dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail })),
    detail,
  );
}

it("asks before a reply is cut by leaving, and really stops it with the project", async () => {
  provider.nextRound("Working on it.", { silence: true });
  await send("Begin");
  await page.getByText("Working on it.").waitFor();
  // Made by hand, these events reload nothing. dispatchEvent returns false if a listener has
  // called preventDefault, so true means that the window held the event back.
  const isHeldBack = await page.evaluate(() =>
    [
      new KeyboardEvent("keydown", { key: "r", ctrlKey: true, cancelable: true }),
      new KeyboardEvent("keydown", { key: "F5", cancelable: true }),
      new Event("beforeunload", { cancelable: true }),
    ].map((event) => !window.dispatchEvent(event)),
  );
  expect(isHeldBack).toEqual([true, true, true]);

  const [chat] = (await readdir(at(".vantre/chats"))).filter((name) => name.startsWith("chat-"));
  const history = () => readFile(at(`.vantre/chats/${chat}/history.jsonl`), "utf8");
  const modelConfig = at(`.vantre/chats/${chat}/records/model-config.json`);
  await expect.poll(() => readFile(modelConfig, "utf8").catch(() => "")).toContain("practice");
  await page.getByRole("button", { name: "Vantre" }).first().click();
  await page.getByRole("menuitem", { name: "Switch project…" }).click();
  await page.getByTestId("switch-project-confirm").click();
  await vi.waitFor(async () => expect(await history()).toContain("user_stop"));
});

it("keeps a reply as stopped when its tab is closed", async () => {
  provider.nextRound("Working on it.", { silence: true });
  await send("Begin");
  await page.getByText("Working on it.").waitFor();
  await page.keyboard.press("Control+w");
  await page.getByRole("alertdialog").getByRole("button", { name: "Close Tab" }).click();
  const [chat] = (await readdir(at(".vantre/chats"))).filter((name) => name.startsWith("chat-"));
  await expect.poll(() => readFile(at(`.vantre/chats/${chat}/history.jsonl`), "utf8")).toContain("user_stop");
});

it("stops a reply with Escape, but not with one that is meant for an input method or the settings", async () => {
  provider.nextRound("Working on it.", { silence: true });
  await send("Begin");
  await page.getByText("Working on it.").waitFor();
  await page.getByTestId("chat-input").click();
  // Playwright's keyboard can't begin a composition, so the DevTools protocol does it. While the
  // character is unfinished, Escape belongs to the input method.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Input.imeSetComposition", { text: "に", selectionStart: 1, selectionEnd: 1 });
  await page.keyboard.press("Escape");
  // Empties the composition, so that the later Escapes are no longer meant for it.
  await devtools.send("Input.imeSetComposition", { text: "", selectionStart: 0, selectionEnd: 0 });
  // By the second time a stop would have shown.
  for (const _time of [1, 2]) {
    await page.getByTestId("side-panel-button-settings").click();
    await page.getByTestId("settings-tab-general").waitFor();
    await page.keyboard.press("Escape");
    await page.getByTestId("settings-tab-general").waitFor({ state: "hidden" });
  }
  expect(await page.getByTestId("stop-button").isVisible()).toBe(true);
  // With neither a composition nor the settings open, the same key does stop the reply, so the
  // earlier ones weren't simply without effect.
  await page.keyboard.press("Escape");
  await page.getByTestId("stop-button").waitFor({ state: "hidden" });
});

it("asks before the menu's Quit cuts a reply", async () => {
  provider.nextRound("Working on it.", { silence: true });
  await send("Begin");
  await page.getByText("Working on it.").waitFor();
  const chooseQuit = async () => {
    await page.getByRole("button", { name: "Vantre" }).first().click();
    await page.getByRole("menuitem", { name: "Quit Vantre" }).click();
  };
  // Quit is chosen twice: staying must leave the program running, and the question must come
  // again.
  await chooseQuit();
  await page.getByRole("button", { name: "Stay here" }).click();
  await chooseQuit();
  await page.getByRole("button", { name: "Quit anyway" }).click();
  // A failed connection is the sign that the host has ended; an error status wouldn't make fetch
  // reject.
  await vi.waitFor(() => expect(fetch(chatWindow.vantre.address)).rejects.toThrow());
});

/** Opens the program's menu, which fails as it's drawn. */
async function failView(window: Page): Promise<void> {
  // The patch makes some throw for lists whose first entry has a label and passes other calls on,
  // so the rest of the page keeps working. It lives in the page's memory, so loading the page anew
  // removes it.
  await window.evaluate(() => {
    const { some } = Array.prototype;
    Array.prototype.some = function (...test) {
      if (this[0]?.label) throw new Error("A view has failed");
      return some.apply(this, test);
    };
  });
  await window.getByRole("button", { name: "Vantre" }).first().click();
}

it("starts a failed window anew by itself, asks before that cuts a reply, and keeps its address secret", async () => {
  provider.nextRound("Working on it.", { silence: true });
  await send("Begin");
  await page.getByText("Working on it.").waitFor();
  // This second window has no project and no reply, so its restart must happen without a question
  // and leave the first window's reply running.
  const other = await openWindow(browser, chatWindow.vantre.address);
  const restart = (window: Page) => window.getByRole("button", { name: "Restart Application" });
  await other.getByText("Open folder…").waitFor();
  await failView(other);
  await restart(other).click();
  await other.getByText("Open folder…").waitFor();
  expect(await page.getByTestId("stop-button").isVisible()).toBe(true);

  await failView(page);
  await restart(page).click();
  await page.getByText("Restarting stops it and the reply is lost.").waitFor();
  await page.getByRole("button", { name: "Restart anyway" }).click();
  await page.getByTestId("chat-input").waitFor();
  const log = await page.evaluate(() => window.hostAPI.getRecentLogs(1000));
  // The path of the window's address is what must stay secret, so the log has to show a
  // placeholder instead.
  expect(log).toContain("/[secret]/");
  expect(log).not.toContain(new URL(page.url()).pathname);
});

async function openEditAfterReload(): Promise<void> {
  await writeFile(at("c.ts"), "a\nb\nc\nd\ne\n");
  provider.nextRound({ call: "Read", input: { file_path: "c.ts" } });
  // Only the first and last of five lines differ, so the edit falls into two changes with b, c and
  // d between them, and the button below shows +2.
  const change = { old_string: "a\nb\nc\nd\ne", new_string: "A\nb\nc\nd\nE", what: "Capitals", why: "Asked" };
  provider.nextRound({ call: "Edit", input: { file_path: "c.ts", ...change } });
  await send("Change it");
  await page.getByTestId("permission-allow-once").waitFor();
  // The permission is still pending here, so the question and the edit behind it must survive the
  // reload.
  await page.reload();
  await page.getByTestId("permission-allow-once").waitFor();
  await page.getByRole("button", { name: /\+2.*c\.ts/ }).click();
  // The header is there before the changes that the keys act on.
  await page.locator("[data-block-id][data-selected]:focus").waitFor();
}

it("tells neither user nor model of an edit whose changes were all rejected as made", async () => {
  await openEditAfterReload();
  // One key decides one change. The second stays undecided, and that counts as not kept when the
  // user goes back.
  await page.keyboard.press("d");
  provider.nextRound("Left as it was.");
  await page.getByRole("button", { name: /Back to chat/ }).click();
  await page.getByText("Left as it was.").waitFor();
  await page.getByText("Not written: You kept none of its changes.").waitFor();
  expect(await readFile(at("c.ts"), "utf8")).toBe("a\nb\nc\nd\ne\n");
  expect(lastRound()).not.toContain("[File edited");
});

it("holds the user's choice among the changes of an edit, also after a reload", async () => {
  await openEditAfterReload();
  await page.keyboard.press("a");
  // The accepted change is on disk before the review is left: A replaces a, while the undecided e
  // remains.
  await vi.waitFor(async () => expect(await readFile(at("c.ts"), "utf8")).toBe("A\nb\nc\nd\ne\n"));
  provider.nextRound("As you chose.");
  await page.getByRole("button", { name: /Back to chat/ }).click();
  await page.getByText("As you chose.").waitFor();
  expect(await readFile(at("c.ts"), "utf8")).toBe("A\nb\nc\nd\ne\n");
  expect(lastRound()).toContain("Respect the user's selections");

  await page.getByRole("button", { name: /^Review (\+|Accepted)/ }).click();
  await page.getByRole("button", { name: "Accept All" }).waitFor();
});

it("shows a local plan as a file whose button approves it", async () => {
  const file_path = ".vantre/artifacts/plans/tea.md";
  provider.nextRound({ call: "Write", input: { file_path, content: "# Tea\n", what: "Plan", why: "Asked" } });
  provider.nextRound({ call: "OpenBrowserTab", input: { url: file_path } });
  provider.nextRound("Have a look.");
  await send("Plan it");
  await page.getByTestId("permission-allow-once").click();
  await vi.waitFor(() => expect(lastRound()).toContain("The user now sees the plan"));
  provider.nextRound("Building.");
  await page.getByTestId("plan-build-button").click();
  await page.getByText("Building.").waitFor();
  expect(lastRound()).toContain("Approved");
});

it("lets the user write on in an open file while they or an agent rename it", async () => {
  shellIn(chatWindow.project.path)("git init -q");
  const input = { file_path: "old.txt", content: "one\n", what: "Write it", why: "Asked" };
  provider.nextRound({ call: "Write", input });
  provider.nextRound("Written.");
  await send("Write it");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Written.").waitFor();

  await page.keyboard.press("Control+e");
  const entry = (name: string) => page.getByRole("treeitem", { name });
  const lines = page.locator(".monaco-editor .view-lines");
  await entry("old.txt").dblclick();
  await page.locator(".monaco-editor .view-line").first().click();
  await page.keyboard.press("End");
  await page.keyboard.type(" more");
  // There and back again, so the tab has to follow a second time too, and the agent's command
  // below finds old.txt.
  for (const [from, to] of [
    ["old.txt", "new.txt"],
    ["new.txt", "old.txt"],
  ]) {
    await entry(from).click({ button: "right" });
    await page.getByRole("menuitem", { name: /Rename/ }).click();
    await page.getByRole("textbox", { name: "Rename" }).fill(to);
    await page.keyboard.press("Enter");
    await page.getByRole("tab", { name: to }).waitFor();
  }

  await page.getByRole("tab").first().click();
  // The two seconds leave time to go back to the tab and type before the file moves, so that the
  // typing goes on across the move.
  const command = "sleep 2; mv old.txt moved.txt";
  provider.nextRound({ call: "Bash", input: { command, description: "Rename it" } });
  provider.nextRound("Renamed.");
  await send("Rename it");
  await page.getByTestId("permission-allow-once").click();
  await page.getByRole("tab", { name: "old.txt" }).click();
  await page.keyboard.type(" and");
  await page.getByRole("tab", { name: "moved.txt" }).waitFor();
  // There is no click before this: focus and cursor must have survived the change of name.
  await page.keyboard.type(" more");
  await page.keyboard.press("Control+s");
  await vi.waitFor(async () => expect(await readFile(at("moved.txt"), "utf8")).toBe("one more and more\n"));
  expect(existsSync(at("old.txt"))).toBe(false);
  // Nine steps are meant to be more than the three typed pieces need; the history must reach back
  // across the three renames.
  for (let step = 0; step < 9; step++) await page.keyboard.press("Control+z");
  await expect.poll(() => lines.innerText()).toMatch(/^one\s*$/);

  await writeFile(at("old.txt"), "another\n");
  await entry("old.txt").dblclick();
  await expect.poll(() => lines.innerText()).toMatch(/^another\s*$/);
});

it("loses no chapter that another program renumbers, whether its tab was looked at since a reload or not", async () => {
  const [costs, lines, talks] = ["Costs", "Lines", "Talks"].map(
    (title) => `# ${title}\n\n${`All about ${title}. `.repeat(20)}\n`,
  );
  await writeFile(at("6.txt"), costs);
  await writeFile(at("7.txt"), lines);
  const tab = (name: string) => page.getByRole("tab", { name });
  for (const name of ["6.txt", "7.txt"]) {
    await page.getByRole("tab").first().click();
    await openFile(name);
    await tab(name).waitFor();
  }
  await page.reload();
  // After the reload, 7.txt is in front as the last one opened, so the word goes into it, while
  // the tab of 6.txt hasn't been shown since.
  await page.locator(".monaco-editor .view-line").first().click();
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("Mine");
  await rename(at("6.txt"), at("5.txt"));
  await tab("5.txt").waitFor();
  await tab("5.txt").click();
  await page.locator(".view-line").getByText("# Costs").waitFor();
  await unlink(at("5.txt"));
  await page.getByText("This file is no longer on disk").waitFor();
  // The name is free again after the deletion, so the tab of 7.txt becomes 5.txt and takes its
  // unsaved word along.
  await rename(at("7.txt"), at("5.txt"));
  await tab("7.txt").waitFor({ state: "hidden" });
  await tab("5.txt").click();

  // If another file takes the name at once, the tab can't follow.
  await writeFile(at("5.txt"), talks);
  // The disk now holds Talks, while the tab holds Lines with Mine before it. Saving must write the
  // tab's text and keep the other one in Earlier versions.
  await page.getByRole("button", { name: "Save my text" }).click();
  await expect.poll(() => readFile(at("5.txt"), "utf8")).toBe(`Mine${lines}`);
  const [version] = await readdir(at("Earlier versions"));
  expect(await readFile(at(`Earlier versions/${version}`), "utf8")).toBe(talks);
  await page.getByText("Your version from before is kept").waitFor();
});

it("takes unsaved words along when an agent moves their file over a stub of its own, and back", async () => {
  await writeFile(at("a.txt"), "one\n");
  const tabs = page.getByRole("tab");
  // Plays one turn of the agent from the chat tab: a tool call that needs permission, then a
  // closing reply, whose text tells that the turn is over.
  const ask = async (end: string, round: Parameters<typeof provider.nextRound>[0]) => {
    await tabs.first().click();
    provider.nextRound(round);
    provider.nextRound(end);
    await send("Go on");
    await page.getByTestId("permission-allow-once").click();
    await page.getByText(end).waitFor();
  };
  await openFile("a.txt");
  await page.locator(".monaco-editor .view-line").first().click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type("mine");
  const stub = { file_path: "lib/a.txt", content: "stub\n", what: "Add a stub", why: "Tests need it" };
  await ask("Made.", { call: "Write", input: stub });
  await openFile("lib/a.txt");
  await expect.poll(() => tabs.count()).toBe(3);
  // lib is a folder, so the file lands at lib/a.txt and replaces the stub there; -f keeps mv from
  // asking.
  await ask("Moved.", { call: "Bash", input: { command: "mv -f a.txt lib", description: "Move" } });
  // The stub's tab has made way.
  await expect.poll(() => tabs.count()).toBe(2);
  await tabs.last().click();
  await page.locator(".monaco-editor .view-line").first().click();
  await page.keyboard.press("Control+s");
  await expect.poll(() => readFile(at("lib/a.txt"), "utf8")).toBe("one\nmine");
  await tabs.first().click();
  const row = page.getByTestId("review-changes");
  await row.hover();
  await row.getByRole("button", { name: "Revert All" }).click();
  // Reverting takes back both the move and the loss of the stub: the user's saved line goes back
  // with a.txt, and lib/a.txt has the stub's text again.
  await row.getByRole("button", { name: "Revert 2 files" }).click();
  await expect.poll(() => readFile(at("a.txt"), "utf8").catch(() => "")).toBe("one\nmine");
  await expect.poll(() => readFile(at("lib/a.txt"), "utf8").catch(() => "")).toBe("stub\n");
});

it("keeps what the user writes in each chapter while an agent renumbers them, and when that is taken back", async () => {
  const lines = "# Lines\n\nSources: none.\n";
  const talks = "# Interviews\n\nSources: none.\n";
  await writeFile(at("6.txt"), lines);
  await writeFile(at("7.txt"), talks);
  // Gives names and contents of the .txt files together and sorted, so a file too many or too few
  // also fails the check.
  const readAll = async () => {
    const names = (await readdir(chatWindow.project.path)).filter((name) => name.endsWith(".txt")).sort();
    return Promise.all(names.map(async (name) => [name, await readFile(at(name), "utf8")]));
  };
  const showChat = () => page.getByRole("tab").first().click();
  const show = async (name: string) => {
    await page.getByRole("tab", { name }).click();
    await page.locator(".monaco-editor .view-line").first().click();
  };
  const open = async (name: string) => {
    await showChat();
    await openFile(name);
    await show(name);
  };
  const type = async (text: string) => {
    await page.keyboard.press("Control+End");
    await page.keyboard.type(text);
  };
  const save = async (...names: string[]) => {
    for (const name of names) {
      await show(name);
      await page.keyboard.press("Control+s");
    }
  };
  await open("6.txt");
  await type("mine");
  await open("7.txt");
  await type("my own");
  await showChat();
  // 7.txt has to give up its name before 6.txt can take it. In the end, Lines is in 7.txt,
  // Interviews in 8.txt and a new chapter in 6.txt; the tabs with unsaved words must go along.
  const command = "mv 7.txt 8.txt; sleep 1; mv 6.txt 7.txt; echo '# Costs' > 6.txt";
  provider.nextRound({ call: "Bash", input: { command, description: "Renumber" } });
  provider.nextRound("Renumbered.");
  await send("Insert a chapter");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Renumbered.").waitFor();
  await save("7.txt", "8.txt");
  await expect.poll(readAll).toEqual([
    ["6.txt", "# Costs\n"],
    ["7.txt", `${lines}mine`],
    ["8.txt", `${talks}my own`],
  ]);

  await open("6.txt");
  // This goes into the agent's new chapter and is saved, while " again" below stays unsaved in the
  // moved one, so the revert meets both kinds.
  await type("dear");
  await save("6.txt");
  await show("7.txt");
  await type(" again");
  await showChat();
  const row = page.getByTestId("review-changes");
  await row.hover();
  await row.getByRole("button", { name: "Revert All" }).click();
  await row.getByRole("button", { name: "Revert 3 files" }).click();
  await row.getByRole("button", { name: "Undo" }).waitFor();
  // Once reverted, Lines is 6.txt again, and its tab still holds the unsaved " again", which this
  // writes.
  await save("6.txt");
  await expect.poll(readAll).toEqual([
    ["6.txt", `${lines}mine again`],
    ["7.txt", `${talks}my own`],
  ]);
  await showChat();
  // Taking the revert back brings the three files again, with "dear" in the new chapter and the
  // words saved since in 7.txt.
  await row.getByRole("button", { name: "Undo" }).click();
  await expect.poll(readAll).toEqual([
    ["6.txt", "# Costs\ndear"],
    ["7.txt", `${lines}mine again`],
    ["8.txt", `${talks}my own`],
  ]);
  await row.getByText("+2").waitFor();
});

it("lets the user revert an agent's change after saving their own text over it and undoing that", async () => {
  await writeFile(at("a.txt"), "one\n\ntwo\n\nthree\n");
  await openFile("a.txt");
  const line = page.locator(".monaco-editor .view-line", { hasText: "two" });
  await line.click();
  await page.keyboard.press("End");
  await page.keyboard.type("fold");
  await page.getByRole("tab").first().click();
  const command = "sed -i 's/one/eins/; s/two/zwei/' a.txt";
  provider.nextRound({ call: "Bash", input: { command, description: "Translate" } });
  provider.nextRound("Translated.");
  await send("In German, please");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Translated.").waitFor();
  await page.getByRole("tab", { name: "a.txt" }).click();
  // Both sides changed the middle line, so the user's twofold wins there, while eins, which only
  // the agent changed, is kept.
  await page.getByRole("button", { name: "Save my text" }).click();
  const text = () => readFile(at("a.txt"), "utf8");
  await expect.poll(text).toBe("eins\n\ntwofold\n\nthree\n");
  await line.click();
  // Undoing leads from twofold to the agent's zwei, not to the two from before, as the saved text
  // below shows.
  await page.keyboard.press("Control+z");
  await page.keyboard.press("Control+End");
  await page.keyboard.type("four");
  await page.keyboard.press("Control+s");
  await expect.poll(text).toBe("eins\n\nzwei\n\nthree\nfour");
  await page.getByRole("tab").first().click();
  const row = page.getByTestId("review-changes");
  await row.getByText("+2").waitFor();
  await row.hover();
  await row.getByRole("button", { name: "Revert All" }).click();
  // The middle line returns to twofold, which the user had typed before the agent changed it, not
  // to two; four was the user's and remains.
  await row.getByRole("button", { name: /^Revert 1/ }).click();
  await expect.poll(text).toBe("one\n\ntwofold\n\nthree\nfour");
});

it("keeps an unsaved line below a saved one that git puts away and brings back", async () => {
  const git = shellIn(chatWindow.project.path);
  await writeFile(at("list.txt"), "one\nfour\n");
  git("git init -q; save list");
  await writeFile(at("list.txt"), "one\ntwo\nfour\n");
  await openFile("list.txt");
  const saved = page.locator(".monaco-editor .view-line", { hasText: "two" });
  await saved.click();
  await page.keyboard.press("End");
  await page.keyboard.type("\nthree");
  // The stash takes the line two off the disk, below which the unsaved three was typed.
  git("git stash -q");
  // Without this wait, the line could be back on disk before the editor had noticed that it was
  // gone, and the test would prove nothing.
  await saved.waitFor({ state: "detached" });
  git("git stash pop -q");
  await saved.waitFor();
  await page.keyboard.press("Control+s");
  await expect.poll(() => readFile(at("list.txt"), "utf8")).toBe("one\ntwo\nthree\nfour\n");
});

it("tells the model which files hold changes that the user hasn't saved, and shows it the lines that they mean", async () => {
  await writeFile(at("draft.txt"), "one\n<two/>\nthree\n");
  await openFile("draft.txt");
  await page.locator(".monaco-editor .view-line").first().click();
  await page.keyboard.press("Home");
  await page.keyboard.type("more\n");
  const line = page.locator(".monaco-editor .view-line", { hasText: "two" });
  // A triple click selects the whole line with its line break, hence the break after it in the
  // pattern below.
  await line.click({ clickCount: 3 });
  await line.click({ button: "right" });
  // The editor's menu takes no click that ends just after it has opened.
  await page.getByText("Add to previous chat").click({ delay: 200 });
  provider.nextRound("Save it first.");
  await send("Look at my draft");
  await page.getByText("Save it first.").waitFor();
  expect(lastRound()).toMatch(/aren't saved to disk yet: \W*draft\.txt/);
  // The text is JSON, so \W* skips the escaped quotes, and a line break is a backslash with an n.
  // The opening angle bracket has to arrive as an entity, so the user's line can't pass for a tag.
  expect(lastRound()).toMatch(/draft\.txt\W* lines-in-editor=\W*3\W*>\\n&lt;two\/>\\n<\/file-selection>/);
});

it("sends no prompt twice that was too long, and offers no summary once that has failed", async () => {
  // Two finished turns give the conversation a history; the stop button's absence shows that a
  // turn is really over before the next begins.
  for (const word of ["one", "two"]) {
    provider.nextRound(`Answer ${word}.`);
    await send(word);
    await page.getByText(`Answer ${word}.`).waitFor();
    await page.getByTestId("stop-button").waitFor({ state: "detached" });
  }
  const before = provider.requests.length;
  provider.whenever(({ tools }) => tools.length > 0, [{ refuse: 400, message: "prompt is too long" }]);
  await send("three");
  await page.getByText("Choose a model with a larger context window").waitFor();
  const sent = provider.requests
    .slice(before)
    .filter(({ tools }) => tools.length > 0)
    .map(({ messages }) => JSON.stringify(messages));
  // Trying again is allowed, but only with other messages: two equal ones would make the set
  // smaller than the list.
  expect(new Set(sent).size).toBe(sent.length);
  expect(await page.getByTestId("response-failure-compact").count()).toBe(0);
});
