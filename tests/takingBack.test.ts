/*
 * Checks how changes made by a chat's replies are accepted, reverted, put back or replaced, by
 * what is on disk and what the row under the last reply says. Before each test a fresh project
 * gets a commit and two replies: the first edits a.txt twice, the second edits it once more and
 * creates b.txt. A reply is played by queueing the provider's rounds, sending a message and
 * waiting for the closing words. Most sequences stand in a table of steps, each with the files and
 * the words expected after it. The tests after the table cover the user's own edits, what the
 * model is told, and the dialogs.
 */
import { execFileSync } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import type { Part } from "./support/provider/script";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

needsProgram("git");

// Whatever was accepted, rejected, committed, reverted and undone before: each file holds what the buttons have said.

let browser: Browser;
let testbed: Testbed;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  testbed = await openTestbed({ opensProject: true });
  await addPracticeModel(testbed.client);
  // Each line is one word, so an edit of one word counts as one line added and one removed.
  await writeFile(at("a.txt"), "one\ntwo\nthree\nfour\nfive\nsix\nseven\n");
  git("init", "-q");
  git("add", "a.txt");
  // The commit holds a.txt alone, as it was before the chat touched it. The later commit step is
  // what brings the chat's work into the repository.
  git("commit", "-q", "-m", "Begin");
  const preferences = { lastChosenPermissionMode: PermissionMode.EverythingYes };
  await testbed.client.request("store:set", "preferences", preferences);
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
  // The steps count on this order: message 0 is First and message 1 is Second, and the row under
  // the last reply reverts what Second did.
  await send("First", edit("two", "2"), edit("four", "4"));
  await send("Second", edit("six", "6"), write("b.txt", "new\n"));
});
afterEach(async () => {
  await page?.close();
  await testbed.close();
});

/**
 * Reads testbed when it's called, so it follows the new project that each test gets.
 */
const at = (name: string) => join(testbed.project.path, name);
/**
 * The name and address are given on the command line, so a commit works on a machine where git has
 * no user set up.
 */
const git = (...args: string[]) =>
  execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b", ...args], { cwd: testbed.project.path });
const why = { what: "Change it", why: "Asked" };
const edit = (from: string, to: string): Part => ({
  call: "Edit",
  input: { file_path: "a.txt", old_string: from, new_string: to, ...why },
});
const write = (name: string, content: string): Part => ({
  call: "Write",
  input: { file_path: name, content, ...why },
});
/**
 * Puts both files on one line, such as "one 2 three 4 five 6 seven | new". A file that can't be
 * read shows as "-", which is how a deleted or moved one appears.
 */
const files = async () => {
  const texts = ["a.txt", "b.txt"].map((name) => readFile(at(name), "utf8").catch(() => "-"));
  return (await Promise.all(texts)).map((text) => text.trim().replaceAll("\n", " ")).join(" | ");
};

/**
 * Counts on through all tests, so no two replies in a chat end with the same words. The full stop
 * after the number keeps "Done 1." from matching "Done 11.".
 */
let replies = 0;
/**
 * Plays one reply: a read of a.txt, the given parts in order, then the closing words. All rounds
 * are queued before ask sends anything, since the provider may be called at once.
 */
async function answer(parts: Part[], ask: () => Promise<void>): Promise<void> {
  const end = `Done ${++replies}.`;
  testbed.provider.nextRound({ call: "Read", input: { file_path: "a.txt" } });
  for (const part of parts) testbed.provider.nextRound(part);
  testbed.provider.nextRound(end);
  await ask();
  await page.getByText(end).waitFor();
  // The closing words can be on the page while the reply is still being wound up, and the next
  // step must not begin before it's over.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
}
const send = (text: string, ...parts: Part[]) =>
  answer(parts, async () => {
    await page.getByTestId("chat-input").click();
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  });

const row = () => page.getByTestId("review-changes");
const press = (name: string | RegExp) => row().getByRole("button", { name }).click();
/**
 * Opens the review from the row, acts there and goes back to the first tab, where the chat and its
 * row are. Without the way back, the next look at the row would find nothing.
 */
const inReview = async (act: () => Promise<void>) => {
  await press(/^Review/);
  await act();
  await page.getByRole("tab").first().click();
};
const decide = (how: "accept" | "revert", change: number) =>
  inReview(async () => {
    // Changes are numbered within each file, so a.txt and b.txt can both have a change 0. The
    // first match is the one in a.txt, where change 0 is the edit of "two".
    const buttons = page.getByTestId(`review-diff-${how}-${change}`);
    await buttons.first().click();
  });
/**
 * Reverting takes two clicks. The second button carries the number of files, so finding it by name
 * also checks that number.
 */
const revert = async (said: string) => {
  await press("Revert All");
  await press(said);
};
/**
 * Sends an earlier message again, by default Second, and answers it with an edit of "seven". With
 * message 0 both replies are replaced. The dialog has to name both files before a choice is made.
 */
const again = async (choice: string, message = 1) => {
  const asked = page.locator('[data-component="UserMessage"]').nth(message);
  await answer([edit("seven", "7")], async () => {
    // The buttons of a message are reached by pointing at it first.
    await asked.hover();
    await asked.getByRole("button", { name: "Resend message" }).click();
    await page.getByRole("alertdialog").getByText("a.txt, b.txt").waitFor();
    await page.getByRole("button", { name: choice }).click();
  });
};
const go = async (way: "Previous response" | "Next response") => {
  const asked = page.locator('[data-component="UserMessage"]').nth(1);
  await asked.hover();
  await asked.getByRole("button", { name: way }).click();
};

const fileList = () => page.getByRole("region", { name: "Review changes file list" });

/**
 * Renames in the file tree as a user would, waits for the new name to show there, then closes the
 * tree and returns to the chat's tab.
 */
const rename = async (from: string, to: string) => {
  const tree = page.getByTestId("side-panel-button-folder");
  await tree.click();
  await page.getByRole("treeitem", { name: from }).click();
  await page.keyboard.press("F2");
  await page.getByRole("textbox", { name: "Rename" }).fill(to);
  await page.keyboard.press("Enter");
  await page.getByRole("treeitem", { name: to }).waitFor();
  await tree.click();
  await page.getByRole("tab").first().click();
};

/**
 * The names are used in the table below and in the titles of its tests. Those with a 2 concern the
 * edit of "two", and not a second change.
 */
const STEPS = {
  accept: () => press("Accept All"),
  "accept 2": () => decide("accept", 0),
  "reject 2": () => decide("revert", 0),
  commit: async () => {
    // With -A a deleted file is staged too, and the two paths keep other files out of the commit.
    git("add", "-A", "--", "a.txt", "b.txt");
    git("commit", "-q", "-m", "Work");
    // The row goes by itself, and not just when the user reaches for its buttons.
    await page.mouse.move(0, 0);
    await row().waitFor({ state: "detached" });
  },
  "revert 1 file": () => revert("Revert 1 file"),
  "revert 2 files": () => revert("Revert 2 files"),
  "revert 1 file in the review": () =>
    inReview(async () => {
      // The review's own list has the same two clicks as the row, but it counts over the whole
      // chat. That's why one file is left to revert here after the row has already taken back the
      // last reply.
      await fileList().getByRole("button", { name: "Revert All" }).click();
      await fileList().getByRole("button", { name: "Revert 1 file" }).click();
    }),
  "undo in the review": () =>
    inReview(async () => {
      // Once a.txt is listed the list has been drawn, so the absence of b.txt means something.
      // Asked earlier, a count of 0 would also fit an empty list.
      await fileList().getByText("a.txt").waitFor();
      expect(await fileList().getByText("b.txt").count()).toBe(0);
      await page.getByRole("button", { name: /^Put back .*b\.txt/ }).click();
      await fileList().getByText("b.txt").waitFor();
    }),
  "undo accept": () => row().getByTitle("Undo accept").click(),
  rename: () => rename("a.txt", "c.txt"),
  "rename back": () => rename("c.txt", "a.txt"),
  "put back": () =>
    row()
      .getByTitle(/^Put back/)
      .click(),
  "third reply": () => send("Third", edit("seven", "7")),
  // Moves both files with a command and not with an edit, so the changes have to be found without
  // the help of an Edit or Write call.
  tidy: () =>
    send("Tidy", {
      call: "Bash",
      input: { command: "mkdir docs && mv a.txt b.txt docs", description: "Tidy" },
    }),
  "leave a note": () =>
    send("Move", {
      call: "Bash",
      input: { command: "git mv a.txt c.txt && echo see c.txt > a.txt", description: "Move" },
    }),
  // A reply without parts reads a.txt and changes nothing. After it the row offers the review
  // alone, and the undo buttons of the reply before are gone.
  question: () => send("Question"),
  "again, keeping": () => again("Keep the changes"),
  "again, taking back": () => again("Take them back"),
  "all again, taking back": () => again("Take them back", 0),
  "previous response": () => go("Previous response"),
};

/** What the user reads under the last reply when they point at it. */
const words = async () => {
  // The pointer leaves the row first and then comes back, so the row is read as it looks when
  // somebody newly points at it.
  await page.mouse.move(0, 0);
  // No row at all is a valid outcome, as after a commit, and is written as the empty string.
  if ((await row().count()) === 0) return "";
  // It may go just when it's pointed at.
  const timeout = 2000;
  // The short limit makes a row that vanishes between the count and the hover fail soon, and the
  // waitFor around this then asks again.
  await row().hover({ timeout });
  return (await row().innerText({ timeout })).replaceAll(/\s+/g, " ").trim();
};

/**
 * Three edited lines in a.txt give +3 -3, and the one line of the new b.txt makes it +4 -3.
 */
const BOTH = "Review +4 -3 Revert All Accept All";
/**
 * Each inner list is one test, and its steps build on each other. The numbers count what is still
 * open in the whole chat, while the row's revert takes back the last reply. So after "revert 2
 * files" the edits of "two" and "four" remain, which gives +2 -2, and "put back" returns to +4 -3.
 * Accepted or committed work no longer counts: a third reply after a commit shows +1 -1 for
 * "seven" alone.
 */
const CASES: [step: keyof typeof STEPS, files: string, words: string][][] = [
  [
    ["rename", "- | new", BOTH],
    ["revert 2 files", "- | -", "Review +2 -2 Changes reverted Undo Accept All"],
    ["rename back", "one 2 three 4 five six seven | -", "Review +2 -2 Changes reverted Undo Accept All"],
    ["put back", "one 2 three 4 five 6 seven | new", BOTH],
  ],
  [
    ["accept", "one 2 three 4 five 6 seven | new", "Review Accepted Undo"],
    ["undo accept", "one 2 three 4 five 6 seven | new", "Review +4 -3 Revert All Accept All"],
    ["commit", "one 2 three 4 five 6 seven | new", ""],
    ["third reply", "one 2 three 4 five 6 7 | new", "Review +1 -1 Revert All Accept All"],
    ["revert 1 file", "one 2 three 4 five 6 seven | new", "Review Changes reverted Undo"],
  ],
  [
    ["revert 2 files", "one 2 three 4 five six seven | -", "Review +2 -2 Changes reverted Undo Accept All"],
    ["accept", "one 2 three 4 five six seven | -", "Review Accepted Undo Changes reverted Undo"],
    ["put back", "one 2 three 4 five 6 seven | new", "Review +2 -1 Revert All Accept All"],
    ["third reply", "one 2 three 4 five 6 7 | new", "Review +3 -2 Revert All Accept All"],
  ],
  [
    ["reject 2", "one two three 4 five 6 seven | new", "Review +3 -2 Revert All Accept All"],
    ["revert 2 files", "one two three 4 five six seven | -", "Review +1 -1 Changes reverted Undo Accept All"],
    ["third reply", "one two three 4 five six 7 | -", "Review +2 -2 Revert All Accept All"],
    ["accept", "one two three 4 five six 7 | -", "Review Accepted Undo"],
  ],
  [
    ["accept 2", "one 2 three 4 five 6 seven | new", "Review +3 -2 Revert All Accept All"],
    ["revert 2 files", "one 2 three 4 five six seven | -", "Review +1 -1 Changes reverted Undo Accept All"],
    ["revert 1 file in the review", "one 2 three four five six seven | -", "Review Changes reverted Undo"],
  ],
  [
    ["again, keeping", "one 2 three 4 five 6 7 | new", "Review +5 -4 Revert All Accept All"],
    ["revert 1 file", "one 2 three 4 five 6 seven | new", "Review +4 -3 Changes reverted Undo Accept All"],
  ],
  [
    ["revert 2 files", "one 2 three 4 five six seven | -", "Review +2 -2 Changes reverted Undo Accept All"],
    ["undo in the review", "one 2 three 4 five 6 seven | new", BOTH],
  ],
  [
    ["reject 2", "one two three 4 five 6 seven | new", "Review +3 -2 Revert All Accept All"],
    ["revert 2 files", "one two three 4 five six seven | -", "Review +1 -1 Changes reverted Undo Accept All"],
    ["undo in the review", "one two three 4 five 6 seven | new", "Review +3 -2 Revert All Accept All"],
  ],
  [
    ["revert 2 files", "one 2 three 4 five six seven | -", "Review +2 -2 Changes reverted Undo Accept All"],
    ["accept", "one 2 three 4 five six seven | -", "Review Accepted Undo Changes reverted Undo"],
    ["question", "one 2 three 4 five six seven | -", "Review"],
  ],
  [
    ["accept", "one 2 three 4 five 6 seven | new", "Review Accepted Undo"],
    ["tidy", "- | -", "Review Revert All Accept All"],
    ["revert 2 files", "one 2 three 4 five 6 seven | new", "Review Changes reverted Undo"],
    ["put back", "- | -", "Review Revert All Accept All"],
  ],
  [
    ["accept", "one 2 three 4 five 6 seven | new", "Review Accepted Undo"],
    ["leave a note", "see c.txt | new", "Review +1 -0 Revert All Accept All"],
    ["revert 2 files", "one 2 three 4 five 6 seven | new", "Review Changes reverted Undo"],
    ["put back", "see c.txt | new", "Review +1 -0 Revert All Accept All"],
  ],
  [
    ["again, taking back", "one 2 three 4 five six 7 | -", "Review +3 -3 Revert All Accept All"],
    ["previous response", "one 2 three 4 five six 7 | -", "Review +3 -3 Accept All"],
  ],
  [
    ["reject 2", "one two three 4 five 6 seven | new", "Review +3 -2 Revert All Accept All"],
    ["again, taking back", "one two three 4 five six 7 | -", "Review +2 -2 Revert All Accept All"],
  ],
  [["all again, taking back", "one two three four five six 7 | -", "Review +1 -1 Revert All Accept All"]],
];

// The title is the list of steps, such as "accept, tidy, revert 2 files, put back", so each
// sequence can be told apart in the results.
it.each(CASES.map((steps) => [steps.map(([step]) => step).join(", "), steps] as const))(
  "%s",
  async (_, steps) => {
    // The row comes once the window has counted the changes.
    await vi.waitFor(async () =>
      expect([await files(), await words()]).toEqual(["one 2 three 4 five 6 seven | new", BOTH]),
    );
    for (const [step, onDisk, shown] of steps) {
      await STEPS[step]();
      // The step's name stands on both sides, so a failure shows at which step of the sequence it
      // happened.
      await vi.waitFor(async () =>
        expect([step, await files(), await words()]).toEqual([step, onDisk, shown]),
      );
    }
  },
);

it("takes back a new file that the user has changed, but not their words in another, of which the model is told", async () => {
  // The user adds words to the line that Second had edited, and a line to the file that Second had
  // created.
  await writeFile(at("a.txt"), "one\n2\nthree\n4\nfive\n6, mine\nseven\n");
  await writeFile(at("b.txt"), "new\nmine\n");
  await again("Take them back");
  // The line with the user's words stays as it is, "seven" has become "7" through the new reply,
  // and b.txt is gone although the user had added to it.
  expect(await files()).toBe("one 2 three 4 five 6, mine 7 | -");
  await page.getByText("b.txt is in the trash, since you had changed it.").waitFor();
  // Joins the messages of all requests so far, so it doesn't matter in which of them the model was
  // told.
  const told = JSON.stringify(testbed.provider.requests.map(({ messages }) => messages));
  expect(told).toContain("It wrote to these files: `a.txt`.");
});

it("takes back one of two changes in a text that the chat itself has made, and then the whole text", async () => {
  // Ten lines with the variable ones at 5 and 10. The four equal lines between them keep the two
  // edits apart as change 0 and change 1.
  const plan = (fifth: string, last: string) => `1\n2\n3\n4\n${fifth}\n6\n7\n8\n9\n${last}\n`;
  await send("Plan", write("plan.md", plan("exam", "visit")));
  await writeFile(at("plan.md"), plan("exam", "visit").replace("2\n", "2, mine\n"));
  const second = plan("exam later", "visit earlier").replace("2\n", "2, mine\n");
  await send("Change", { call: "Read", input: { file_path: "plan.md" } }, write("plan.md", second));
  await press(/^Review/);
  const file = page.locator('[data-block-id$="plan.md"]');
  const becomes = (text: string) =>
    vi.waitFor(async () => expect(await readFile(at("plan.md"), "utf8")).toBe(text));
  await file.getByTestId("review-diff-revert-0").click();
  await becomes(second.replace("exam later", "exam"));
  await page.getByRole("button", { name: "Undo", exact: true }).click();
  await becomes(second);
  // Accepting leaves the file as it is and removes the buttons of that change. The other change
  // keeps its number, so it's still reverted as 1 and not as 0.
  await file.getByTestId("review-diff-accept-0").click();
  await file.getByTestId("review-diff-accept-0").waitFor({ state: "detached" });
  await file.getByTestId("review-diff-revert-1").click();
  await becomes(second.replace("visit earlier", "visit"));

  // The chat created this file, so taking it back whole means that it goes away, with the user's
  // line in it.
  await file.getByRole("button", { name: "Revert File" }).click();
  await page.getByText("plan.md is in the trash, since you had changed it.").waitFor();
  await expect(readFile(at("plan.md"))).rejects.toThrow("ENOENT");
});

it("tells the model which files may have changed when the user has switched to another reply", async () => {
  // Sends a message and gives the list of files from the note that went to the model with it, or
  // undefined if there was none. It looks at the last request that offered tools, and in it at the
  // last message that ends with the text sent.
  const told = async (text: string) => {
    await send(text);
    const { messages = [] } = testbed.provider.requests.findLast(({ tools }) => tools.length) ?? {};
    const asked = messages.findLast(({ texts }) => texts.some((one) => one.endsWith(text)))?.text ?? "";
    return /these files may have changed: (.*?)\. Read/.exec(asked)?.[1];
  };
  // Replacing the second reply leaves two versions of it, between which the test then switches.
  await again("Take them back");
  await go("Previous response");
  await page.getByText("1/2").waitFor();
  // The switch has to be remembered over a reload, since no message has told the model of it yet.
  await page.reload();
  await page.getByText("1/2").waitFor();
  expect(await told("Third")).toBe("`a.txt`, `b.txt`");
  // The note belongs to the first message after a switch. Without another switch the next one must
  // come without it.
  expect(await told("Fourth")).toBeUndefined();
  await go("Next response");
  await page.getByText("2/2").waitFor();
  expect(await told("Fifth")).toBe("`a.txt`, `b.txt`");
});

it("offers only the review for part of a reply, whose first part stays", async () => {
  // The empty function gives the variable a value until the promise puts its own resolve there.
  // Calling goOn then lets the waiting round answer.
  let goOn = () => {};
  const until = new Promise<void>((resolve) => (goOn = resolve));
  testbed.provider.nextRound({ call: "Read", input: { file_path: "a.txt" } });
  // This round is held open until goOn is called, which leaves time to send the second message in
  // the middle of the reply.
  testbed.provider.nextRound({ until }, edit("one", "1"));
  for (const part of [write("c.txt", "new\n"), "Both done."]) testbed.provider.nextRound(part);
  const { requests } = testbed.provider;
  // The first message leads to two requests, the read and the round that waits. The loop's second
  // pass finds both already there and goes straight on.
  const before = requests.length;
  for (const text of ["Third", "And this"]) {
    await page.getByTestId("chat-input").click();
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
    // The second message must come during the step that waits, and not before it.
    await vi.waitFor(() => expect(requests.length).toBeGreaterThanOrEqual(before + 2), 30_000);
  }
  // Shows that the second message is waiting to be taken up. Released before that, the reply could
  // end with it still unsent.
  await page.getByText("Sending…").waitFor();
  goOn();
  await page.getByText("Both done.").waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });

  const asked = page.locator('[data-component="UserMessage"]').last();
  await asked.hover();
  await asked.getByRole("button", { name: "Resend message" }).click();
  const dialog = page.getByRole("alertdialog");
  await dialog
    .getByText("changed c.txt. In the review you can take back what the whole chat has changed")
    .waitFor();
  // There must be no button that takes the changes back, as the edit of "one" came before this
  // message and would stay.
  expect(await dialog.getByRole("button").allInnerTexts()).toEqual(["Cancel", "Keep the changes"]);
});

const letter = ".vantre/artifacts/letter.docx";
/**
 * Writes the letter with a command and ends it with a zero byte. The backslash is doubled for the
 * template, so printf gets \0 and the tests below compare with that byte.
 */
const rebuild = (text: string): Part => ({
  call: "Bash",
  input: {
    command: `mkdir -p .vantre/artifacts; printf '${text}\\0' > ${letter}`,
    description: "Build it",
  },
});

it("tells the user and the model where the user's changes are that were taken back with a reply", async () => {
  await send("Write a letter", rebuild("A long letter"));
  await send("Shorter", rebuild("Short"));
  await writeFile(at(letter), "Short, with a greeting\0");
  // No parts, so the new reply doesn't write the letter again and the file shows purely what
  // taking back has done.
  await answer([], async () => {
    const asked = page.locator('[data-component="UserMessage"]').last();
    await asked.hover();
    await asked.getByRole("button", { name: "Resend message" }).click();
    await page.getByRole("button", { name: "Take them back" }).click();
  });
  // The state before the replaced reply is the first letter, so neither "Short" nor the greeting
  // is left in it.
  expect(await readFile(at(letter), "utf8")).toBe("A long letter\0");
  await page.getByText("letter.docx was taken back whole, with what you had changed in it.").waitFor();
  const told = JSON.stringify(testbed.provider.requests.at(-1)?.messages);
  // The note names a path within the project. If the words aren't found, version is empty and the
  // path is the project folder, which can't be read as a file, so the test fails.
  const [, version = ""] = /versions from before: `([^`]+)`/.exec(told) ?? [];
  expect(await readFile(at(version), "utf8")).toBe("Short, with a greeting\0");
});

it("asks about a letter that a command has changed, also when later replies are replaced too", async () => {
  await send("Write a letter", rebuild("A long letter"));
  await send("Shorter", rebuild("Short"));
  await send("Question");

  // Picks the message in the middle, so the reply to Question is replaced along with the one that
  // changed the letter.
  const asked = page.locator('[data-component="UserMessage"]').filter({ hasText: "Shorter" });
  await answer([], async () => {
    await asked.hover();
    await asked.getByRole("button", { name: "Resend message" }).click();
    const dialog = page.getByRole("alertdialog");
    await dialog.getByText(`changed ${letter}. In the review`).waitFor();
    await page.getByRole("button", { name: "Keep the changes" }).click();
  });
  const told = JSON.stringify(testbed.provider.requests.at(-1)?.messages);
  expect(told).toContain(`It wrote to these files: \`${letter}\`.`);
  expect(told).toContain("What else the commands of a replaced reply have done, such as installing packages");
});

it("names the user's files whose changes can't be taken back any more once the chat is deleted", async () => {
  await page.getByTestId("side-panel-button-chatHistory").click();
  const history = page.getByRole("region", { name: "Chat History" });
  // Opens the context menu of the chat, which is listed by its first message.
  await history.getByText("First").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await page
    .getByRole("alertdialog")
    .getByText(/taken back after that: a\.txt$/)
    .waitFor();
});

it("takes the first click in a review while the user works in another pane", async () => {
  // The review and the chat then stand side by side, so the test can click in one while the other
  // was used last.
  await page.getByTestId("split-pane-vertical").click();
  await page.locator("[data-pane-id]").first().getByRole("tab").click();
  await press(/^Review/);
  await page.getByTestId("review-diff-revert-0").first().click();
  const undo = page.getByRole("button", { name: "Undo", exact: true });
  await undo.waitFor();
  // Moves the focus to the chat. The single click on Undo that follows has to do its work at once,
  // and not merely bring its pane to the front.
  await page.getByTestId("chat-input").click();
  await undo.click();
  await vi.waitFor(async () => expect(await files()).toBe("one 2 three 4 five 6 seven | new"));
});

it("leaves the changes alone while the user types for a search beside them", async () => {
  await press(/^Review/);
  await fileList().getByText("a.txt").click();
  // The first of these opens nothing.
  for (const key of ["Control+k", "Control+f"]) {
    // The first time "da" is typed with a change's file chosen and no text box open, the second
    // time into the search. The box must end with one "da", and neither round may accept or revert
    // anything.
    await page.keyboard.press(key);
    await page.keyboard.type("da");
  }
  expect(await page.locator("search input").inputValue()).toBe("da");
  await fileList().getByText("b.txt").waitFor();
  expect(await files()).toBe("one 2 three 4 five 6 seven | new");
});
