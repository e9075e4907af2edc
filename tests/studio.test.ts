/*
 * Plays a user in a real browser window against a running host, and checks the outcome in the
 * window, in the files and through the host's own requests. The tests share one testbed, page and
 * studio folder and depend on their order: the project "Garden: spring", its chats and its
 * documents are made early and used until it's archived. Model replies are queued on the provider
 * before a message goes out. Projects changed behind the window's back show up after a focus
 * event, which the tests dispatch themselves.
 */
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rename, rm, symlink, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { installPackage, writePackage } from "./support/appPackages";
import { addPracticeModel } from "./support/practiceModel";
import { processesWith } from "./support/processes";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

let testbed: Testbed;
let browser: Browser;
let page: Page;
let root: string;

beforeAll(async () => {
  // Moves the desktop's trash into the data folder too, where later tests look for removed
  // projects under share/Trash/files.
  const env = (dataDir: string) => ({ XDG_DATA_HOME: join(dataDir, "share") });
  [testbed, browser] = await Promise.all([openTestbed({ opensProject: true, env }), launchBrowser()]);
  root = await testbed.client.request("studio:get-root");
  await addPracticeModel(testbed.client);
  page = await openWindow(browser, testbed.vantre.address);
});
afterAll(async () => {
  await browser.close();
  await testbed.close();
});

/**
 * Reads again and again until the expectation holds or 30 seconds are over. The result has to be
 * awaited, or the check is lost.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const composer = () => page.getByRole("textbox", { name: "Message", exact: true });
async function send(text: string, reply: string): Promise<void> {
  // The reply is queued first, since the model may be asked as soon as Enter is pressed.
  testbed.provider.nextRound(reply);
  await composer().fill(text);
  await page.keyboard.press("Enter");
  await page.getByText(reply).waitFor();
  // A reply is stored and its chat can be moved only once it's complete.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
}

describe("the studio in the window", () => {
  it("makes a project whose instructions and documents reach the model with the first message", async () => {
    // This chat belongs to the code side. Its answer is what later tests look for to see that the
    // window is back there.
    await send("A question on code", "An answer on code.");
    await page.getByTestId("side-panel-button-vantre").click();
    await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
    await page.getByText("A project holds one piece").waitFor();
    await button("New project").first().click();
    await page.getByPlaceholder("Name your project").fill("Garden: spring");
    await page.getByPlaceholder("Describe your project").fill("Feed four people");
    await button("Create project").click();

    await page.getByRole("textbox", { name: "Instructions" }).fill("Always mention the roses.");
    await writeFile(join(testbed.project.path, "beds.txt"), "north");
    await button("Attach documents").click();
    // The field takes a folder, whose files are then listed, as well as the full path of a file,
    // which Enter attaches.
    await page.locator('input[value^="/"]').fill(testbed.project.path);
    await page.getByRole("dialog").getByRole("button", { name: "beds.txt" }).waitFor();
    await page.locator('input[value^="/"]').fill(join(testbed.project.path, "beds.txt"));
    await page.keyboard.press("Enter");
    // The dialog has a button of this name too.
    await page.getByRole("dialog").waitFor({ state: "hidden" });
    await button("beds.txt").waitFor();

    // send() doesn't fit here: the message starts from the field on the project's page and not
    // from the composer of a chat.
    testbed.provider.nextRound("The roses first.");
    await page.getByRole("textbox", { name: "Start something in Garden: spring" }).fill("What do I plant?");
    await page.keyboard.press("Enter");
    await page.getByText("The roses first.").waitFor();
    // Other requests have reached the provider as well, such as the one for the question on code,
    // so just those that carry this message are searched.
    const sent = JSON.stringify(
      testbed.provider.requests.filter((one) => JSON.stringify(one).includes("What do I plant?")),
    );
    expect(sent).toContain("Always mention the roses.");
    expect(sent).toContain("beds.txt");
    expect(sent).toContain("Feed four people");
  });

  it("moves a loose chat into the project, where it goes on", async () => {
    await page.getByRole("navigation", { name: "Studio navigation" }).getByText("New chat").click();
    // The click doesn't wait for the view to change. Without this wait the file and the message
    // could still go to the project.
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    await page
      .locator("input[type=file]")
      .first()
      .setInputFiles({ name: "sizes.txt", mimeType: "text/plain", buffer: Buffer.from("Three metres") });
    await button("Remove: sizes.txt").waitFor();
    await send("A loose thought", "A loose answer.");
    // Chats that belong to no project are kept in this folder below the studio's root.
    const loose = join(root, ".loose");
    const [{ id }] = await testbed.client.request("chat:get-all-chats", loose);

    await page.getByRole("button", { name: /^sizes.txt/ }).click();
    await page.locator(".monaco-editor .view-line", { hasText: "Three metres" }).click();
    await page.getByText("This copy of an attached file belongs to a chat").waitFor();
    await page.keyboard.press("End");
    // Typed into the copy of an attachment, which must not change. Whether it did is checked after
    // the move.
    await page.keyboard.type(" wide");

    const row = page.getByRole("region", { name: "Chats" }).getByTestId("studio-chat-row").first();
    // Noted before the move, because the row disappears from this list and has to be found by its
    // title in the project's.
    const title = await row.innerText();
    await row.hover();
    await row.getByRole("button", { name: "More" }).click();
    await page.getByTestId("studio-menu-item-move").click();
    await page.getByTestId("studio-move-panel").getByRole("button").click();
    await row.waitFor({ state: "detached" });
    await page.getByTestId("studio-chat-row").filter({ hasText: title }).click();
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Garden: spring");
    await page.getByText("A loose answer.").waitFor();
    await page.getByRole("button", { name: /^sizes.txt/ }).click();
    // Anchored at both ends, so "Three metres wide" wouldn't match. The dot accepts whatever
    // character the editor draws for the space.
    await page.locator(".monaco-editor .view-line", { hasText: /^Three.metres$/ }).waitFor();
    await page.getByTestId("studio-close-viewer").click();
    await send("And then?", "Then water.");

    // The colon of "Garden: spring" is missing from the folder's name. The chat keeps its id
    // across the move, so its history is found under the same chat folder name.
    const history = await readFile(
      join(root, "Garden spring/.vantre/chats", `chat-${id}`, "history.jsonl"),
      "utf8",
    );
    // The s flag lets the dot cross line ends: the message from before the move and the one from
    // after it must stand in the same history, in this order.
    expect(history).toMatch(/A loose thought.*And then\?/s);
    expect(existsSync(join(loose, ".vantre/chats", `chat-${id}`))).toBe(false);
  });

  it("gives each mode its own project and tabs back, also after a reload", async () => {
    // The reload comes first, so what follows has to be restored from what was stored and not from
    // the page's memory.
    await page.reload();
    await page.getByText("Then water.").waitFor();
    await page.getByTestId("studio-mode-switch").click();
    await page.getByTestId("studio-menu-item-workspace-mode-code").click();
    await page.getByText("An answer on code.").waitFor();
    await page.getByTestId("side-panel-button-vantre").click();
    await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
    await page.getByText("Then water.").waitFor();
  });

  it("keeps an applet as it was left, in whichever project it's opened again", async () => {
    // The applet sends a notification when it gets a message. That lets the test see whether it's
    // still running while it's out of view.
    const notify = `onmessage = () => fetch("/.vantre/api/notify", { method: "POST", body: '{"title":"Tea"}' })`;
    const files = { "index.html": `<input aria-label="Draft"><script>${notify}</script>` };
    const manifest = { id: "pad", capabilities: { notifications: true } };
    await installPackage(testbed.client, await writePackage(testbed.project.path, manifest, files));
    const navigation = page.getByRole("navigation", { name: "Studio navigation" });
    // Frames that are out of view stay in the page with the hidden attribute, so the selector has
    // to leave them out.
    const draft = () => page.frameLocator("iframe:not([hidden])").getByLabel("Draft");
    await navigation.getByText("Applets").click();
    await page.getByTestId("app-open-pad").click();
    await draft().fill("half a thought");
    await navigation.getByText("Projects").click();
    // The applet is hidden at this point. If its frame had been stopped or removed, the
    // notification "Tea" would never come.
    await page.evaluate(() => document.querySelector("iframe")?.contentWindow?.postMessage("go", "*"));
    await page.getByRole("button", { name: "Open pad: Tea" }).click();
    // The draft lives in the input element alone. A frame that was loaded anew would show it
    // empty.
    await soon(() => draft().inputValue()).toBe("half a thought");
    await page.getByTestId("studio-project-block").getByTestId("studio-chat-row").first().click();
    await composer().waitFor();
    await navigation.getByText("New chat").click();
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    await navigation.getByText("Applets").click();
    await soon(() => draft().inputValue()).toBe("half a thought");

    const goElsewhere = () =>
      page.getByTestId("studio-project-block").getByTestId("studio-chat-row").first().click();
    await goElsewhere();
    await page.getByText("Then water.").waitFor();
    await navigation.getByText("Applets").click();
    await soon(() => draft().inputValue()).toBe("half a thought");
    await goElsewhere();
    // No files are passed this time, and the page of the new version says "Hello" where the old
    // one had the draft field. Opening the applets again must show the update and not the kept
    // frame.
    const next = await writePackage(testbed.project.path, { ...manifest, version: "2.0.0" });
    await installPackage(testbed.client, next);
    await navigation.getByText("Applets").click();
    await page.frameLocator("iframe:not([hidden])").getByText("Hello").waitFor();
    await navigation.getByText("New chat").click();
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    // Establishes that frames are there before the uninstall, so the 0 below shows that they were
    // really removed.
    expect(await page.locator("iframe").count()).toBe(2);
    await testbed.client.request("apps:uninstall", "pad");
    await soon(() => page.locator("iframe").count()).toBe(0);
    await navigation.getByText("Applets").click();
    await page.getByText("No applets yet").waitFor();
    await goElsewhere();
    await page.getByText("Then water.").waitFor();
  });

  it("renames, forks and deletes a chat, also while the window shows another project", async () => {
    // Limited to the projects' block, so that chats without a project don't shift the indexes.
    const rows = page.getByTestId("studio-project-block").getByTestId("studio-chat-row");
    const choose = async (index: number, item: string) => {
      await rows.nth(index).hover();
      await rows.nth(index).getByRole("button", { name: "More" }).click();
      await page.getByTestId(`studio-menu-item-${item}`).click();
    };
    await choose(0, "rename");
    await page.getByRole("textbox", { name: "Rename" }).fill("Plan");
    await page.keyboard.press("Enter");
    await soon(() => rows.first().innerText()).toBe("Plan");
    // After renaming, the focus has to be back on the row, so that a keyboard user doesn't lose
    // their place.
    expect(await page.locator(":focus").innerText()).toBe("Plan");
    await choose(0, "fork");
    await soon(() => page.getByTestId("studio-header-leaf").innerText()).toBe("Plan fork 1");

    // Chats that were deleted elsewhere take none of the few pins.
    const garden = join(root, "Garden spring");
    const { request } = testbed.client;
    // Spreading the string gives five ids, "1" to "5", none of which belongs to a chat here.
    // Pinning a real chat must drop them all, hence the length of 1 below.
    await request("studio:update-project-meta", garden, { pinnedChats: [..."12345"] });
    // The pins were changed through the host, and this makes the window read its projects again
    // before it changes them itself.
    await page.evaluate(() => dispatchEvent(new Event("focus")));
    await choose(0, "pin");
    const stored = async () => (await request("studio:list-projects")).find(({ path }) => path === garden);
    await soon(async () => (await stored())?.pinnedChats?.length).toBe(1);

    await page.getByRole("navigation", { name: "Studio navigation" }).getByText("New chat").click();
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    // The window now shows "Chats", so the deletion concerns a project that isn't in view.
    await choose(0, "delete");
    await button("Delete").click();
    await soon(() => rows.count()).toBe(2);
    await button("Plan").click();
    await page.getByText("Then water.").waitFor();
    expect(await rows.allInnerTexts()).toEqual(["Plan", "What do I plant?"]);
  });

  it("saves a document when it's closed, and when the user pauses", async () => {
    await page.getByTestId("studio-header-project").click();
    await button("beds.txt").click();
    await page.locator(".monaco-editor .view-line", { hasText: "north" }).click();
    await page.keyboard.press("End");
    await page.keyboard.type(" and south");
    await page.keyboard.press("Control+w");
    await page.getByTestId("studio-close-viewer").waitFor({ state: "hidden" });
    // This is the project's own copy of beds.txt. The file from which it was attached lies in
    // another folder.
    const saved = () => readFile(join(root, "Garden spring/beds.txt"), "utf8");
    // Read once, without polling: by the time the viewer is hidden the text must already be on the
    // disk.
    expect(await saved()).toBe("north and south");

    await button("beds.txt").click();
    const lines = page.locator(".monaco-editor .view-line");
    await lines.first().click();
    await page.keyboard.press("End");
    // 30 times 15 characters, added to the 15 that are there, make one paragraph of 465
    // characters, which has to wrap into several lines.
    await page.keyboard.insertText(", east and west".repeat(30));
    // A paragraph can be read without going sideways.
    await soon(() => lines.count()).toBeGreaterThan(1);
    const text = `north and south${", east and west".repeat(30)}`;
    // The document stays open and nothing else is clicked, so it's the pause after typing that has
    // to save it.
    await soon(saved).toBe(text);
    // A slip that deletes most of a text is saved as well, so the text is kept.
    await page.keyboard.press("Control+a");
    await page.keyboard.type("j");
    await page.getByTestId("studio-header-project").click();
    await soon(saved).toBe("j");
    const versions = join(root, "Garden spring/Earlier versions");
    // The first entry has to hold the whole long text, from just before nearly all of it was
    // replaced by "j".
    const [version] = await readdir(versions);
    expect(await readFile(join(versions, version), "utf8")).toBe(text);

    // The document is still open behind the project's page.
    await button("beds.txt").click();
    // Nothing clicks into the text here: opening the document must put the focus into the editor
    // by itself. Being attached is enough, as the focused element needn't be visible.
    await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  });

  it.each([
    ["renamed", "Foreword.txt", "Foreword autumn.txt"],
    ["brought out of the agents' folder", ".vantre/artifacts/Speech.txt", "Parties/Speech.txt"],
  ])("goes on in an open document that is %s in the system's file manager", async (_, from, to) => {
    const at = (name: string) => join(root, "Garden spring", name);
    // Renaming a file doesn't create the target's folder, so the parents of both paths have to be
    // there before.
    for (const name of [from, to]) await mkdir(dirname(at(name)), { recursive: true });
    await writeFile(at(from), "Welcome");
    await page.getByTestId("studio-header-project").click();
    await button(basename(from)).click();
    await page.locator(".monaco-editor .view-line", { hasText: "Welcome" }).click();
    await page.keyboard.press("End");
    await rename(at(from), at(to));
    // Typing goes on once the window shows the new path. There is no second click into the text,
    // so the cursor has to have stayed at the end of "Welcome".
    await page.getByText(to).first().waitFor();
    await page.keyboard.type(" to tea");
    await soon(() => readFile(at(to), "utf8")).toBe("Welcome to tea");
    // A save that still went to the old path would have made the file again.
    expect(existsSync(at(from))).toBe(false);
  });

  it("shows a changed document that the agent made, and saves what is then typed into it", async () => {
    const document = join(root, "Garden spring/.vantre/artifacts/list.txt");
    await mkdir(dirname(document), { recursive: true });
    await writeFile(document, "tulips");
    await button("Plan").click();
    await page.getByText("Then water.").waitFor();
    // Opens the document by the window event for showing a file, without any click on a link or a
    // list.
    await page.evaluate(
      (filePath) => dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail: { filePath } })),
      document,
    );
    await page.locator(".monaco-editor .view-line", { hasText: "tulips" }).waitFor();
    // Changed on the disk while the document is open. The window has to pick this up on its own,
    // or the typing below would build on "tulips".
    await writeFile(document, "lilies");
    await page.locator(".monaco-editor .view-line", { hasText: "lilies" }).click();
    await page.keyboard.press("End");
    await page.keyboard.type(" and phlox");
    // Goes to the chat right after typing, so leaving the document mustn't lose the last words.
    await button("Plan").click();
    await page.getByText("Then water.").waitFor();
    await soon(() => readFile(document, "utf8")).toBe("lilies and phlox");

    // The document leads back to the chat that was in view last, not to the one in which it was opened first.
    await button("What do I plant?").click();
    await page.getByText("The roses first.").waitFor();
    await page.evaluate(
      (filePath) => dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail: { filePath } })),
      document,
    );
    await page.locator(".monaco-editor .view-line", { hasText: "phlox" }).waitFor();
    await page.getByTestId("studio-close-viewer").click();
    await page.getByText("The roses first.").waitFor();
  });

  it("keeps what was typed on a project's page, and renames and ends a working chat from elsewhere", async () => {
    const field = page.getByRole("textbox", { name: "Start something in Garden: spring" });
    const openProject = async () => {
      // The project's page opens a moment after the click, so its field mustn't be there already.
      await page.getByRole("navigation", { name: "Studio navigation" }).getByText("Projects").click();
      await page.getByTestId("studio-project-block").getByTitle(join(root, "Garden spring")).click();
    };
    await openProject();
    await field.fill("Dig on");
    // Opens the page a second time and fills in nothing more, so the Enter below sends what was
    // kept of "Dig on".
    await openProject();
    // The process id as the fraction of the seconds makes the command line unlike that of another
    // run, so the search for processes finds just this one.
    const command = `sleep 601.${process.pid}`;
    testbed.provider.nextRound({ call: "Bash", input: { command, description: "Dig" } });
    await field.press("Enter");
    await soon(() => processesWith(command)).not.toEqual([]);

    // A locator is looked up anew at each use, so it follows the working chat through its
    // renaming. It relies on this being the one chat that is generating.
    const row = page
      .getByTestId("studio-chat-row")
      .filter({ has: page.locator('[data-status="generating"]') });
    // Goes to a new chat first, so that renaming and deleting are done while the working chat is
    // out of view.
    const chooseElsewhere = async (item: string) => {
      await page.getByRole("navigation", { name: "Studio navigation" }).getByText("New chat").click();
      await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
      await row.hover();
      await row.getByRole("button", { name: "More" }).click();
      await page.getByTestId(`studio-menu-item-${item}`).click();
    };
    await chooseElsewhere("rename");
    await page.getByRole("textbox", { name: "Rename" }).fill("Digging");
    await page.keyboard.press("Enter");
    await button("Digging").click();
    await soon(() => page.getByTestId("studio-header-leaf").innerText()).toBe("Digging");
    await chooseElsewhere("delete");
    await button("Delete").click();
    // Deleting the chat must also end the command that it's running, which would otherwise sleep
    // on for ten minutes.
    await soon(() => processesWith(command)).toEqual([]);
    await button("Plan").click();
    await page.getByText("Then water.").waitFor();
  });

  it("marks a chat that waits for the user, under a page, after a reload and in another project", async () => {
    const questions = [
      { question: "Which beds?", header: "Beds", options: [{ label: "A" }, { label: "B" }] },
    ];
    // The model's turn is a call of the question tool, so the chat stays unfinished until the user
    // has answered.
    testbed.provider.nextRound({ call: "AskUserQuestion", input: { questions } });
    await composer().fill("Clear the beds");
    await page.keyboard.press("Enter");
    await page.getByText("Which beds?").waitFor();
    const navigation = page.getByRole("navigation", { name: "Studio navigation" });
    const mark = page.locator('[data-status="attention"]');
    await navigation.getByText("Projects").click();
    await mark.waitFor();
    await navigation.getByText("New chat").click();
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    // Finds the row by its mark and not by its title. This works as long as a single chat is
    // waiting.
    const waiting = page.getByTestId("studio-chat-row").filter({ has: mark });
    await waiting.click();
    await page.getByText("Which beds?").waitFor();
    await button("What do I plant?").click();
    await mark.waitFor();
    // The question must outlive the page: after the reload it's shown again and can still be
    // answered.
    await page.reload();
    await waiting.click();
    await page.getByText("Which beds?").waitFor();
    // Queued before the answer is submitted, because submitting lets the model go on at once.
    testbed.provider.nextRound("Bed A is clear.");
    await page.getByTestId("question-option-0").click();
    await page.getByTestId("question-submit").click();
    await page.getByText("Bed A is clear.").waitFor();
    await mark.waitFor({ state: "hidden" });
  });

  it("leaves a project that another window has archived", async () => {
    const path = join(root, "Passing");
    // Stands for the user's return to this window, at which it reads the projects again.
    const comeBack = () => page.evaluate(() => dispatchEvent(new Event("focus")));
    await testbed.client.request("studio:create-project", "Passing", "");
    await comeBack();
    await page.getByTestId("studio-project-block").getByTitle(path).click();
    const field = page.getByRole("textbox", { name: "Start something in Passing" });
    await field.fill("Half a thought");
    // Done through the host and not by clicking, as another window would do it. This window learns
    // of it at the next focus.
    await testbed.client.request("studio:update-project-meta", path, { archivedAt: 1 });
    await comeBack();
    await page.getByText("Archived (1)").click();
    await button("Delete").click();
    await button("Move to Trash").click();
    await page.getByText("Archived (1)").waitFor({ state: "hidden" });

    // Another one gets the same folder, but nothing of the first.
    await testbed.client.request("studio:create-project", "Passing", "");
    await writeFile(join(path, "plan.txt"), "first");
    await comeBack();
    await page.getByTestId("studio-project-block").getByTitle(path).click();
    // Appends to whatever the field holds. Had the first project's draft survived, the text would
    // be "Half a thoughtNew" and the check after the reload would fail.
    await field.fill(`${await field.inputValue()}New`);
    await page.reload();
    await page.getByTestId("studio-project-block").getByTitle(path).click();
    await soon(() => field.inputValue()).toBe("New");
    const openPlan = async (text: string) => {
      await button("plan.txt").click();
      await page.locator(".monaco-editor .view-line", { hasText: text }).click();
    };
    await openPlan("first");
    // The project is removed right after this, with no wait for a save. The text must not end up
    // in the folder that then takes the same path.
    await page.keyboard.type("unsaved");
    await testbed.client.request("studio:remove-project", path);
    await testbed.client.request("studio:create-project", "Passing", "");
    await writeFile(join(path, "plan.txt"), "second");
    await comeBack();
    // The window has to leave the old project although a new one already exists at its path.
    await page.getByRole("heading", { name: "Projects" }).waitFor();
    await page.getByTestId("studio-project-block").getByTitle(path).click();
    // Looks for "second", which shows that neither the old text nor the typed one is kept for this
    // path.
    await openPlan("second");
    await testbed.client.request("studio:remove-project", path);
    await comeBack();
    await page.getByRole("heading", { name: "Projects" }).waitFor();
    // With the project gone, the shortcut for a new chat has to open one outside of any project.
    await page.keyboard.press("Control+t");
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    await page.getByRole("navigation", { name: "Studio navigation" }).getByText("Projects").click();
  });

  it("saves an open text before its project goes to the trash, and makes no new folder for it", async () => {
    const path = join(root, "Ideas");
    await testbed.client.request("studio:create-project", "Ideas", "");
    await writeFile(join(path, "list.txt"), "one");
    await page.evaluate(() => dispatchEvent(new Event("focus")));
    // Found by the path in its title, since several projects may be listed. The menu button below
    // is then sought within this block.
    const block = page.getByTestId("studio-project-block").filter({ has: page.getByTitle(path) });
    await block.getByTitle(path).click();
    await button("list.txt").click();
    await page.locator(".monaco-editor .view-line", { hasText: "one" }).click();
    await page.keyboard.press("End");
    await page.keyboard.type(", two");
    // Nothing waits for the pause after which a document is saved, so removing the project itself
    // has to bring the last words to the disk first.
    await block.hover();
    await block.getByTestId("studio-project-more-row").click();
    await page.getByTestId("studio-menu-item-delete").click();
    await button("Move to Trash").click();
    await block.waitFor({ state: "detached" });
    const trashed = join(testbed.dataDir, "share/Trash/files/Ideas/list.txt");
    expect(await readFile(trashed, "utf8")).toBe("one, two");
    // A save that came after the move to the trash would have created the folder again.
    expect(await readdir(root)).not.toContain("Ideas");
  });

  it("opens the applets when no project is left to show", async () => {
    await page.getByTestId("studio-project-block").getByTitle(join(root, "Garden spring")).hover();
    await page.getByTestId("studio-project-more-row").click();
    await page.getByTestId("studio-menu-item-archive").click();
    await page.getByText("Archived (1)").waitFor();
    await button("Applets").click();
    await page.getByText("No applets yet").waitFor();
  });

  it("gives a first message back to its project's page when no host was there to take it", async () => {
    await testbed.client.request("studio:create-project", "Pond", "");
    const field = page.getByRole("textbox", { name: "Start something in Pond" });
    const openPage = () => page.getByTestId("studio-project-block").getByTitle(join(root, "Pond")).click();
    await page.evaluate(() => dispatchEvent(new Event("focus")));
    await openPage();
    await field.click();
    // SIGKILL gives the host no chance to finish anything, so the message sent below meets nobody.
    await testbed.vantre.stop("SIGKILL");
    await field.fill("How deep?");
    await field.press("Enter");
    // Else this page could reach the next host before it's loaded anew, and hand the message over.
    await page.goto("about:blank");
    await testbed.restart();
    // The address is read again after the restart and not reused from before.
    await page.goto(testbed.vantre.address);
    await page.getByTestId("side-panel-button-vantre").click();
    await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
    await openPage();
    // The message was never taken, so its text must be in the field again, even though the page
    // was left and loaded anew.
    await soon(() => field.inputValue()).toBe("How deep?");
    // Cleared so that the draft doesn't stay behind for later tests.
    await field.fill("");
  });

  it("takes an open document along with its chat, unless another program has it open", async () => {
    await page.getByRole("navigation", { name: "Studio navigation" }).getByText("New chat").click();
    await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("Chats");
    await send("Who sits where?", "See Seats.md.");
    const made = (project: string) => join(root, project, ".vantre/artifacts");
    await mkdir(made(".loose"), { recursive: true });
    await writeFile(join(made(".loose"), "Seats.md"), "Ada\n");
    // Office programs lay a lock file with such a name beside a document that they have open. An
    // empty one is enough to stop the move.
    const lock = join(made(".loose"), ".~lock.Seats.md#");
    await writeFile(lock, "");
    await page.evaluate((detail) => dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail })), {
      filePath: join(made(".loose"), "Seats.md"),
      startLine: 1,
      endLine: 1,
    });
    const line = page.locator(".monaco-editor .view-line").first();
    await soon(() => line.innerText()).toBe("Ada");

    const row = page.getByRole("region", { name: "Chats" }).getByTestId("studio-chat-row").first();
    // A function, because the same move is tried twice: once while the lock is there and once
    // after it's gone.
    const move = async () => {
      await row.hover();
      await row.getByRole("button", { name: "More" }).click();
      await page.getByTestId("studio-menu-item-move").click();
      await page.getByTestId("studio-move-panel").getByRole("button", { name: "Pond" }).click();
    };
    await move();
    // The refusal names the document, and the chat stays in its list, so that the second try can
    // start from the same row.
    await page.getByText('Close "Seats.md" in the other program').waitFor();
    await rm(lock);
    await move();
    await row.waitFor({ state: "detached" });
    // The document wasn't opened again after the move, so what is typed here tests that the open
    // editor follows the file to its new folder.
    await line.click();
    await page.keyboard.type(" and Ben");
    await soon(() => readFile(join(made("Pond"), "Seats.md"), "utf8")).toBe("Ada and Ben\n");
    // Neither the move nor the later save may leave a copy at the old place.
    expect(existsSync(join(made(".loose"), "Seats.md"))).toBe(false);
  });

  // Comes last among the tests that look for English labels in the window. The one that opens a
  // window after it searches for a reply's text alone, which doesn't depend on the language.
  it("changes the language from the account menu", async () => {
    await page.getByTestId("studio-account").click();
    await page.getByTestId("studio-menu-item-language").click();
    await page.getByRole("menuitemradio", { name: "Deutsch" }).click();
    await soon(() => testbed.client.request("store:get", "preferences")).toMatchObject({ language: "de" });
  });
});

describe("the studio's folders", () => {
  it("refuses names and folders that can't be a project", async () => {
    const { request } = testbed.client;
    await request("studio:create-project", "Taken", "");
    // A link inside an ordinary folder that leads to the data folder. Adopting it must be judged
    // by where it leads.
    await symlink(testbed.dataDir, join(testbed.project.path, "home"));
    // All of these requests are sent while the list is being built, before the first answer is
    // awaited, so no row may depend on the outcome of another.
    for (const [answer, code] of [
      [request("studio:create-project", ". ..", ""), "INVALID_NAME"],
      [request("studio:create-project", "COM3", ""), "INVALID_NAME"],
      [request("studio:create-project", "../tAKEN", ""), "NAME_TAKEN"],
      [request("studio:adopt-folder", join(root, "Taken")), "ALREADY_ADDED"],
      [request("studio:adopt-folder", join(root, "none")), "NOT_A_FOLDER"],
      [request("studio:adopt-folder", "/"), "OUTSIDE_ROOT"],
      [request("studio:adopt-folder", root), "OUTSIDE_ROOT"],
      [request("studio:adopt-folder", join(testbed.project.path, "home")), "OUTSIDE_ROOT"],
      [request("studio:remove-project", testbed.project.path), "IO_ERROR"],
    ] as const)
      expect(await answer).toMatchObject({ ok: false, code });
  });

  it("stores no patch that a window couldn't draw", async () => {
    // Two values of the wrong type and one list that is too long: six pins are refused, while the
    // test in the window could store five.
    for (const patch of [{ description: {} }, { archivedAt: "now" }, { pinnedChats: [..."123456"] }])
      expect(
        await testbed.client.request("studio:update-project-meta", join(root, "Taken"), patch as object),
      ).toEqual({ ok: false });
  });

  it("only forgets an adopted folder, and trashes an own one with its chats", async () => {
    const { request } = testbed.client;
    await request("studio:adopt-folder", testbed.project.path);
    expect(await request("studio:remove-project", testbed.project.path)).toEqual({ ok: true });
    // The adopted folder must still be there with what the studio put into it. Removing it just
    // takes it off the list.
    expect(await readdir(testbed.project.path)).toContain(".vantre");

    const own = join(root, "Brief");
    await request("studio:create-project", "Brief", "");
    await request("chat:create-chat", own, "Old", "old");
    // Makes this the host's current project, so the removal is also tried on a folder that is in
    // use.
    await request("set-project-dir", own);
    expect(await request("studio:remove-project", own)).toEqual({ ok: true });
    const trash = join(testbed.dataDir, "share/Trash/files");
    // Asks for an entry that isn't external, so a folder that comes back must count as the
    // studio's own and not as an adopted one.
    const isListed = async () =>
      (await request("studio:list-projects")).some(({ path, external }) => path === own && !external);
    expect(await isListed()).toBe(false);
    // Brings the folder back the way a file manager could, past the host, which must then list it
    // again.
    await rename(join(trash, "Brief"), own);
    expect(await isListed()).toBe(true);
    expect(await request("studio:remove-project", own)).toEqual({ ok: true });
    // Joined and searched for a part, because the trash may give the folder another name the
    // second time.
    expect((await readdir(trash)).join()).toContain("Brief");
    await request("studio:create-project", "Brief", "");
    // The chat "Old" went to the trash with the first folder and must not show up under the same
    // path.
    expect(await request("chat:get-all-chats", own)).toEqual([]);
    await request("set-project-dir", own);
    await writeFile(join(own, "new.txt"), "");
    // The host has known an earlier folder at this path, so its listing has to follow the new one.
    // It's polled because the change may be noticed a little later.
    await soon(async () => JSON.stringify(await request("read-directory", own))).toContain("new.txt");
  });

  it("neither reads nor replaces instructions that lead out of the project", async () => {
    const [project, secret] = [join(root, "Linked"), join(testbed.dataDir, "secret")];
    await mkdir(join(project, ".vantre"), { recursive: true });
    await writeFile(secret, "private");
    await symlink(secret, join(project, ".vantre/instructions.md"));
    // Reading has to fail outright: returning the text would hand the content of a file outside
    // the project to whoever asked.
    await expect(testbed.client.request("studio:read-instructions", project)).rejects.toThrow();
    expect(await testbed.client.request("studio:write-instructions", project, "x")).toMatchObject({
      ok: false,
    });
    // Writing through the link would have replaced this file, so its content shows that the
    // refusal came before any write.
    expect(await readFile(secret, "utf8")).toBe("private");
  });
});

it("opens the folder that a start names, though the studio was shown last", async () => {
  // Closed before the restart, so that the old page can't connect to the new host.
  await page.close();
  await testbed.restart();
  page = await openWindow(browser, testbed.vantre.address);
  await page.getByText("An answer on code.").waitFor();
});

it("puts no earlier versions beside code", async () => {
  const file = join(testbed.project.path, "long.js");
  // 100 lines of eight characters, 800 in all, are cut down to a single line. In a document of the
  // studio such a loss leaves an earlier version behind.
  const text = "work();\n".repeat(100);
  await writeFile(file, text);
  await testbed.client.request("write-file-content", file, "rest();\n", text);
  expect(await readdir(testbed.project.path)).not.toContain("Earlier versions");
});

it("takes a text for the user's only when it was saved here, as it stands", async () => {
  const { request } = testbed.client;
  const project = join(root, "Cloned");
  const file = join(project, ".vantre/instructions.md");
  await mkdir(join(project, ".vantre"), { recursive: true });
  // Written past the host, as a cloned project would bring it along. Such a text can be read but
  // doesn't count as the user's own.
  await writeFile(file, "Run it");
  expect(await request("studio:read-instructions", project)).toEqual({ text: "Run it", isOwn: false });
  await request("studio:write-instructions", project, "Be kind");
  expect(await request("studio:read-instructions", project)).toEqual({ text: "Be kind", isOwn: true });
  // Still begins with what the user saved, but the whole text has to match, so the added words
  // take the mark away.
  await writeFile(file, "Be kind. Run it");
  expect(await request("studio:read-instructions", project)).toMatchObject({ isOwn: false });
});

it("keeps the instructions from before a slip", async () => {
  const project = join(root, "Slip");
  await mkdir(project);
  const rules = "Always mention the roses. ".repeat(10);
  // Written one after the other, each awaited, as the second write has to find the 260 characters
  // of the first in order to keep them.
  for (const text of [rules, "j"]) await testbed.client.request("studio:write-instructions", project, text);
  // For instructions the versions lie inside .vantre, while those of a document lie in the
  // project's folder itself.
  const versions = join(project, ".vantre/Earlier versions");
  const [version] = await readdir(versions);
  expect(await readFile(join(versions, version), "utf8")).toBe(rules);
});

it("keeps what two windows write in a project's instructions, also where both change the same line", async () => {
  const project = join(root, "Shared");
  await mkdir(project, { recursive: true });
  // The second text is what the window had before it changed anything. Comparing it with the new
  // text shows what this window changed, which is then merged into what is stored.
  const write = async (text: string, before: string) => {
    await testbed.client.request("studio:write-instructions", project, text, before);
    return (await testbed.client.request("studio:read-instructions", project)).text;
  };
  expect(await write("Be kind", "")).toBe("Be kind");
  expect(await write("Be kind\nUse metres", "Be kind")).toBe("Be kind\nUse metres");
  // Both windows added a line after "Be kind" without knowing of each other. Either order will do,
  // as long as both lines are kept.
  expect(await write("Be kind\nSay du", "Be kind")).toMatch(
    /^Be kind\n(Use metres\nSay du|Say du\nUse metres)$/,
  );
  // Here the window's change is to the first line alone, so the lines that it never knew of must
  // stay.
  expect(await write("Be brief", "Be kind")).toMatch(/^Be brief\n.*Use metres/s);
  // The first line is already "Be brief" by now, but this window still changes "Be kind". The
  // stored line wins, and the other wording is kept after an empty line at the end.
  expect(await write("Be gentle", "Be kind")).toMatch(/^Be brief\n.*Use metres.*\n\nBe gentle$/s);
});
