/*
 * Edits files of a real project folder through the program's page and compares what the editor
 * shows, what lies on disk and what the host keeps of unsaved text. Each test gets its own folder,
 * browser context and host, while the browser is shared. start replaces vantre and page but leaves
 * folder and context alone, so restart brings the user back to the same data. Saving, merging and
 * noticing changes on disk take their own time, so the tests poll with until, and wait for one
 * state before they cause the next.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import {
  launchBrowser,
  makeFolder,
  openProject,
  type RunningVantre,
  startVantre,
  typeIntoNewField,
} from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let vantre: RunningVantre;
/** keeps what pages store, as the program's own browser does */
let context: BrowserContext;
let page: Page;

const at = (name: string) => join(folder.path, "project", name);
const onDisk = (name: string) => readFile(at(name), "utf8");
/**
 * hasText also matches a part of the text, so a name must not be contained in that of another open
 * tab.
 */
const tab = (name: string) => page.locator(".chat-header-tab", { hasText: name });
/**
 * The editor draws blanks as no-break spaces, which are turned back here so that the result
 * compares with ordinary strings. This waits for a line to exist but not for a certain text, hence
 * the many calls inside until.
 */
const firstLine = async () =>
  (await page.locator(".monaco-editor .view-line").first().innerText()).replaceAll("\u00a0", " ");
/**
 * vi.waitFor repeats the check as long as it throws, for up to 30 seconds. A failed expect inside
 * it thus means "not yet".
 */
const until = (check: () => Promise<void>) => vi.waitFor(check, 30_000);
const open = (name: string) => page.getByRole("treeitem", { name, exact: true }).dblclick();

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  folder = await makeFolder();
  await mkdir(at(""));
  // Each file holds its own name as its text, so firstLine tells which file the editor shows.
  for (const name of ["one.txt", "two.txt", "three.txt"]) await writeFile(at(name), `${name}\n`);
  context = await browser.newContext();
  await start();
  await openProject(page, at(""));
  await page.getByTestId("side-panel-button-folder").click();
});
afterEach(async () => {
  // The kill gets round the question about unsaved files, which many tests leave behind. The
  // folder goes last, since the host keeps its data in it.
  await context.close();
  await vantre.stop("SIGKILL");
  await folder.remove();
});

/** Opens the file and writes in front of its text. */
async function typeInto(name: string, words: string): Promise<void> {
  await open(name);
  // This needs a first line that is still the file's name. Then "first " typed into one.txt gives
  // "first one.txt".
  await until(async () => expect(await firstLine()).toBe(name));
  // A file that was open already shows its text before it has the keyboard back.
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  // An editor that comes back may have its caret elsewhere, and the words have to go to the very
  // start.
  await page.keyboard.press("Control+Home");
  await page.keyboard.type(words);
  await tab(name).locator("[data-unsaved]").waitFor();
}

/** Opens the first file, and types before its editor has loaded. */
async function typeEarly(name: string, words: string): Promise<void> {
  // load becomes the promise's resolve function, which a Promise hands to its callback at once, so
  // it's set before the route below can need it.
  let load = () => {};
  const typed = new Promise<void>((resolve) => {
    load = resolve;
  });
  // The route has to stand before the file is opened, or the request could be through already. Its
  // handler holds the script back until load is called, so the keys go to the textbox that has the
  // focus meanwhile.
  await page.route("**/editorWorkers-*.js", async (route) => {
    await typed;
    await route.continue();
  });
  await open(name);
  await page.getByRole("textbox", { name }).and(page.locator(":focus")).waitFor();
  await page.keyboard.type(words);
  load();
}

/** Resolves when the host has this unsaved text. It gets it a second after a change, and large texts later. */
const hasKept = (text: string) =>
  until(async () => {
    // As long as this folder doesn't exist, readdir throws, and until tries again.
    const place = join(folder.path, "data", "unsaved-files");
    const names = (await readdir(place, { recursive: true })).filter((name) => !name.endsWith(".tmp"));
    // The recursive list holds folders too, and a file can vanish between the listing and the
    // reading. Both count as empty text instead of ending the search.
    const texts = await Promise.all(names.map((name) => readFile(join(place, name), "utf8").catch(() => "")));
    if (!texts.some((kept) => kept.includes(text))) throw new Error(`The host doesn't have "${text}".`);
  });

/** Ends the program without a question once the host has the unsaved texts, and starts it again. */
async function restart(unsaved: string[], meanwhile?: () => Promise<void>): Promise<void> {
  // This page gets no word that it's closed.
  await Promise.all(unsaved.map(hasKept));
  await page.close();
  await vantre.stop();
  // No host runs at this moment, so what meanwhile writes to disk is first seen by the next start.
  await meanwhile?.();
  await start();
}

async function start(): Promise<void> {
  // The data folder lies beside the project, so what the program keeps there doesn't show in the
  // project's tree.
  vantre = await startVantre(join(folder.path, "data"));
  page = await context.newPage();
  await page.goto(vantre.address);
}

/** Ends the program; this is what the user says about unsaved files. */
async function quit(choice: "Save" | "Discard"): Promise<void> {
  // This needs at least one unsaved file, as it waits for the question. The host runs on until the
  // page has the answer, so its exit code is awaited after the click.
  vantre.process.kill("SIGTERM");
  await page.getByText("You have unsaved changes in the following files:").waitFor();
  await page.getByRole("button", { name: choice, exact: true }).click();
  expect(await vantre.ended).toBe(0);
}

it("keeps what the user typed over a restart, and writes it when its tab closes or the program ends", async () => {
  await typeInto("one.txt", "first ");
  await typeInto("two.txt", "second ");
  await typeInto("three.txt", "third ");
  await restart(["first one.txt", "second two.txt", "third three.txt"]);
  for (const name of ["one.txt", "two.txt", "three.txt"]) await tab(name).locator("[data-unsaved]").waitFor();
  // The words came back from the host's data folder. The project's own file stays as it was until
  // the user saves.
  expect(await onDisk("one.txt")).toBe("one.txt\n");

  await tab("one.txt").locator("[data-tab-actions]").click();
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await tab("one.txt").waitFor({ state: "detached" });
  expect(await onDisk("one.txt")).toBe("first one.txt\n");

  await tab("two.txt").click({ button: "middle" });
  await page.getByRole("button", { name: "Discard", exact: true }).click();
  await tab("two.txt").waitFor({ state: "detached" });
  // Opened again, the file has to show "two.txt" and not "second two.txt", which would mean that
  // the discarded words were still kept somewhere.
  await open("two.txt");
  await until(async () => expect(await firstLine()).toBe("two.txt"));

  // On Linux, the middle button also pastes what was selected last.
  await open("three.txt");
  // The double click selects "third", so this is what a middle click would paste. The comparison
  // of both files at the end would show it if it had got into one of them.
  await page.getByText("third").dblclick();
  await page.keyboard.press("End");
  await tab("two.txt").click({ button: "middle" });
  await tab("two.txt").waitFor({ state: "detached" });

  await quit("Save");
  expect([await onDisk("two.txt"), await onDisk("three.txt")]).toEqual(["two.txt\n", "third three.txt\n"]);
});

it("brings back unsaved text of any size, also after a kill, and what an earlier version left in the browser", async () => {
  // The file starts with a byte order mark, has Windows line breaks and is large: 100,000 lines of
  // 24 characters make 2.4 million. All of this has to survive the way through the host and back
  // to disk.
  await writeFile(at("one.txt"), `\uFEFFone.txt\r\n${"a line of a large file\r\n".repeat(100_000)}`);
  await typeInto("one.txt", "my own ");
  // The key copies the line "my own one.txt" below itself and takes the caret along, so "more "
  // makes the second line "my own more one.txt". The first Control+d then selects the "one" at the
  // caret, the second adds the one in the first line, and "two" replaces both.
  await page.keyboard.press("Shift+Alt+ArrowDown");
  await page.keyboard.type("more ");
  // At two places at once.
  for (let count = 0; count < 2; count++) await page.keyboard.press("Control+d");
  await page.keyboard.type("two");
  await hasKept("my own more two.txt");
  await vantre.stop("SIGKILL");
  // This puts an edit of two.txt into the browser's storage in the earlier form. It needs an open
  // page, so it comes after the kill but before the page closes, and the next page of the same
  // context finds it.
  await page.evaluate((path) => {
    const edit = JSON.stringify({ content: "from before\n", modifiedAt: Date.now() });
    localStorage.setItem(`project:${encodeURIComponent(path)}:edited-file:two.txt`, edit);
  }, at(""));
  await page.close();
  await start();
  await until(async () => expect(await firstLine()).toBe("my own two.txt"));
  await page.keyboard.press("Control+s");
  // The limit of 3 keeps the comparison to the first lines of the large file. They show that the
  // byte order mark is there just once and that the line breaks are still "\r\n".
  await until(async () =>
    expect((await onDisk("one.txt")).split("\r\n", 3)).toEqual([
      "\uFEFFmy own two.txt",
      "my own more two.txt",
      "a line of a large file",
    ]),
  );
  await open("two.txt");
  await until(async () => expect(await firstLine()).toBe("from before"));
  // Once the text has been taken over, its entry has to leave the browser's storage, or it could
  // come back later over newer text.
  await until(async () =>
    expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain("from before"),
  );
});

it("takes what is typed while the editor is still loading", async () => {
  await typeEarly("one.txt", "My own ");
  await until(async () => expect(await firstLine()).toBe("My own one.txt"));
  // The caret has to be behind the early words. At the start of the line, this would give "first
  // My own one.txt".
  await page.keyboard.type("first ");
  await until(async () => expect(await firstLine()).toBe("My own first one.txt"));
});

it("lets a page be written in at once, and shows its text again after a restart", async () => {
  await writeFile(at("notes.md"), "# Notes\n");
  await open("notes.md");
  await page.getByRole("heading", { name: "Notes" }).waitFor();
  await page.getByRole("radio", { name: "Edit" }).click();
  await until(async () => expect(await firstLine()).toBe("# Notes"));
  // Nothing clicks into the text: the switch to Edit has to hand over the keyboard, with the caret
  // at the start.
  await page.keyboard.type("My ");
  await restart(["My # Notes"]);
  await until(async () => expect(await firstLine()).toBe("My # Notes"));
  // The caret is kept over the restart as well. It belongs behind "My ", since at the start of the
  // line the result would be "own My # Notes".
  await page.keyboard.type("own ");
  await until(async () => expect(await firstLine()).toBe("My own # Notes"));
});

it("stays at the same place of a long text between its preview and the editor, with the keyboard in the text", async () => {
  const table = `| a | b |\n|---|---|\n${"| one | two |\n".repeat(60)}`;
  // Lengths vary so that a place in the text can't be worked out from its share of the whole
  // height: paragraph 123 repeats its words 51 times (861 % 90), paragraph 231 does so 87 times
  // (1617 % 90). Multiples of 50 give a list and a long table instead, so neither 123 nor 231 is
  // one of those.
  const block = (n: number) =>
    n % 50 ? `Word${n} ${"and so on ".repeat((n * 7) % 90)}` : `- item\n\n${table}`;
  const text = Array.from({ length: 300 }, (_, n) => block(n)).join("\n\n");
  await writeFile(at("book.md"), `# Book\n\n[^1]: A note\n\n${text}`);
  await open("book.md");
  const switchTo = (name: "Edit" | "Preview") => page.getByRole("radio", { name }).click();
  // The blank after the number is needed, as "Word12" would otherwise find "Word123" too.
  const inPreview = (n: number) => page.locator("p", { hasText: new RegExp(`^Word${n} `) });
  const line = (words: string) =>
    page.locator(".monaco-editor .view-line", { hasText: words.replaceAll(" ", "\u00a0") });
  // Paragraph 299 is the last one. Once it is there, the preview above it is complete and
  // scrolling to 231 has a place to go to.
  await inPreview(299).waitFor({ state: "attached" });
  await inPreview(231).evaluate((element) => element.scrollIntoView({ block: "center" }));
  await switchTo("Edit");
  await line("Word231 ").waitFor();

  // Edit is chosen already. Clicking it again has to leave the keyboard in the text too, because
  // Control+f is meant for the editor's own search.
  await switchTo("Edit");
  await page.keyboard.press("Control+f");
  await page.keyboard.type("Word123");
  await line("Word123 ").waitFor();
  await page.keyboard.press("Escape");
  await switchTo("Preview");
  // An element hidden by its visibility style still has a place on the page, so that is asked for
  // separately. The paragraph's upper edge has to lie inside the window, and one that begins above
  // it doesn't count.
  const isInView = () =>
    inPreview(123).evaluate((element) => {
      const { top } = element.getBoundingClientRect();
      return element.checkVisibility({ visibilityProperty: true }) && top > 0 && top < innerHeight;
    });
  await inPreview(123).waitFor();
  // This is read once and not polled: the place has to be right as soon as the paragraph shows,
  // without a jump afterwards.
  expect(await isInView()).toBe(true);
});

it("lets go of what the user discards, and merges the rest with what has changed while it was closed", async () => {
  await typeInto("one.txt", "given up ");
  await quit("Discard");
  await start();
  await until(async () => expect(await firstLine()).toBe("one.txt"));

  // The unchanged middle keeps the first and the last line apart, so a change to one can be merged
  // with a change to the other.
  const text = (first: string, last: string) => `${first}\n\nmiddle\n\n${last}\n`;
  const write = (first: string, last: string) => writeFile(at("one.txt"), text(first, last));
  const notice = () => page.getByText("This file has changed on disk");
  await write("one.txt", "last");
  await typeInto("one.txt", "mine ");
  // The user changed "one.txt" to "mine one.txt", and the disk now has "theirs" in place of
  // "last". The two don't touch, so both show and no notice comes up.
  await restart(["mine one.txt"], () => write("one.txt", "theirs"));
  await page.locator(".monaco-editor .view-line").getByText("theirs").waitFor();
  expect([await firstLine(), await notice().count()]).toEqual(["mine one.txt", 0]);
  // As after a change of branch and back, only the file's date is new.
  await restart(["mine one.txt\n\nmiddle\n\ntheirs"], () => write("one.txt", "theirs"));
  await until(async () => expect(await firstLine()).toBe("mine one.txt"));
  expect(await notice().count()).toBe(0);

  // Now both sides have changed the first line, to "mine one.txt" and to "their one.txt". There is
  // no merging that, so the user has to be asked.
  await restart(["mine one.txt"], () => write("their one.txt", "also theirs"));
  await notice().waitFor();
  // Also when an earlier window has already shown this.
  await restart(["mine one.txt"]);
  await notice().waitFor();
  expect(await firstLine()).toBe("mine one.txt");
  // The user's word settles the disputed first line alone. The others' last line, "also theirs",
  // has to be in the saved file as well.
  await page.getByRole("button", { name: "Save my text" }).click();
  await until(async () => expect(await onDisk("one.txt")).toBe(text("mine one.txt", "also theirs")));
});

it("follows an open file on disk, but writes over nobody's changes without the user's word", async () => {
  await open("one.txt");
  await until(async () => expect(await firstLine()).toBe("one.txt"));
  await writeFile(at("one.txt"), "changed\n");
  await until(async () => expect(await firstLine()).toBe("changed"));
  const notice = page.getByRole("alert").filter({ hasText: "This file has changed on disk" });

  const text = (first: string, last = "last") => `${first}\n\nmiddle\n\n${last}\n`;
  await writeFile(at("two.txt"), text("two.txt"));
  await typeInto("two.txt", "mine ");
  await writeFile(at("two.txt"), text("theirs"));
  // The first line differs on both sides, so this save must not write. The notice appears instead
  // and takes the keyboard.
  await page.keyboard.press("Control+s");
  await notice.and(page.locator(":focus")).waitFor();
  // Whoever writes on loses nothing.
  await page.keyboard.type(" our", { delay: 20 });
  // The caret was behind "mine ", so the typed " our" makes two blanks in a row. This shows that
  // the keys went on into the text although the notice had just taken the focus.
  await until(async () => expect(await firstLine()).toBe("mine  ourtwo.txt"));
  // The loop runs once for each of the four characters, which leaves "mine " as it was before.
  for (const _ of " our") await page.keyboard.press("Backspace");
  expect(await onDisk("two.txt")).toBe(text("theirs"));
  // As after a change of branch and back, there is nothing to choose any more.
  await writeFile(at("two.txt"), text("two.txt"));
  await notice.waitFor({ state: "detached" });
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  // One change collides with the user's line and one doesn't. "theirs" has to be chosen or
  // refused, while "at last" can be merged without a question.
  await writeFile(at("two.txt"), text("theirs", "at last"));
  await notice.getByText("This file has changed on disk").click();
  await notice.locator("code").getByText("theirs").waitFor();
  await notice.getByRole("button", { name: "Take its new text" }).click();
  await until(async () => expect(await firstLine()).toBe("theirs"));
  // The undo takes back the choice and gives the user "mine two.txt" again, but the merged "at
  // last" stays, since it was no part of that choice.
  await page.keyboard.press("Control+z");
  await until(async () => expect(await firstLine()).toBe("mine two.txt"));
  await page.locator(".monaco-editor .view-line").getByText("at last").waitFor();
  await writeFile(at("two.txt"), text("their own"));
  await notice.waitFor();
  // An agent's change to another line, which the user hasn't seen, stays.
  await writeFile(at("two.txt"), text("their own", "also theirs"));
  await notice.getByRole("button", { name: "Save my text" }).click();
  await until(async () => expect(await onDisk("two.txt")).toBe(text("mine two.txt", "also theirs")));
  await page.locator(".monaco-editor .view-line").getByText("also theirs").waitFor();
  await notice.waitFor({ state: "detached" });
  // Saving put "mine two.txt" in the place of "their own". An undo brings the replaced line back
  // and Control+y the user's, so neither text is lost by the choice.
  await page.keyboard.press("Control+z");
  await until(async () => expect(await firstLine()).toBe("their own"));
  await page.keyboard.press("Control+y");
  await until(async () => expect(await firstLine()).toBe("mine two.txt"));

  // The caret stays in its line, also while another tab is in front.
  await page.locator(".monaco-editor .view-line").getByText("also theirs").click();
  await page.keyboard.press("End");
  await tab("one.txt").click();
  await until(async () => expect(await firstLine()).toBe("changed"));
  // Two lines come in above while one.txt is in front, so the line with the caret moves from the
  // fifth place to the seventh.
  await writeFile(at("two.txt"), `new\nlines\n${text("mine two.txt", "also theirs")}`);
  // The tab behind shows no sign that the change has arrived, so this waits for a fixed time.
  await page.waitForTimeout(1500);
  await tab("two.txt").click();
  await until(async () => expect(await firstLine()).toBe("new"));
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.type(" here");
  await page.locator(".monaco-editor .view-line").getByText("also theirs here").waitFor();

  // Also if an agent makes a list of the paragraphs around it.
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("two.txt")).toContain("theirs here"));
  await writeFile(at("two.txt"), "Ms Hill comes.\n\nThe lamps come from\n\nMr Marek asks.\n");
  await page.locator(".monaco-editor .view-line").getByText("The lamps").click();
  await page.keyboard.press("End");
  // The sentence stays in the third line, but "- " now stands before it. The caret has to move two
  // columns along with the words to remain behind "from".
  await writeFile(at("two.txt"), "# List\n- Ms Hill comes.\n- The lamps come from\n- Mr Marek asks.\n");
  await page.locator(".monaco-editor .view-line").getByText("# List").waitFor();
  await page.keyboard.type(" Leeds");
  await page.locator(".monaco-editor .view-line").getByText("- The lamps come from Leeds").waitFor();
  // Also if they move and correct the paragraph.
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("two.txt")).toContain("from Leeds"));
  // The line moves up from the third place to the second and loses its "The". The caret has to
  // find it by its likeness, as neither its number nor its exact text still fits.
  await writeFile(at("two.txt"), "# List\n- Lamps come from Leeds\n- Ms Hill comes.\n- Mr Marek asks.\n");
  await page.locator(".monaco-editor .view-line").getByText("- Lamps come").waitFor();
  await page.keyboard.type(" today");
  await page.locator(".monaco-editor .view-line").getByText("- Lamps come from Leeds today").waitFor();

  await page.keyboard.press("Control+End");
  await page.keyboard.type("end.\n");
  // The disk has none of the user's unsaved words, so here both sides add something behind the
  // same last line.
  const all = await onDisk("two.txt");
  await writeFile(at("two.txt"), `${all}their end\n`);
  await page.locator(".monaco-editor .view-line").getByText("their end").waitFor();
  // The caret was in the empty line below "end.", a place that "their end" now takes. Typing has
  // to go on behind the user's own words and not in front of the others'.
  await page.keyboard.type(" Mine.");
  await page.locator(".monaco-editor .view-line").getByText("end. Mine.").waitFor();
});

it("leaves no second end behind a comment that the user closes in its line", async () => {
  await writeFile(at("code.js"), "");
  await open("code.js");
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.type("/** Greets. */\nhi();\n/**\nEnds.", { delay: 10 });
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("code.js")).toBe("/** Greets. */\nhi();\n/**\n * Ends.\n */"));
});

it("merges what others change in an open file, and an undo takes back what the user typed, or what it cost them", async () => {
  const text = (first: string, last: string) => `${first}\r\ntwo\r\nthree\r\n${last}\r\n`;
  const line = (words: string) => page.locator(".monaco-editor .view-line").getByText(words, { exact: true });
  /** Each undo has to change the first line. */
  const undo = async (first: string) => {
    // A step that took back another's change to the last line would leave the first as it is, so
    // the wait inside would fail. That is how this tells the user's own steps from merged ones.
    for (let before = await firstLine(); before !== first; before = await firstLine()) {
      await page.keyboard.press("Control+z");
      await until(async () => expect(await firstLine()).not.toBe(before));
    }
  };
  await writeFile(at("one.txt"), text("one.txt", "four"));
  await typeInto("one.txt", "mine");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("one.txt")).toBe(text("mineone.txt", "four")));
  await page.keyboard.type("X");
  await writeFile(at("one.txt"), text("mineone.txt", "theirs"));
  await line("theirs").waitFor();
  await page.keyboard.type("Y");
  await until(async () => expect(await firstLine()).toBe("mineXYone.txt"));
  // The way back from "mineXYone.txt" passes the point at which "theirs" was merged between X and
  // Y. The save afterwards shows that the last line has kept it.
  await undo("one.txt");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("one.txt")).toBe(text("one.txt", "theirs")));

  // Another window has saved the unsaved words too, and its own.
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("X");
  await writeFile(at("one.txt"), text("Xone.txt", "ours"));
  await line("ours").waitFor();
  // The X is on disk by now, saved by the others along with "ours". It's still the user's typing,
  // so the undo removes it here and the save removes it there.
  await undo("one.txt");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("one.txt")).toBe(text("one.txt", "ours")));

  // A new line is typed in front of one that others change.
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("# new\n");
  await writeFile(at("one.txt"), text("ONE.txt", "ours"));
  await line("ONE.txt").waitFor();
  // The undo takes away the typed "# new" line and leaves the one below at "ONE.txt". Going back
  // to "one.txt" would undo what the others did.
  await undo("ONE.txt");

  // The caret keeps its place in the line, also if something before it changes.
  await page.keyboard.press("End");
  await writeFile(at("one.txt"), text("the one.txt", "theirs"));
  await until(async () => expect(await firstLine()).toBe("the one.txt"));
  await page.keyboard.type("!");
  await until(async () => expect(await firstLine()).toBe("the one.txt!"));
  await page.keyboard.press("Control+z");
  await writeFile(at("one.txt"), text("one.txt", "theirs"));
  await until(async () => expect(await firstLine()).toBe("one.txt"));
  await page.keyboard.press("Home");

  // As after `git restore`, the user's own line is gone, and comes back.
  await page.keyboard.type("own ");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("one.txt")).toBe(text("own one.txt", "theirs")));
  await line("theirs").click();
  await page.keyboard.press("End");
  await page.keyboard.type("Z");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("one.txt")).toBe(text("own one.txt", "theirsZ")));
  await writeFile(at("one.txt"), text("one.txt", "theirsZ"));
  await until(async () => expect(await firstLine()).toBe("one.txt"));
  // One undo gives back "own ", which the others' write had removed, although the Z was typed
  // later than that. The last line still reads "theirsZ" when the file is saved below.
  await page.keyboard.press("Control+z");
  await until(async () => expect(await firstLine()).toBe("own one.txt"));
  await restart(["own one.txt"]);
  await until(async () => expect(await firstLine()).toBe("own one.txt"));
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("one.txt")).toBe(text("own one.txt", "theirsZ")));

  // Another program saves the earlier text again, which has no line break at its end.
  await writeFile(at("one.txt"), "begin");
  await until(async () => expect(await firstLine()).toBe("begin"));
  await page.keyboard.press("Control+End");
  await page.keyboard.type("\n\nI bring cake.");
  await page.keyboard.press("Control+s");
  // "begin" has no line break from which a kind could be read, so the new ones have to be "\r\n",
  // as the file had before.
  await until(async () => expect(await onDisk("one.txt")).toBe("begin\r\n\r\nI bring cake."));
  await writeFile(at("one.txt"), "begin");
  await line("I bring cake.").waitFor({ state: "detached" });
  // The user's saved words were removed by another program's write, and an undo has to be able to
  // bring them back.
  await page.keyboard.press("Control+z");
  await line("I bring cake.").waitFor();
});

it("types over a bracket that it has closed itself also if others change the text meanwhile, and an undo spares their changes", async () => {
  // The user works in the first line and the others in the last, so the merges never collide.
  const code = (first: string, last: string) => `${first}\n\nconst last = ${last};\n`;
  const showsOthers = (last: string) =>
    page.locator(".monaco-editor .view-line", { hasText: `last = ${last};` }).waitFor();
  const press = async (key: string, first: string) => {
    await page.keyboard.press(key);
    await until(async () => expect(await firstLine()).toBe(first));
  };
  await writeFile(at("code.js"), code("", "1"));
  await open("code.js");
  // Brackets are closed once the language is known, which colours the text.
  await page.locator(".monaco-editor .view-line span:not(.mtk1)", { hasText: /^const$/ }).waitFor();
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("say(one");
  await writeFile(at("code.js"), code("", "2"));
  await showsOthers("2");
  await page.keyboard.type(", two");
  await writeFile(at("code.js"), code("", "3"));
  await showsOthers("3");
  // The editor added a ")" after "say(", and two merges have happened since. It still has to know
  // this bracket as its own and type over it, or the line would read "say(one, two));".
  await page.keyboard.type(");");
  await until(async () => expect(await firstLine()).toBe("say(one, two);"));

  // These are the first lines after each undo of "say(one, two);". The steps take back ";", then "
  // two", then ",", then "(one" together with the added bracket, then "say". The merged changes
  // between them must not use up a step.
  const steps = ["say(one, two)", "say(one,)", "say(one)", "say", ""];
  for (const step of steps) await press("Control+z", step);
  await showsOthers("3");
  // The way forward is the same list reversed. Its first entry is left out, being what the line
  // already holds, and the full text is added at the end.
  for (const step of [...steps.toReversed().slice(1), "say(one, two);"]) await press("Control+y", step);
  await page.keyboard.type(" // Said.");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("code.js")).toBe(code("say(one, two); // Said.", "3")));
});

it("brings back what the user has undone, beside what others have changed since, but not once the user has written on", async () => {
  const code = (first: string, last: string) => `${first}\n\nconst middle = 0;\n\nconst last = ${last};\n`;
  const press = async (key: string, first: string) => {
    await page.keyboard.press(key);
    await until(async () => expect(await firstLine()).toBe(first));
  };
  // The user's words aren't saved before the end, so the others write a first line without them.
  // The wait makes sure that the merge is done before the next key.
  const changeLast = async (first: string, last: string) => {
    await writeFile(at("code.js"), code(first, last));
    await page.locator(".monaco-editor .view-line", { hasText: `last = ${last};` }).waitFor();
  };
  await writeFile(at("code.js"), code("", "1"));
  await open("code.js");
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("one two three");
  await press("Control+z", "one two");
  await press("Control+z", "one");
  await changeLast("", "2");
  await press("Control+z", "");
  await changeLast("", "3");
  // Three undos were made, with two changes by others among them, and all three steps have to be
  // there to redo.
  for (const first of ["one", "one two", "one two three"]) await press("Control+y", first);
  await press("Control+z", "one two");
  await page.keyboard.type("!");
  await changeLast("", "4");
  // The "!" came after an undo, so there is nothing left to redo and this key must change nothing.
  // The "?" then follows directly, as "one two!?".
  await page.keyboard.press("Control+y");
  await page.keyboard.type("?");
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("code.js")).toBe(code("one two!?", "4")));
});

it("shows and saves a table from Excel in its own encoding, and finds its text", async () => {
  // "latin1" turns each character into one byte. Byte 0x80 is the euro sign in Windows-1252, so
  // the text shows right only if the file is read in that encoding, as it isn't valid UTF-8.
  await writeFile(at("old.csv"), Buffer.from("M\xfcller;5 \x80\r\n\xd6zdemir;6 \x80\r\n", "latin1"));
  await open("old.csv");
  await until(async () => expect(await firstLine()).toBe("Müller;5 €"));
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("Jäger – ");
  await page.keyboard.press("Control+s");
  // The typed characters have to be saved in the file's encoding too: "ä" as byte 0xe4 and the
  // dash as 0x96, one byte each instead of the several that UTF-8 would take.
  const saved = "J\xe4ger \x96 M\xfcller;5 \x80\r\n\xd6zdemir;6 \x80\r\n";
  await until(async () => expect(await readFile(at("old.csv"), "latin1")).toBe(saved));
});

it("never writes back bytes that it can't show, nor over a file that it couldn't read", async () => {
  // Byte 0x81 is not valid UTF-8 here and stands for no character in Windows-1252, so a save from
  // the editor couldn't be sure to give it back.
  const bytes = Buffer.from("M\x81ller\n", "latin1");
  await writeFile(at("dos.txt"), bytes);
  await typeEarly("dos.txt", "early");
  await page.getByText("This file isn't plain text in UTF-8.").waitFor();
  await page.keyboard.type("x");
  await page.keyboard.press("Control+s");
  await mkdir(at("folder"));
  // The event asks for an editor on a folder's path, which exists but can't be read as a file.
  await page.evaluate(
    (filePath) =>
      window.dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail: { filePath } })),
    at("folder"),
  );
  await page.getByText("This file can't be read.").waitFor();
  await page.keyboard.press("Control+s");
  // Bytes are compared, not decoded text, in which different bytes could look the same. Neither
  // the early words nor the later x may have reached the file.
  expect(await readFile(at("dos.txt"))).toEqual(bytes);

  await writeFile(at("broken.png"), "no picture");
  await open("broken.png");
  await page.getByText("Preview unavailable").waitFor();
});

it("makes, renames, finds and deletes files by the keyboard", async () => {
  const tree = page.getByRole("tree");
  // The menu is opened for the entry that the tree has marked, so the right one has to be marked
  // before the call.
  const menu = async (name: string) => {
    await tree.press("Shift+F10");
    await page.getByRole("menuitem", { name }).click();
  };
  await tree.focus();
  await menu("New File");
  await typeIntoNewField(page, "two.txt");
  // two.txt exists, so this has to bring up an alert and leave the field open, which lets the user
  // type another name over it.
  await page.keyboard.press("Enter");
  await page.getByRole("alert").waitFor();
  await page.keyboard.press("Control+a");
  await page.keyboard.type("aaa.txt");
  await page.keyboard.press("Enter");
  await until(async () => expect(await onDisk("aaa.txt")).toBe(""));

  // The new file has to be the marked one, since F2 acts on the mark.
  await tree.locator("[data-active]", { hasText: "aaa.txt" }).waitFor();
  await tree.press("F2");
  // The name is typed without its ending, and the file still becomes renamed.txt: typing replaces
  // just the part before ".txt".
  await typeIntoNewField(page, "renamed");
  await page.keyboard.press("Enter");
  await tree.getByText("renamed.txt").waitFor();
  expect(await readdir(at(""))).not.toContain("aaa.txt");

  // The file's editor has the keyboard by now.
  await tree.getByText("renamed.txt").click();
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.press("F2");
  await typeIntoNewField(page, "again");
  await page.keyboard.press("Enter");
  await tree.getByText("again.txt").waitFor();
  await tree.focus();

  await writeFile(at("one.txt"), "needle in the hay\n");
  await page.keyboard.press("Control+f");
  await page.keyboard.type("needle");
  await page.getByText("Found Search Results").waitFor();
  await page.keyboard.press("ArrowDown");
  // The key opens what is marked, though another result has come before it.
  await writeFile(at("another.txt"), "needle elsewhere\n");
  await page.getByText("Found Search Results (2)").waitFor();
  await page.keyboard.press("Enter");
  await until(async () => expect(await firstLine()).toBe("needle in the hay"));

  await tree.getByText("again.txt").waitFor();
  // End goes to the last entry, and the loop moves the mark up until it is on again.txt. The wait
  // before it is needed, as the loop wouldn't stop if the file weren't in the tree.
  await tree.press("End");
  while (!(await tree.locator("[data-active]").innerText()).includes("again.txt"))
    await tree.press("ArrowUp");
  await menu("Delete");
  await page.getByText("again.txt is in the trash.").waitFor();
  expect(await tree.getByText("again.txt").count()).toBe(0);
  expect(await readdir(at(""))).not.toContain("again.txt");
});

it("opens a file by one click, goes to the word that was found below unsaved lines, and takes a suggestion by Tab, but not by Enter", async () => {
  await Promise.all(Array.from({ length: 60 }, (_, n) => writeFile(at(`z${n + 10}.txt`), `z${n + 10}`)));
  const tree = page.getByRole("tree");
  // The files show in parts, and the wheel gets no further than to the last that is there. Two folders are above them.
  const rows = () => tree.evaluate(({ scrollHeight }) => scrollHeight / 24);
  // Two folders, the three files from beforeEach and these 60 are 65 rows, so at 24 pixels a row
  // the height has to reach 1560.
  await until(async () => expect(await rows()).toBe(2 + 3 + 60));
  await tree.hover();
  await page.mouse.wheel(0, 5000);
  await page.getByRole("treeitem", { name: "z69.txt", exact: true }).click();
  await until(async () => expect(await firstLine()).toBe("z69"));
  await page.mouse.wheel(0, -5000);
  await writeFile(at("one.txt"), "production\nfind the needle here\n");
  await page.getByRole("treeitem", { name: "one.txt", exact: true }).click();
  await until(async () => expect(await firstLine()).toBe("production"));
  await page.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  await page.keyboard.press("Control+Home");
  await page.keyboard.type("of needles\n\n");
  await page.getByRole("textbox", { name: "Search files" }).fill("needle");
  await page.locator("mark", { hasText: "needle" }).click();
  await page.locator(".monaco-editor .selected-text").waitFor();
  await page.keyboard.type("thread");
  await page.keyboard.press("End");
  await page.keyboard.press("Enter");
  // "pro" begins "production", which the file holds, so a suggestion can come up. Enter has to
  // start a new line all the same and leave "pro" as it is.
  await page.keyboard.type("I am a pro", { delay: 30 });
  await page.keyboard.press("Enter");
  await page.keyboard.press("Control+s");
  await until(async () =>
    expect(await onDisk("one.txt")).toBe("of needles\n\nproduction\nfind the thread here\nI am a pro\n\n"),
  );
  await writeFile(at("sum.py"), "password = 1\n");
  await page.getByRole("treeitem", { name: "sum.py", exact: true }).click();
  await until(async () => expect(await firstLine()).toBe("password = 1"));
  await page.keyboard.press("Control+End");
  // Both rounds wait for the suggestion "password" to show. Enter leaves "pass" and starts a new
  // line, while Tab completes "passw".
  for (const [typed, key] of [
    ["pass", "Enter"],
    ["passw", "Tab"],
  ] as const) {
    await page.keyboard.type(typed, { delay: 30 });
    await page.locator(".suggest-widget.visible").getByText("password").waitFor();
    await page.keyboard.press(key);
  }
  await page.keyboard.press("Control+s");
  await until(async () => expect(await onDisk("sum.py")).toBe("password = 1\npass\npassword"));
});

it("marks the places of a word, without loading what only somebody who writes needs", async () => {
  await writeFile(at("sum.ts"), "const total = 1;\nconsole.log(total);\n");
  await open("sum.ts");
  // The click puts the caret on the word, and the wait for the mark at index 1 means that two
  // places at least are marked.
  await page.locator(".monaco-editor").getByText("total", { exact: true }).first().click();
  await page.locator(".monaco-editor .wordHighlightText").nth(1).waitFor();
  expect(page.workers().filter((worker) => worker.url().includes("/ts.worker"))).toEqual([]);
});

it("shows a web page of the tree as a page, whatever signs its name holds", async () => {
  // In an address, "#" would begin a fragment and "%" an escape, so the page is found only if the
  // name is encoded on its way to the browser.
  await writeFile(at("C# 100%.html"), "<title>From the tree</title>");
  await open("C# 100%.html");
  await page.getByText("From the tree").first().waitFor();
  // In good order, so that its browser has let go of the data folder.
  await vantre.stop();
});

it("shows the text of a web page from its menu, and opens the files that it links to", async () => {
  await mkdir(at("site"));
  await writeFile(at("look.css"), "/* look */\n");
  // The first link is relative to the page's own folder, site. The second begins with "/", which
  // has to mean the project's folder and not the root of the disk.
  await writeFile(at("site/news.html"), '<link href="../look.css">\n<a href="/one.txt">17–20 Uhr</a>\n');
  await page.getByRole("treeitem", { name: "site", exact: true }).click();
  const showText = async () => {
    await page.getByRole("treeitem", { name: "news.html", exact: true }).click({ button: "right" });
    await page.getByRole("menuitem", { name: "Edit", exact: true }).click();
    await until(async () => expect(await firstLine()).toContain("<link"));
  };
  // Following a link brings another file to the front, so each round goes back to the page's text
  // through the menu.
  for (const [link, text] of [
    ["../look.css", "/* look */"],
    ["/one.txt", "one.txt"],
  ]) {
    await showText();
    // The link can be gone before the click is over, which Playwright would take for a failure.
    await page
      .locator(".monaco-editor .detected-link", { hasText: link })
      .click({ modifiers: ["Control"], force: true });
    await until(async () => expect(await firstLine()).toBe(text));
  }
});

it("takes the keyboard along to the other pane, also to a file that was on screen there already", async () => {
  await open("one.txt");
  await tab("one.txt").waitFor();
  await page.getByTestId("split-pane-vertical").click();
  const right = page.locator("[data-pane-id]").nth(1);
  await right.locator(".chat-header-tab").waitFor();
  await open("two.txt");
  await right.locator(".monaco-editor :focus").waitFor({ state: "attached" });
  // With its chat closed, the right pane holds two.txt alone, so that both panes show a file when
  // the keys move between them.
  await right.locator(".chat-header-tab", { hasText: "Chat" }).locator("[data-tab-actions]").click();
  for (const [key, name] of [
    ["Alt+ArrowLeft", "one.txt"],
    ["Alt+ArrowRight", "two.txt"],
  ]) {
    await page.keyboard.press(key);
    await page.locator('.chat-header-tab[data-active="true"]', { hasText: name }).waitFor();
    // Looking inside the pane that holds the named tab tells the two editors apart. The typed x
    // then shows that the keys really arrive there.
    await page
      .locator("[data-pane-id]", { has: tab(name) })
      .locator(".monaco-editor :focus")
      .waitFor({ state: "attached" });
    await page.keyboard.type("x");
    await tab(name).locator("[data-unsaved]").waitFor();
  }
});

it("shows tabs side by side where they were dragged, and finds them there again", async () => {
  for (const name of ["one.txt", "two.txt"]) {
    await open(name);
    await tab(name).waitFor();
  }
  await page.getByTestId("split-pane-vertical").click();
  const panes = () => page.locator("[data-pane-id]");
  const tabsOf = async (pane: number) =>
    panes()
      .nth(pane)
      .locator(".chat-header-tab")
      .evaluateAll((tabs) => tabs.map(({ textContent }) => textContent?.replace("¶", "")));
  await until(async () => expect(await tabsOf(1)).toEqual(["Chat"]));

  // Dropped on the pane's body, a tab goes behind those that are there. The next one is dropped at
  // the left edge of the first tab and has to go in front of it.
  await tab("one.txt").dragTo(panes().nth(1), { targetPosition: { x: 200, y: 300 } });
  await until(async () => expect(await tabsOf(1)).toEqual(["Chat", "one.txt"]));
  await tab("two.txt").dragTo(panes().first().locator(".chat-header-tab").first(), {
    targetPosition: { x: 5, y: 20 },
  });
  await until(async () => expect(await tabsOf(0)).toEqual(["two.txt", "Chat"]));

  // The layout has to be on disk with two different panes before the restart, which could
  // otherwise come before it is written. The Set counts a pane once, however many tabs name it.
  await until(async () => {
    const layout = await onDisk(".vantre/chats/layout.json");
    expect(new Set(layout.match(/"paneId":\s*"[^"]+"/g)).size).toBe(2);
  });
  await restart([]);
  // Chats in which nothing was said are gone.
  await until(async () => expect([await tabsOf(0), await tabsOf(1)]).toEqual([["two.txt"], ["one.txt"]]));
});
