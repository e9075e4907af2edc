/*
 * Drives the running program through a real browser and checks what becomes of a project's chats,
 * tabs, drafts and edits when its folder is copied, reached through a link, opened twice, renamed,
 * replaced or moved. Before each test a new temporary folder, practice provider, program, page and
 * helper client are set up in the shared variables. A test queues the model's rounds in
 * `provider`, acts as the user in `page`, and asks `client` or the disk what was really stored.
 * Rounds are queued before the message or event that uses them up.
 */
import { existsSync } from "node:fs";
import { cp, mkdir, readdir, readFile, rename, rm, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { PermissionMode } from "../contract";
import { addPracticeModel } from "./support/practiceModel";
import { startProvider } from "./support/provider";
import { connectClient, type SocketClient } from "./support/socketClient";
import {
  closePages,
  launchBrowser,
  makeFolder,
  openProject,
  openWindow,
  type RunningVantre,
  startVantre,
} from "./support/vantre";

let browser: Browser;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let provider: Awaited<ReturnType<typeof startProvider>>;
let vantre: RunningVantre;
let client: SocketClient;
let page: Page;
/**
 * Reads `folder` when it's called, so it gives paths only once `beforeEach` has made the folder.
 */
const at = (...names: string[]) => join(folder.path, ...names);

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  [folder, provider] = await Promise.all([makeFolder(), startProvider()]);
  await mkdir(at("work/app"), { recursive: true });
  await writeFile(at("work/app/a.txt"), "mine\n");
  // The link leads to the parent folder, so `link/app` and `work/app` are two paths to one
  // project.
  await symlink(at("work"), at("link"));
  vantre = await startVantre(at("data"), [at("work/app")], provider.env);
  page = await openWindow(browser, vantre.address);
  // A second client is no first window, and takes nobody's project.
  client = await connectClient(vantre.address, "helper");
  await addPracticeModel(client);
  // The page was loaded before the model and this preference were set. The reload after it lets
  // the page start with both.
  await client.request("store:set", "preferences", { lastChosenPermissionMode: PermissionMode.EditFreely });
  await page.reload();
});
// Client and pages go before the program they're connected to, and the folder goes last, because
// the program writes in it. A test that restarts the program must assign the new `vantre` and
// `client` to the shared variables, or these calls would reach the old ones.
afterEach(async () => {
  client.close();
  await closePages(browser);
  await vantre.stop("SIGKILL");
  await provider.stop();
  await folder.remove();
});

/**
 * Holds a whole turn: it queues the answer, sends the text, and returns once the answer is shown
 * and the stop button is gone, so that the next step doesn't meet a running reply. The answer must
 * be a text that the page doesn't show yet, since a locator that matches twice makes `waitFor`
 * fail.
 */
async function say(where: Page, text: string, answer: string): Promise<void> {
  provider.nextRound(answer);
  await where.getByTestId("chat-input").filter({ visible: true }).click();
  await where.keyboard.type(text);
  await where.keyboard.press("Enter");
  await where.getByText(answer).waitFor();
  await where.getByTestId("stop-button").waitFor({ state: "detached" });
}

/**
 * Takes three rounds in one turn: the Read call, the Edit call, and the closing "Changed." that
 * `say` queues last. Afterwards `a.txt` holds "the agent's\n" instead of "mine\n", and the chat
 * has one change to review.
 */
async function changeFile(): Promise<void> {
  provider.nextRound({ call: "Read", input: { file_path: "a.txt" } });
  const change = { old_string: "mine", new_string: "the agent's", what: "Change it", why: "Asked" };
  provider.nextRound({ call: "Edit", input: { file_path: "a.txt", ...change } });
  await say(page, "Change it", "Changed.");
}

/** Shows the folder in the window, or in one of its own. */
async function show(path: string, count: number): Promise<Page> {
  // With a count of 2 `page` stays where it was and the result is a new page. Otherwise `page`
  // itself changes projects and is also the result, so a caller's two variables may be one window.
  if (count === 2) {
    const second = await openWindow(browser, vantre.address);
    await openProject(second, path);
    return second;
  }
  await page.getByRole("button", { name: "Vantre" }).first().click();
  await page.getByRole("menuitem", { name: "Switch project…" }).click();
  await openProject(page, path);
  return page;
}

/** What users and models have said, chat by chat. */
async function saidIn(project: string): Promise<string[][]> {
  // Gives one inner list for each chat, in the order of the host's answer. A message without
  // `variants` or without an original text adds nothing, so two turns come out as ["One", "Two"],
  // without the answers between them.
  const chats = await client.request("chat:get-all-chats", project);
  return Promise.all(
    chats.map(async ({ id }) => {
      const { messages } = await client.request("chat:get-conversation-history", project, id);
      return messages.flatMap(({ messageData }) =>
        "variants" in messageData ? (messageData.variants.original?.text ?? []) : [],
      );
    }),
  );
}

/** The program still writes in the project, and deletes the list of a reply's calls once the reply is stored. */
const copyOpenProject = (to: string) =>
  cp(at("work/app"), at(to), { recursive: true, filter: (path) => !/\.tmp$|calls\.jsonl$/.test(path) });

it.each([1, 2])("keeps a project and its copy apart, in %i window(s)", async (count) => {
  // The edit comes before the copy, so both folders start with the same chat and the same changed
  // file. Whatever differs later was done in one of them alone.
  await changeFile();
  await copyOpenProject("copy");
  const other = await show(at("copy"), count);
  await other.getByText("Changed.").waitFor();
  await say(other, "In the copy", "Said there.");
  // The copy has the history of the change, but no review of it. `count` looks once and doesn't
  // wait, which is why a whole turn is held in the copy first.
  expect(await other.getByRole("button", { name: /^Review/ }).count()).toBe(0);

  const first = count === 2 ? page : await show(at("work/app"), 1);
  await first.getByText("Changed.").waitFor();
  expect(await first.getByText("Said there.").count()).toBe(0);
  await say(first, "In the first", "Said here.");
  await first
    .getByRole("button", { name: /^Review/ })
    .first()
    .click();
  await first.getByRole("button", { name: "Revert All" }).click();
  await first.getByRole("button", { name: "Revert 1 file" }).click();
  // The click returns before the file is written, hence the poll. Once the first project has
  // "mine\n" back, the copy must still have "the agent's\n", or the revert reached the wrong
  // folder.
  await expect.poll(() => readFile(at("work/app/a.txt"), "utf8")).toBe("mine\n");
  expect(await readFile(at("copy/a.txt"), "utf8")).toBe("the agent's\n");

  expect(await saidIn(at("work/app"))).toEqual([["Change it", "In the first"]]);
  const [copied] = await client.request("chat:get-all-chats", at("copy"));
  expect(await saidIn(at("copy"))).toEqual([["Change it", "In the copy"]]);
  // This chat came along with the copied folder. Deleting it there must leave the first project's
  // own chat, so one is still expected.
  await client.request("chat:delete-chat", at("copy"), copied.id);
  expect(await saidIn(at("work/app"))).toHaveLength(1);
});

it.each([1, 2])("knows a project by whatever path it's opened, in %i window(s)", async (count) => {
  await say(page, "One", "First.");
  // With one window `other` is `page`. With two, each message is sent in one window and awaited in
  // the other, which shows that both paths lead to the same live chat.
  const other = await show(at("link/app"), count);
  await other.getByText("First.").waitFor();
  await say(other, "Two", "Second.");
  await page.getByText("Second.").waitFor();
  await say(page, "Three", "Third.");
  await other.getByText("Third.").waitFor();
  expect(await saidIn(at("link/app"))).toEqual([["One", "Two", "Three"]]);
  // `toMatchObject` also compares the length of a list, so there must be exactly one recent
  // project, under its real path and not a second one under `link/app`.
  expect(await client.request("store:get", "recentProjects")).toMatchObject([{ path: at("work/app") }]);
});

it("ends a reply as stopped, keeps the review, and closes a deleted chat, whichever window it was", async () => {
  await changeFile();
  const other = await show(at("work/app"), 2);
  await other.getByText("Changed.").waitFor();
  // With `silence` the reply stays open after this text, so there's still a turn to stop. It's
  // stopped in the window that didn't send the message, and both must show it.
  provider.nextRound("Half a sen", { silence: true });
  await page.getByTestId("chat-input").click();
  await page.keyboard.type("Go on");
  await page.keyboard.press("Enter");
  await other.getByText("Half a sen").waitFor();
  await other.getByTestId("stop-button").click();
  for (const window of [page, other])
    await window
      .getByText(/stopped/i)
      .first()
      .waitFor();
  const [{ id }] = await client.request("chat:get-all-chats", at("work/app"));
  const history = () => readFile(at("work/app/.vantre/chats", `chat-${id}`, "history.jsonl"), "utf8");
  await expect.poll(history).toContain("user_stop");
  // Until the host has told the other window of the turn's end, closing the tab would ask first.
  await other.getByTestId("stop-button").waitFor({ state: "detached" });

  // Closes the chat's tab in this window only. The other window's review button and the host's one
  // entry must outlast it.
  await other.keyboard.press("Control+w");
  await other.getByText("Half a sen").waitFor({ state: "detached" });
  await page
    .getByRole("button", { name: /^Review/ })
    .first()
    .waitFor();
  expect((await client.request("fcs:list", { chatId: id, projectDir: at("work/app") })).entries).toHaveLength(
    1,
  );

  provider.nextRound("Still at it", { silence: true });
  // The first message starts a reply that doesn't end, and is awaited by the answer's text. The
  // second is sent while that reply runs and gets no answer, so its own text is awaited.
  for (const [text, shown] of [
    ["Go on", "Still at it"],
    ["And then", "And then"],
  ]) {
    await page.getByTestId("chat-input").click();
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
    await page.getByText(shown).first().waitFor();
  }
  await client.request("chat:delete-chat", at("work/app"), id);
  await page.getByText(/was deleted in another window/).waitFor();
  await page.getByText("Half a sen").waitFor({ state: "detached" });
  await expect
    .poll(async () => (await client.request("fcs:list", { chatId: id, projectDir: at("work/app") })).entries)
    .toEqual([]);
  // Neither the turn that ran nor the message that waited for it brings the chat back.
  await expect.poll(() => readdir(at("work/app/.vantre/chats"))).not.toContain(`chat-${id}`);
  // The poll above is content with the first moment in which the folder is missing. A late write
  // could make it again after that, so the test waits a little and looks once more.
  await page.waitForTimeout(700);
  expect(await readdir(at("work/app/.vantre/chats"))).not.toContain(`chat-${id}`);
  expect(await client.request("chat:get-all-chats", at("work/app"))).toEqual([]);
});

it("finds chats, a draft and a file's tab again in a project that was renamed, whoever has its old name", async () => {
  await say(page, "One", "First.");
  await page.getByTestId("side-panel-button-folder").click();
  await page.getByRole("treeitem", { name: "a.txt" }).dblclick();
  await page.getByRole("tab", { name: "a.txt" }).waitFor();
  await page.getByRole("tab", { name: "One" }).click();
  await page.getByTestId("chat-input").filter({ visible: true }).click();
  await page.keyboard.type("half a thought");
  // The page stores its draft as it goes, but the tabs with the host, a moment after a change.
  const [{ id }] = await client.request("chat:get-all-chats", at("work/app"));
  // The program is stopped right after this, so the host must have the tabs by then. The chat's
  // tab was chosen last, so its id is the one to wait for.
  await expect
    .poll(async () => (await client.request("chat:get-tab-state", at("work/app")))?.activeTabId)
    .toBe(id);
  client.close();
  await vantre.stop();
  await rename(at("work/app"), at("work/renamed"));
  // The old path now holds a folder with the same chats and files. Going by path or content alone,
  // the program could take it for the project.
  await cp(at("work/renamed"), at("work/app"), { recursive: true });
  // No project is given at this start, so the one that opens must come from what the program kept
  // in `data`.
  vantre = await startVantre(at("data"), [], provider.env);
  client = await connectClient(vantre.address, "helper");
  await page.goto(vantre.address);
  await page.getByText("First.").waitFor();
  await expect
    .poll(() => page.getByTestId("chat-input").filter({ visible: true }).textContent())
    .toBe("half a thought");
  await page.getByRole("tab", { name: "a.txt" }).waitFor();
  expect(await client.request("store:get", "recentProjects")).toMatchObject([{ path: at("work/renamed") }]);
});

it("loses neither a reply nor unsaved text when their project is renamed, and lets nobody have its old name meanwhile", async () => {
  // The turn below calls Bash and Write, and nothing in the test answers a question about
  // permission.
  await client.request("store:set", "preferences", {
    lastChosenPermissionMode: PermissionMode.EverythingYes,
  });
  await page.reload();
  await page.getByTestId("side-panel-button-folder").click();
  await page.getByRole("treeitem", { name: "a.txt" }).dblclick();
  // The editor is there before its text, and letters typed until then are lost.
  await page.locator(".monaco-editor .view-line", { hasText: "mine" }).waitFor();
  await page.locator(".monaco-editor").click();
  await page.keyboard.type("still ");
  await page.getByRole("tab", { name: "Chat" }).click();
  // The command reports its start with `begun` and then waits for `go`, so the test decides when
  // it ends. A running shell keeps its working folder through a rename, so it finds `go` in
  // `work/renamed`.
  const command = "touch begun; until [ -e go ]; do sleep 0.1; done";
  provider.nextRound({ call: "Bash", input: { command, description: "Wait" } });
  provider.nextRound({ call: "Write", input: { file_path: "new.txt", content: "lost" } });
  provider.nextRound("That is all.");
  await page.getByTestId("chat-input").filter({ visible: true }).click();
  await page.keyboard.type("Work");
  await page.keyboard.press("Enter");
  await expect.poll(() => existsSync(at("work/app/begun")), { timeout: 20_000 }).toBe(true);
  await rename(at("work/app"), at("work/renamed"));
  // An empty folder takes the old name while the reply still runs. Opening it must bring up the
  // message about that reply instead.
  await mkdir(at("work/app"));
  const other = await show(at("work/app"), 2);
  await other.getByText("A reply is still being written").waitFor();
  await writeFile(at("work/renamed/go"), "");
  await page.getByText("It was opened again there").waitFor();
  await page.getByText("That is all.").waitFor();
  expect(await client.request("store:get", "recentProjects")).toMatchObject([{ path: at("work/renamed") }]);

  await page.getByRole("button", { name: "OK" }).click();
  await page.getByRole("tab", { name: "a.txt" }).click();
  await page.locator(".monaco-editor").click();
  // Saves what was typed before the rename. It must land in the renamed folder, and the folder
  // with the old name must stay empty, also after the Write call with its relative path.
  await page.keyboard.press("Control+s");
  await expect.poll(() => readFile(at("work/renamed/a.txt"), "utf8")).toContain("still");
  expect(await readdir(at("work/app"))).toEqual([]);
});

it("goes on where the user was writing when their project is renamed", async () => {
  await writeFile(at("work/app/report.md"), "One\n\nTwo\n\nThree\n");
  await page.getByTestId("side-panel-button-folder").click();
  await page.getByRole("treeitem", { name: "report.md" }).dblclick();
  await page.getByText("Edit", { exact: true }).click();
  await page.locator(".monaco-editor .view-line", { hasText: "Two" }).click();
  await page.keyboard.press("End");
  await page.keyboard.type(" and");
  await rename(at("work/app"), at("work/renamed"));
  await page.getByText("It was opened again there").waitFor();
  // Keys go to whatever has the focus, and the test doesn't click again, because the program
  // itself must put the cursor back. "Two" became "Two and" before the rename and must become "Two
  // and a half" after it. Being attached is enough, as the focused element may have no visible
  // size.
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.type(" a half");
  await page.keyboard.press("Control+s");
  await expect
    .poll(() => readFile(at("work/renamed/report.md"), "utf8"))
    .toBe("One\n\nTwo and a half\n\nThree\n");
});

it("follows a renamed project in both windows, and begins anew in both when another folder takes its place", async () => {
  await say(page, "One", "First.");
  const both = [page, await show(at("work/app"), 2)];
  await both[1].getByText("First.").waitFor();
  await rename(at("work/app"), at("work/renamed"));
  for (const window of both) await window.getByText("It was opened again there").waitFor();
  // Sent in one window and awaited in the other, to show that both still share one chat after the
  // rename.
  await say(both[1], "Two", "Second.");
  await page.getByText("Second.").waitFor();

  // The program may still write there.
  await rm(at("work/renamed"), { recursive: true, maxRetries: 10 });
  // The path is the same as before but the folder is new and empty, so neither window may go on
  // showing the old chat, and the host may list none.
  await mkdir(at("work/renamed"));
  for (const window of both) {
    await window.getByText("is another folder than the one that was there before").waitFor();
    expect(await window.getByText("First.").count()).toBe(0);
  }
  expect(await saidIn(at("work/renamed"))).toEqual([]);
});

it("finds a project on another disk again, in both windows, and gives a clone in its old place nothing", async () => {
  await say(page, "One", "First.");
  const other = await show(at("work/app"), 2);
  await other.getByText("First.").waitFor();
  // That's how a folder gets to another disk.
  await copyOpenProject("far/app");
  // The program may add a file while the folder is being deleted. With `maxRetries` Node tries
  // again then, instead of failing at once.
  await rm(at("work/app"), { recursive: true, maxRetries: 10 });
  for (const window of [page, other])
    await window.getByText("If it was moved or renamed, open it where it is now").first().waitFor();
  // The user opens the new place in one window only. The other must follow by itself.
  await show(at("far/app"), 1);
  await page.getByText("First.").waitFor();
  await other.getByText("It was opened again there").waitFor();

  await mkdir(at("work/app"));
  await show(at("work/app"), 1);
  await page.getByTestId("chat-input").waitFor();
  // By now the windows are in different projects: `other` in `far/app` and `page` in the new
  // folder at the old place. The message must reach the first of them only.
  await say(other, "Two", "Second.");
  expect(await saidIn(at("far/app"))).toEqual([["One", "Two"]]);
  // Flattened, because a new chat without messages is as good here as no chat: [[]] and [] both
  // pass.
  expect((await saidIn(at("work/app"))).flat()).toEqual([]);
  expect(await page.getByText("First.").count()).toBe(0);
});

it("tells of a command's end where its project is by then, and leaves alone what took its place", async () => {
  const command = "touch begun; until [ -e go ]; do sleep 0.1; done; echo found";
  // As the command runs in the background, the turn ends with "It runs." while the command still
  // waits for `go`.
  provider.nextRound({ call: "Bash", input: { command, description: "Wait", background: true } });
  await client.request("store:set", "preferences", {
    lastChosenPermissionMode: PermissionMode.EverythingYes,
  });
  await page.reload();
  await say(page, "Look", "It runs.");
  await expect.poll(() => existsSync(at("work/app/begun")), { timeout: 20_000 }).toBe(true);
  await rename(at("work/app"), at("work/renamed"));
  await mkdir(at("work/app"));
  // Nobody types a message for this round: the command's end makes the program ask the model. The
  // answer must therefore be queued before `go` lets the command finish.
  provider.nextRound("Heard.");
  await writeFile(at("work/renamed/go"), "");
  await page.getByText("Heard.").waitFor();
  // Requests that offer no tools are passed over. The last message of the newest remaining one is
  // what the model was told of the command's end.
  const news = provider.requests.findLast(({ tools }) => tools.length > 0)?.messages.at(-1)?.text ?? "";
  // Takes the path after "Output: " up to the first ".txt" and reads that file, so the path told
  // to the model must still be good after the rename.
  expect(await readFile(/Output: (.*?\.txt)/.exec(news)?.[1] ?? "", "utf8")).toBe("found\n");
  expect(news).toContain(at("work/renamed"));
  expect(await readdir(at("work/app"))).toEqual([]);
});

it("shows a chat's modes in another browser and in a copy of its project", async () => {
  await say(page, "One", "First.");
  await page.getByText("Agentic", { exact: true }).click();
  // The click on "Agentic" switches the mode. Waiting for the new name makes sure of that before
  // another window opens the project.
  await page.getByText("Manual", { exact: true }).waitFor();
  // Each page of these tests has a browser's storage of its own.
  const other = await show(at("work/app"), 2);
  await other.getByText("Manual", { exact: true }).waitFor();
  await copyOpenProject("copy");
  const copy = await show(at("copy"), 2);
  await copy.getByText("First.").waitFor();
  await copy.getByText("Manual", { exact: true }).waitFor();
});
