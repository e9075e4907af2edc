/*
 * Drives the program's window in a real browser from screen to screen and expects findBarriers to
 * return an empty list for what is shown, first in the current theme and then in the other. The
 * last test does no such scan: it works with key presses alone and asserts where the focus lands.
 * The helpers share browser, bed and page. A testbed has to be in bed before show can fill page
 * from its address, and the locators are built from whatever page holds when they are called.
 * Replies of the model are queued on the bed's provider before the message that uses them goes
 * out.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Locator, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import { PermissionMode, type StoredPreferences } from "../contract";
import { installPackage, writePackage } from "./support/appPackages";
import { findBarriers } from "./support/axe";
import { showBenchmark } from "./support/benchmarks/playground";
import { asksForNames, folderNames, writeSources } from "./support/codeMaps";
import { createPlan, playChildren } from "./support/planModel";
import { addPracticeModel } from "./support/practiceModel";
import { findProgram, needsProgram } from "./support/programs";
import { GIT_ENV, shellIn } from "./support/repository";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

let browser: Browser;
let bed: Testbed;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
afterEach(async () => {
  // The optional calls matter when a test fails early: page or bed may still be undefined then,
  // and a second error here would only hide the first.
  await page?.close();
  // In good order, so that its browser has let go of the data folder.
  await bed?.vantre.stop();
  await bed?.close();
});

/**
 * XDG_DATA_HOME stands after the spread, so it wins over an entry of the same name in GIT_ENV and
 * keeps the data under the folder passed in.
 */
const env = (dataDir: string) => ({ ...GIT_ENV, XDG_DATA_HOME: `${dataDir}/share` });
/**
 * Playwright ignores `exact` for a regular expression, so /^Review/ still matches a longer label,
 * while a string has to match the whole name.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const rail = (id: string) => page.getByTestId(`side-panel-button-${id}`);
const press = (key: string) => page.keyboard.press(key);
/**
 * An element contains itself, so this holds both when the target has the focus and when something
 * inside it does, such as a field in a dialog.
 */
const focused = (target: Locator) => target.evaluate((element) => element.contains(document.activeElement));
/**
 * Polled, because the program may move the focus a moment after the key press or click that caused
 * it.
 */
const expectFocus = (target: Locator) => expect.poll(() => focused(target)).toBe(true);

async function show(): Promise<void> {
  page = await openWindow(browser, bed.vantre.address);
  await page.emulateMedia({ reducedMotion: "reduce" });
}

/** A window on a small project, under git where that is installed, with changes that aren't committed. */
async function openProject(preferences: StoredPreferences = {}, prepare?: () => Promise<unknown>) {
  bed = await openTestbed({ opensProject: true, env });
  // Later tests depend on these texts: "Buys" shows that the editor has loaded, "return count" is
  // what the Edit calls replace, and "count: number" is awaited as a search hit.
  writeSources(bed.project.path, {
    "shop/buy.ts": '// Buys one.\nimport { save } from "../store/save";\nexport const buy = () => save(1);\n',
    "store/save.ts": "export function save(count: number) {\n  return count;\n}\n",
    "notes.md": "# Notes\n\nSee [the shop](https://shop.example).\n",
    ".gitignore": "built.log\n.vantre\n",
    "built.log": "ignored\n",
  });
  // The extra line in notes.md comes after `save First`, and new.txt is written later still, so
  // source control has one altered file and one new file to show.
  if (findProgram("git")) shellIn(bed.project.path)("git init -qb main; save First; echo more >> notes.md");
  await writeFile(join(bed.project.path, "new.txt"), "new\n");
  await addPracticeModel(bed.client);
  // Preferences and whatever prepare does reach the host before show opens the window, so the page
  // finds them on its first load. prepare may use bed, which is set by now.
  await bed.client.request("store:set", "preferences", preferences);
  await prepare?.();
  await show();
  await page.getByTestId("chat-input").waitFor();
}

async function send(text: string): Promise<void> {
  // fill replaces what the field held and also focuses it, which is why Enter can go to the page's
  // keyboard without naming a target.
  await page.getByTestId("chat-input").fill(text);
  await press("Enter");
}

/** Checks what the window shows, changes the theme under it, and checks again. */
async function check(screen: string): Promise<void> {
  // Scans with the given rules, or without a restriction when none are passed, and hands back the
  // theme it found so that check can choose the other one.
  const look = async (only?: string[]) => {
    const theme = await page.locator("html").getAttribute("data-theme");
    // A soft expectation records the failure and lets the test go on, so one run can report the
    // barriers of several screens and of both themes.
    expect.soft(await findBarriers(page, only), `${screen}, ${theme}`).toEqual([]);
    return theme;
  };
  // "dark" gives "light"; anything else, a missing attribute included, gives "dark". The theme
  // isn't put back, so if one check goes from light to dark, the next starts in dark and ends in
  // light.
  const theme = (await look()) === "dark" ? "light" : "dark";
  // The whole preferences object is written back, so it is read first; otherwise the permission
  // mode and other settings of the test would be lost with the change of theme.
  const preferences = (await bed.client.request("store:get", "preferences")) as StoredPreferences;
  await bed.client.request("store:set", "preferences", { ...preferences, theme });
  // Without this wait the second scan could still measure the colours of the old theme.
  await page.locator(`html[data-theme="${theme}"]`).waitFor();
  // A theme changes nothing but colours.
  await look(["color-contrast", "link-in-text-block"]);
}

/** Checks the menu, list or dialog that has just been opened, and closes it. */
async function checkPopup(screen: string, role: "menu" | "dialog" | "listbox"): Promise<void> {
  // With several elements of the role, the last in document order is taken. The locator is
  // resolved anew at each use, so another one still visible after Escape would keep the final wait
  // from ending.
  const popup = page.getByRole(role).last();
  await popup.waitFor();
  await check(screen);
  await press("Escape");
  await popup.waitFor({ state: "hidden" });
}

it("the first run and the landing page", async () => {
  bed = await openTestbed({ env });
  // Written before the window opens, so that the page starts with the first run instead of the
  // landing page. No project is opened here, as openProject would do.
  await bed.client.request("store:set", "onboardingDone", false);
  await show();
  await button("Set up a model").waitFor();
  await check("first run");
  await button("Skip — open a project").click();
  // The picker counts as ready once an input holds a path that starts at the root.
  await page.locator('input[value^="/"]').waitFor();
  await check("folder picker");
  await bed.client.request("store:set", "onboardingDone", true);
  await page.reload();
  await button("Open folder…").waitFor();
  await check("landing");
});

it("a chat and its review", async () => {
  await openProject({ lastChosenPermissionMode: PermissionMode.AskBeforeEdits });
  await check("empty chat");
  // Dismissed only after the first check, so that the scan of the empty chat may include the
  // announcement.
  await page.getByTestId("feature-announcement-dismiss").click();
  // Typed key by key, because the command list answers to typing. What is left of the slash does
  // no harm later, as send replaces the field's content.
  await page.getByTestId("chat-input").pressSequentially("/");
  await checkPopup("command list", "listbox");

  const { provider } = bed;
  const change = { file_path: "store/save.ts", old_string: "return count", new_string: "return count + 1" };
  // Each nextRound is one reply of the model. The project has no missing.ts, so the second Read
  // fails and the chat shows a failed call beside one that worked.
  provider.nextRound(
    { reasoning: "Reading comes first." },
    "I'll look.",
    { call: "Read", input: { file_path: "store/save.ts" } },
    { call: "Read", input: { file_path: "missing.ts" } },
  );
  provider.nextRound({ call: "Edit", input: { ...change, what: "Count on", why: "Asked" } });
  // `exit 3` makes the command fail after it was allowed, which gives the finished chat a failed
  // command as well.
  provider.nextRound({ call: "Bash", input: { command: "touch made; exit 3", description: "Make" } });
  // One reply brings a heading, a link, inline code, a code block, a table, a quote and a ticked
  // list item, so a single scan covers them together.
  provider.nextRound(
    "## Done\n\nSee [the guide](https://guide.example) and `save`.\n\n```ts\n// One more\nconst n = save(1) + 'a';\n```\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n> Mind this.\n\n- [x] counted",
  );
  await send("Count on");
  await page.getByTestId("permission-allow-once").waitFor();
  // Typed letters reach the message even if the question takes the keyboard meanwhile.
  await page.getByTestId("chat-input").pressSequentially("And then this");
  // The turn is held up by the open question at this point, so the message waits in the queue
  // instead of starting a turn.
  await press("Enter");
  await page.getByRole("tabpanel").getByText("And then this").waitFor();
  await check("tool calls, a change that asks, and a queue");
  await page.getByTestId("permission-allow-once").click();
  // This text belongs to the Bash call. Waiting for it first makes sure that the buttons used next
  // are those of the second question, not of the edit just allowed.
  await page.getByText("made;").waitFor();
  await page.getByTestId("permission-deny").waitFor();
  await check("a command that asks");
  await page.getByTestId("permission-allow-once").click();
  await page.getByText("Mind this.").waitFor();
  // The stop button leaves when the turn is over; scanning earlier would catch the window while it
  // still changes.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  await check("a reply");
  provider.nextRound({ refuse: 400, message: "Not like this." });
  await send("Once more");
  await page.getByText("Not like this.").first().waitFor();
  await check("a failed turn");

  await button(/^Review/)
    .first()
    .click();
  await page.getByTestId("review-diff-accept-0").waitFor();
  await rail("folder").click();
  await check("review");
  await rail("chatHistory").click();
  await page.getByRole("complementary").getByText("Count on").filter({ visible: true }).first().waitFor();
  await check("history");
});

it("the menus of a chat, and a question", async () => {
  await openProject();
  await press("Control+Shift+Slash");
  // The picker may show up as a dialog or as a listbox, and first() avoids an error when both
  // match. checkPopup needs one fixed role, so the check and Escape are written out here.
  await page.getByRole("dialog").or(page.getByRole("listbox")).first().waitFor();
  await check("model picker");
  await press("Escape");
  await rail("vantre").click();
  await checkPopup("the program's menu", "menu");
  await page.getByRole("tab").first().click({ button: "right" });
  await checkPopup("a tab's menu", "menu");
  await rail("bugReport").click();
  await checkPopup("report", "dialog");
  const options = ["Red", "Blue"].map((label) => ({ label, description: `All in ${label}` }));
  const questions = ["Wall", "Door"].map((header) => ({
    header,
    question: `${header}?`,
    options,
    multiSelect: false,
  }));
  // The question is never answered: the test ends with the turn still waiting, and the stop in
  // afterEach has to cope with that.
  bed.provider.nextRound({ call: "AskUserQuestion", input: { questions } });
  await send("Paint");
  await page.getByTestId("question-dialog").waitFor();
  await check("question");
});

describe("under git", () => {
  needsProgram("git");
  it("files, source control and the terminal", async () => {
    await openProject();
    await rail("folder").click();
    await page.getByRole("treeitem", { name: "shop", exact: true }).click();
    await page.getByRole("treeitem", { name: "buy.ts", exact: true }).dblclick();
    await page.locator(".monaco-editor").getByText("Buys").waitFor();
    await check("file tree and editor");
    // press focuses the tree before it sends the key, so the menu opens for the tree without the
    // mouse.
    await page.getByRole("tree").press("Shift+F10");
    await checkPopup("a file's menu", "menu");
    await page.locator(".monaco-editor").click();
    // One typed letter is enough to give the file unsaved changes. Delete then goes to the tab,
    // not to the editor, and brings up the question whether to discard them.
    await page.keyboard.type("x");
    await page.getByRole("tab", { name: "buy.ts" }).press("Delete");
    await button("Discard").waitFor();
    await check("unsaved changes");
    await button("Discard").click();
    await page.getByTestId("split-pane-vertical").click();
    await page
      .getByPlaceholder(/^Search/)
      .first()
      .fill("save");
    // "save" occurs in both source files, but "count: number" only in store/save.ts, so this text
    // proves that the search has returned its hits.
    await page.getByText("count: number").waitFor();
    await check("search, and two panes");
    await rail("folder").click();
    await rail("sourceControl").click();
    await page.getByText("new.txt").last().waitFor();
    await page.getByRole("region", { name: "Source Control" }).getByTitle("notes.md").click();
    // "more" is the line that openProject appended to notes.md, so its appearance means the
    // changes themselves are shown, not just the file's name.
    await page.getByTestId("source-control-tab").getByText("more", { exact: true }).waitFor();
    await rail("terminal").click();
    await page.locator(".xterm").click();
    await press("Control+Shift+Backquote");
    await page.getByTestId("terminal-tab-bar").waitFor();
    await check("source control and terminal");
    await page.getByTestId("scm-branch-switcher").click();
    await expectFocus(page.getByRole("dialog"));
    // Stepping backwards from where the dialog put the focus must stay inside it. Any element of
    // the dialog will do, as expectFocus accepts descendants.
    await press("Shift+Tab");
    await expectFocus(page.getByRole("dialog"));
    await checkPopup("branches", "dialog");
  });
});

it("a browser tab, the code map and the database", async () => {
  await openProject({ lastChosenPermissionMode: PermissionMode.EverythingYes });
  // A standing answer for requests that match, unlike the rounds below, which are used up in
  // order.
  bed.provider.whenever(asksForNames, folderNames);
  // The address is on this machine, with a port on which the test starts nothing, so the page
  // can't load and the help card for errors appears.
  bed.provider.nextRound({ call: "OpenBrowserTab", input: { url: "127.0.0.1:2" } });
  bed.provider.nextRound("Nobody is there.");
  await send("Look");
  await page.getByText("Nobody is there.").waitFor();
  await page.getByTestId("error-help-card").waitFor();
  await check("browser tab");
  await button("Close browser panel").click();
  await page.getByText("Agentic", { exact: true }).click();
  await rail("database").click();
  await page.getByLabel("Password:").waitFor();
  await check("database and manual mode");
  await rail("graph").click();
  await page.getByTestId("code-map").locator("[role=button]").first().click();
  await check("code map");
});

it("a plan and mission control", async () => {
  await openProject(
    { enableDAGOrchestration: true, lastChosenPermissionMode: PermissionMode.EditFreely },
    () =>
      bed.client.request("store:set", "orchestrationModels", [
        { providerId: "practice", modelId: "practice-large" },
      ]),
  );
  // Only the implementation of b gets a silent reply; undefined leaves the other tasks to what
  // playChildren does by default. With a before b and b before c, a completes, b hangs and c has
  // to wait, so mission control shows unfinished work beside finished work.
  playChildren(bed.provider, ({ role, taskId }) =>
    taskId === "b" && role === "implementation" ? [{ silence: true }] : undefined,
  );
  bed.provider.nextRound(createPlan({ a: [], b: ["a"], c: ["b"] }));
  bed.provider.nextRound("The plan is ready.");
  await send("Build it all");
  await page.getByText("The plan is ready.").waitFor();
  await check("plan");
  await page.getByTestId("execute-plan").click();
  await page.getByTestId("dag-review-dashboard").click();
  await page.getByTestId("dag-node-a").getByText("Completed").click();
  await check("mission control");
});

it("every page of the settings", async () => {
  await openProject({}, async () =>
    writeSources(bed.project.path, {
      ".vantre/skills/tables/SKILL.md":
        "---\nname: tables\ndescription: Count the columns.\n---\nCount them.\n",
    }),
  );
  await rail("settings").click();
  const tabs = page.getByTestId(/^settings-tab-/);
  // all() returns what is there at the moment and doesn't wait, so without this line the loop
  // could run over an empty list and check nothing.
  await tabs.first().waitFor();
  for (const tab of await tabs.all()) {
    await tab.click();
    // Waits for the content of the chosen page: children of a container that isn't hidden, with at
    // least one visible word character, or else a radio button.
    await page
      .locator(".settings-scrollable-content > :not([hidden]) > *")
      .first()
      .getByText(/\w/)
      .filter({ visible: true })
      .or(page.getByRole("radio"))
      .first()
      .waitFor();
    await check(`settings: ${await tab.innerText()}`);
  }
  await page.getByTestId("settings-tab-skills").click();
  await button(/^Toggle details for tables/).click();
  await check("an installed skill");
  await page.getByTestId("settings-tab-mcp_servers").click();
  await button("Add Server").click();
  await page.getByRole("dialog", { name: "Add MCP Server" }).waitFor();
  await check("a new MCP server");
  await button("Cancel").click();
  await page.getByTestId("settings-tab-benchmark").click();
  await showBenchmark(page, "Aider Polyglot Benchmark");
  await check("a benchmark's form");
});

it("routines, apps, the companion and the studio", async () => {
  await openProject({}, async () => {
    await bed.client.request("store:set", "companionConfig", { enabled: true });
    // The package is installed before the window opens; its id "notes" is what the button
    // app-open-notes is found by further down.
    await installPackage(bed.client, await writePackage(bed.project.path, { id: "notes" }));
  });
  await page.getByTestId("feature-announcement-cta").click();
  await button(/^Morning brief/).waitFor();
  await check("routines");
  await button(/^Morning brief/).click();
  await page.getByText(/^Next: /).waitFor();
  await check("a routine's form");
  await button("Create routine").click();
  // Queued between creating and running the routine, because the run takes this reply as its final
  // output.
  bed.provider.nextRound("All is calm.");
  await button("Run now").click();
  await page.getByRole("region", { name: "Final output" }).getByText("All is calm.").waitFor();
  await check("a routine's run");

  await rail("apps").click();
  await page.getByTestId("app-open-notes").waitFor();
  await rail("companion").click();
  await page.getByLabel("Message the Companion").waitFor();
  await check("apps and the companion");

  await rail("vantre").click();
  await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
  await page.getByText("A project holds one piece").waitFor();
  await check("studio");
  await button("New project").first().click();
  await page.getByPlaceholder("Name your project").fill("Garden");
  await check("a new project of the studio");
  await button("Create project").click();
  await page.getByRole("textbox", { name: "Start something in Garden" }).fill("What do I plant?");
  await check("a project of the studio");
  bed.provider.nextRound("The roses first.");
  // Enter goes to whatever has the focus, so this relies on the check in between leaving the
  // keyboard in the field that was filled.
  await press("Enter");
  await page.getByText("The roses first.").waitFor();
  await check("a chat of the studio");
});

/** Presses the key until the focus is there; a trap on the way would hold it up. */
async function reach(target: Locator, key: "Tab" | "Shift+Tab"): Promise<void> {
  await target.waitFor({ state: "attached" });
  // The focus is looked at before each press, so a target that already has it costs none. After 60
  // presses the loop gives up, and the expectation below tells the two endings apart.
  for (let presses = 0; presses < 60 && !(await focused(target)); presses++) await press(key);
  expect(await focused(target), `${key} leads to ${target}`).toBe(true);
}

/** Closes the tab that has the focus. The chat behind it takes that, and Tab leads out of its message. */
async function closeTab(): Promise<void> {
  await press("Delete");
  // The focus has to have settled in the message before Tab is pressed, or the walk would start
  // from the tab that is closing.
  await expectFocus(page.getByTestId("chat-input"));
  await press("Tab");
}

it("the keyboard alone leads through a turn, its review, files, panes, the terminal and a dialog", async () => {
  await openProject({ lastChosenPermissionMode: PermissionMode.AskBeforeEdits });
  const change = { file_path: "store/save.ts", old_string: "return count", new_string: "return count + 1" };
  bed.provider.nextRound({ call: "Edit", input: { ...change, what: "Count on", why: "Asked" } });
  bed.provider.nextRound("Counted.");
  await expectFocus(page.getByTestId("chat-input"));
  // The line break at the end is typed as Enter and sends the message.
  await page.keyboard.type("Count on\n");

  // Backwards through the message, whose own Shift+Tab would give the agent more rights.
  const mode = await button(/^Permission mode/).innerText();
  await page.getByTestId("permission-allow-once").waitFor();
  await reach(button(/^Permission mode/), "Tab");
  await reach(page.getByTestId("permission-allow-once"), "Shift+Tab");
  // The way back to the question led through the message, so an unchanged label shows that
  // Shift+Tab wasn't taken there as a change of mode.
  expect(await button(/^Permission mode/).innerText()).toBe(mode);
  // If the question has just taken the keyboard itself, it ignores Enter for a moment.
  await page.waitForTimeout(500);
  await press("Enter");
  await page.getByText("Counted.").waitFor();

  await reach(button(/^Review/), "Tab");
  await press("Enter");
  await expectFocus(page.getByRole("tab", { name: /^Review/ }));
  await reach(page.getByTestId("review-diff-revert-0"), "Tab");
  await press("Enter");
  // The allowed edit had put "return count + 1" into the file on disk, so the revert is done once
  // "+ 1" is gone from it.
  await expect.poll(() => readFile(join(bed.project.path, "store/save.ts"), "utf8")).not.toContain("+ 1");
  await reach(page.getByRole("tab", { selected: true }).first(), "Shift+Tab");
  await closeTab();

  await reach(rail("folder"), "Shift+Tab");
  await press("Enter");
  await reach(page.getByRole("tree"), "Tab");
  // End goes to the last row, notes.md, and ArrowUp to the one before it by name, new.txt, which
  // Enter opens. A new file in the project that sorts between or after them would break this.
  for (const key of ["End", "ArrowUp", "Enter"]) await press(key);
  const editor = page.locator(".monaco-editor").first();
  await reach(editor, "Tab");
  // In Monaco, Control+M makes Tab move the focus instead of indenting; without it the editor
  // would keep Shift+Tab for itself.
  await press("Control+m");
  const fileTab = page.getByRole("tab", { name: "new.txt" });
  await reach(fileTab, "Shift+Tab");
  await press("Shift+F10");
  await expectFocus(page.getByRole("menu"));
  await press("Escape");
  // Escape has to give the focus back to the tab, because the Delete in closeTab acts on whatever
  // is focused.
  await expectFocus(fileTab);
  await closeTab();

  await reach(page.getByTestId("split-pane-vertical"), "Shift+Tab");
  await press("Enter");
  const divider = page.getByRole("main").getByRole("separator", { name: "Resize panes" });
  await reach(divider, "Tab");
  await press("ArrowRight");
  await expect.poll(() => divider.getAttribute("aria-valuenow")).toBe("55");

  await press("Control+Backquote");
  await expectFocus(page.locator(".xterm"));
  // A terminal passes Tab on to its shell, so a shortcut has to lead out before Shift+Tab can walk
  // on.
  await press("Control+Shift+Backslash");
  await reach(rail("settings"), "Shift+Tab");

  await press("Enter");
  const settings = page.getByRole("dialog", { name: "Settings" });
  await page.getByTestId("settings-tab-hooks").waitFor();
  await page.locator("#setting-benchmark").waitFor({ state: "attached" });
  await reach(page.getByTestId("settings-tab-general"), "Tab");
  // From the first settings tab, Shift+Tab must stay in the dialog and Tab must return to that
  // tab, which shows that the focus goes round in both directions.
  await press("Shift+Tab");
  await expectFocus(settings);
  await press("Tab");
  await expectFocus(page.getByTestId("settings-tab-general"));
  await press("Escape");
  await expectFocus(rail("settings"));
});
