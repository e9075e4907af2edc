/*
 * Tests what becomes of drafts and waiting messages when a page crashes, a tab closes, the host is
 * killed or two windows show one chat. Each test has its own host. The helpers act on the shared
 * variable page, so a test with several windows must point it at the right one before it types or
 * reads. Text is looked for in the composer, in the host's files through kept(), and in the
 * browser's localStorage through drafts(). Where a crash or kill must find something stored, the
 * test first polls until it is.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { closePages, launchBrowser, openProject, openWindow } from "./support/vantre";

let browser: Browser;
let testbed: Testbed;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
// If the launch failed, browser is still undefined, and the cleanup shouldn't add an error of its
// own.
afterAll(() => browser?.close());
beforeEach(async () => {
  testbed = await openTestbed({ opensProject: true });
  await addPracticeModel(testbed.client);
  // The client was needed only to add the model. A restart brings a client again, and the tests
  // that restart the host close that one too.
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
});
afterEach(async () => {
  await closePages(browser);
  await testbed?.close();
});

/**
 * Both locators are built anew on each call, because page changes during a test. The filter passes
 * over composers that are in the document but not shown.
 */
const composer = () => page.locator("[data-component=ChatInput]").filter({ visible: true });
const input = () => page.getByTestId("chat-input").filter({ visible: true });

/** Pages that find what earlier ones have stored in the browser. */
async function inOneProfile(): Promise<(query?: string) => Promise<void>> {
  // Pages of one context share localStorage, so a new page finds the drafts of an earlier one,
  // even if that one crashed.
  const context = await browser.newContext();
  // Opening a page also makes it the one that the helpers act on. A caller that still needs the
  // window before it has to keep it in a variable first.
  const openPage = async (query = "") => {
    page = await context.newPage();
    await page.goto(testbed.vantre.address + query);
  };
  // The page from beforeEach belongs to another context and has no part in this storage.
  await page.close();
  // A moment later the host would take the closed page for a reload, and this one for another window.
  await openPage("?window=1");
  return openPage;
}

/** what the host has of unsent messages */
async function kept(): Promise<string> {
  // A missing folder, or a file that goes between the listing and the reading, counts as empty
  // text, so a poll simply tries again.
  const folder = join(testbed.dataDir, "unsent-messages");
  const names = await readdir(folder).catch(() => []);
  return (
    await Promise.all(names.map((name) => readFile(join(folder, name), "utf8").catch(() => "")))
  ).join();
}

/** what the browser has of them while the host can't be told */
const drafts = () => page.evaluate(() => Object.entries(localStorage).filter(([key]) => /:draft:/.test(key)));

async function attach(name: string): Promise<void> {
  // The wait begins before the click, since the event could otherwise pass with nobody listening.
  // It is awaited only after the click that causes it.
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: /attach/i }).click();
  await (await chooser).setFiles({ name, mimeType: "text/plain", buffer: Buffer.from("some notes") });
  // The name shows as soon as the upload begins, and this button when it's done.
  await composer()
    .getByRole("button", { name: `Remove: ${name}` })
    .waitFor();
}

/** Resolves when the host has the message as sent. Its text is on screen before that, in the composer at least. */
const sent = (text: string) => expect.poll(kept).toMatch(new RegExp(`${text}.*"isSent":true`));

/** Resolves when the reply is in the chat's history. Its text is on screen before that. */
async function answered(text: string): Promise<void> {
  await page.getByText(text).waitFor();
  // Waiting for "detached" also succeeds if the button was never there, so the reply's text has to
  // be seen first.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
}

it("gives a message and its file back that waited when the page crashed", async () => {
  // The reply doesn't finish, which keeps the chat busy, so the second message has to wait instead
  // of being answered.
  testbed.provider.nextRound("Working on it.", { silence: true });
  await input().click();
  await page.keyboard.type("Begin");
  await page.keyboard.press("Enter");
  await page.getByText("Working on it.").waitFor();
  await attach("notes.txt");
  await input().click();
  await page.keyboard.type("compare these");
  await page.keyboard.press("Enter");
  await sent("compare these");
  // The crash ends the page without any of its unload handlers running. goto rejects because of
  // it, and that error is expected.
  await page.goto("chrome://crash").catch(() => {});

  // Another browser profile: nothing of the page's own storage is left.
  page = await openWindow(browser, `${testbed.vantre.address}?window=1`);
  await expect.poll(() => input().textContent()).toBe("compare these");
  await composer().getByText("notes.txt").first().waitFor();
  // The message must survive being given back: a second loading finds it again, so it isn't handed
  // out just once and forgotten.
  await page.reload();
  await expect.poll(() => input().textContent()).toBe("compare these");
  await composer().getByText("notes.txt").first().waitFor();
});

it("keeps a short message apart from a draft that has its letters, also when both were typed alike", async () => {
  const openPage = await inOneProfile();
  testbed.provider.nextRound("Working on it.", { silence: true });
  await input().click();
  await page.keyboard.type("Begin");
  await page.keyboard.press("Enter");
  await page.getByText("Working on it.").waitFor();
  // Two equal messages and a draft that begins with the same letters would show any matching by
  // text alone: one "yes" would be lost, or "yesterday" would be cut.
  for (const text of ["yes", "yes"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  // nth counts from zero, so this waits for the second "yes".
  await page.getByText("yes").nth(1).waitFor();
  await page.keyboard.type("yesterday was fine");
  await expect.poll(kept).toContain("yesterday was fine");
  await page.goto("chrome://crash").catch(() => {});
  await openPage("?window=1");
  // innerText puts line breaks between blocks, which \s+ accepts. textContent would run the three
  // pieces together.
  await expect.poll(() => input().innerText()).toMatch(/^yes\s+yes\s+yesterday was fine$/);
});

it("gives a waiting message back once when its window outlives the host", async () => {
  const openPage = await inOneProfile();
  testbed.provider.nextRound("Working on it.", { silence: true });
  await input().click();
  await page.keyboard.type("Begin");
  await page.keyboard.press("Enter");
  await page.getByText("Working on it.").waitFor();
  await page.keyboard.type("and then this");
  await page.keyboard.press("Enter");
  await sent("and then this");
  await testbed.vantre.stop("SIGKILL");
  // The window is still open here and puts the waiting message back into its composer without the
  // host. From then on there are two sources for the same text, the browser's draft and the host's
  // file.
  await expect.poll(() => input().textContent()).toBe("and then this");
  await testbed.restart();
  testbed.client.close();
  await openPage();
  await page.getByText("Begin").first().waitFor();
  await expect.poll(() => input().innerText()).toBe("and then this");
  // What the host gives back comes a moment after the draft.
  await new Promise((resolve) => setTimeout(resolve, 700));
  // This is a single look after the pause. A poll would be content with the right text at any
  // moment, even if a second copy were about to follow.
  expect(await input().innerText()).toBe("and then this");
});

it("doesn't give a sent message back whose draft came back with the browser's storage", async () => {
  testbed.provider.nextRound("Hello.");
  await input().click();
  // A stopped process keeps its connections but answers nothing, so the draft stays in
  // localStorage, where it can be copied before the host goes on.
  testbed.vantre.process.kill("SIGSTOP");
  await page.keyboard.type("Good morning");
  await expect.poll(async () => (await drafts()).length).toBe(1);
  const stored = await drafts();
  testbed.vantre.process.kill("SIGCONT");
  await page.keyboard.press("Enter");
  await answered("Hello.");
  await expect.poll(drafts).toEqual([]);
  // As after the end of a browser that hadn't written its storage yet.
  await page.evaluate((entries) => {
    for (const [key, value] of entries) localStorage.setItem(key, value);
  }, stored);
  await page.reload();
  await page.getByText("Hello.").waitFor();
  // The old draft is back in the storage at the reload, and the page has to recognise it as sent
  // and remove it. The composer is read only after that.
  await expect.poll(drafts).toEqual([]);
  expect(await input().textContent()).toBe("");
});

it("brings an unsent chat's text and file back with its closed tab", async () => {
  // A window that is still loading takes no shortcuts.
  await input().waitFor();
  await page.keyboard.press("Control+t");
  await input().click();
  await page.keyboard.type("half a thought");
  await attach("notes.txt");
  await page.keyboard.press("Control+w");
  // The closed tab's composer must be gone first, or the check after reopening could find the old
  // one still on screen.
  await composer().getByText("notes.txt").first().waitFor({ state: "detached" });
  await page.keyboard.press("Control+Shift+t");
  await composer().getByText("notes.txt").first().waitFor();
  await expect.poll(() => input().textContent()).toBe("half a thought");
  await page.reload();
  await composer().getByText("notes.txt").first().waitFor();
  await expect.poll(() => input().textContent()).toBe("half a thought");
});

it("finds a draft in any browser, and keeps apart what two windows write in one chat", async () => {
  const write = async (to: Page, text: string) => {
    page = to;
    await input().click();
    // Selecting everything makes the new text replace the old, so each window ends up with exactly
    // what was written last.
    await page.keyboard.press("Control+a");
    await page.keyboard.type(text);
    await expect.poll(kept).toContain(text);
  };
  const first = page;
  await write(first, "Half a thought");
  const second = await openWindow(browser, testbed.vantre.address);
  await openProject(second, testbed.project.path);
  page = second;
  // The second window has typed nothing, so the text it shows is the draft that the first one left
  // with the host.
  await expect.poll(() => input().textContent()).toBe("Half a thought");

  await write(second, "Another one");
  await write(first, "Half a thought more");
  // The first window wrote last, yet each must get its own text back on a reload, not simply the
  // newest.
  for (const [opened, text] of [
    [second, "Another one"],
    [first, "Half a thought more"],
  ] as const) {
    page = opened;
    await page.reload();
    await expect.poll(() => input().textContent()).toBe(text);
  }
  // A new window after a restart is neither of the two writers, so it gets both texts in one
  // composer. textContent joins them without a break, which gives "Another oneHalf a thought more"
  // or the reverse.
  await closePages(browser);
  await testbed.restart();
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
  await input().waitFor();
  // A window that only shows its draft stores it again, so either can be the newer one.
  await expect
    .poll(() => input().textContent())
    .toBeOneOf(["Another oneHalf a thought more", "Half a thought moreAnother one"]);
});

it("empties the other window's composer, too, when a draft is sent that both show", async () => {
  const first = page;
  const second = await openWindow(browser, testbed.vantre.address);
  const shows = async (window: Page, text: string) => {
    page = window;
    // An emptied composer may still hold a line break, hence the trim before the comparison with
    // an empty text.
    await expect.poll(async () => (await input().innerText()).trim()).toBe(text);
  };
  const write = async (text: string) => {
    page = first;
    await input().click();
    // Nothing is selected here, unlike in the test before, so the text is added to what is there:
    // "Now the" and " docs" become one message.
    await page.keyboard.type(text);
    await expect.poll(kept).toContain(text);
  };
  await write("Look at the tests");
  await openProject(second, testbed.project.path);
  await shows(second, "Look at the tests");
  // Waits until a stored draft is marked as a copy, so that the sending below meets two linked
  // drafts.
  await expect.poll(kept).toContain("copyOf");
  testbed.provider.nextRound("They pass.");
  // shows() has left page at the second window, so the message is sent there and the first one
  // must empty.
  await input().press("Enter");
  // The message would come back with the reload below if it weren't in the chat by then.
  await answered("They pass.");
  await shows(first, "");

  await write("Now the");
  await second.reload();
  await shows(second, "Now the");
  await expect.poll(kept).toContain("copyOf");
  await write(" docs");
  // This time write() has left page at the first window, so the same is tried in the other
  // direction.
  await input().press("Enter");
  await shows(second, "");
});

it("finds what two windows of one browser wrote in a chat while their host was dead", async () => {
  const openPage = await inOneProfile();
  // openPage below replaces page, so the first window is kept here to be typed into later.
  const first = page;
  await input().click();
  await page.keyboard.type("One");
  await expect.poll(kept).toContain("One");
  await openPage("?window=2");
  await openProject(page, testbed.project.path);
  await expect.poll(() => input().textContent()).toBe("One");
  // From here on neither window can tell the host anything, so both drafts have to find room side
  // by side in the one localStorage they share.
  await testbed.vantre.stop("SIGKILL");
  for (const [window, text] of [
    [page, "Another thought"],
    [first, "One more"],
  ] as const) {
    page = window;
    await input().click();
    await page.keyboard.press("Control+a");
    await page.keyboard.type(text);
    await expect.poll(async () => JSON.stringify(await drafts())).toContain(text);
  }
  // Neither gets to say goodbye.
  for (const window of page.context().pages()) await window.goto("chrome://crash").catch(() => {});
  await testbed.restart();
  testbed.client.close();
  await openPage();
  // The two lookaheads accept the texts in either order, and the s flag lets them reach across
  // line breaks.
  await expect.poll(() => input().innerText()).toMatch(/^(?=.*Another thought)(?=.*One more)/s);
});

it("has a message in the chat or back in the composer, however soon window and host go down", async () => {
  const openPage = await inOneProfile();
  // With no delay the kill comes right after Enter; 60 ms later the message may have got further.
  // Either place is a good end for it, but it mustn't be in neither.
  for (const delay of [0, 60]) {
    const text = `Message after ${delay}`;
    await input().click();
    // The first round may have left its message in the composer, and typing must replace it.
    await page.keyboard.press("Control+a");
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
    await new Promise((resolve) => setTimeout(resolve, delay));
    // The chat's id is asked for while the host is being killed. If that fails, chat is null, no
    // history is found under that name, and the message has to be in the composer.
    const [chat] = await Promise.all([
      page.evaluate(() => document.querySelector("[data-session-id]")?.getAttribute("data-session-id")),
      testbed.vantre.stop("SIGKILL"),
    ]).catch(() => [null]);
    await page.close();
    await testbed.restart();
    testbed.client.close();
    await openPage();
    await input().waitFor();
    const history = join(testbed.project.path, `.vantre/chats/chat-${chat}/history.jsonl`);
    const isThere = async () =>
      (await input().textContent()) === text ||
      (await readFile(history, "utf8").catch(() => "")).includes(text);
    await expect.poll(isThere, { message: text }).toBe(true);
  }
});

it("leaves the user in their half-written message when an agent starts a chat", async () => {
  // The model's round halts at until after "Begun." and starts the chat only when goOn is called.
  // This lets the user's typing begin before the new chat appears.
  let goOn = () => {};
  const until = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const ask = { title: "The other half", prompt: "Do the other half" };
  testbed.provider.nextRound("Begun.", { until }, { call: "StartNewChat", input: ask });
  testbed.provider.nextRound("It's begun.");
  await input().click();
  // The "\n" presses Enter, so this text is sent, while the next one stays in the composer.
  await page.keyboard.type("Do half\n");
  await page.getByText("Begun.").waitFor();
  await page.keyboard.type("And think of");
  goOn();
  await page.getByRole("tab", { name: ask.title }).waitFor();
  await page.getByText("It's begun.").waitFor();
  // The user thinks for a moment.
  await page.waitForTimeout(1000);
  // There is no click before this: the keys go wherever the focus is. If the new chat had taken
  // it, the sentence would be split over two composers.
  await page.keyboard.type(" the head");
  expect(await input().textContent()).toBe("And think of the head");
});

it("finds a chat that an agent started, with its message, when the page went just then", async () => {
  // The page hears of it no more.
  await page.evaluate(() =>
    window.addEventListener("chat:start-new", (event) => event.stopImmediatePropagation(), true),
  );
  const ask = { title: "The other half", prompt: "Do the other half" };
  testbed.provider.nextRound({ call: "StartNewChat", input: ask });
  testbed.provider.nextRound("It's begun.");
  await input().click();
  await page.keyboard.type("Do half");
  await page.keyboard.press("Enter");
  await page.getByText("It's begun.").waitFor();
  // The listener goes with the old page. The tab below can't come from the event, which was held
  // back, but only from what was stored.
  await page.reload();
  await page.getByRole("tab", { name: ask.title }).click();
  await expect.poll(() => input().textContent()).toBe(ask.prompt);

  testbed.provider.nextRound("Done.");
  await page.keyboard.press("Enter");
  await answered("Done.");
  await page.reload();
  await page.getByText("Done.").waitFor();
  // The reload after the answer must not start the chat a second time or put its prompt back as
  // unsent.
  expect(await page.getByRole("tab", { name: ask.title }).count()).toBe(1);
  expect(await input().textContent()).toBe("");
});
