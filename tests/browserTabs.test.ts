/*
 * Works the browser panel and browser tabs of one chat window, partly as the user with mouse and
 * keyboard, partly as the agent through scripted tool calls. The practice site notes what its
 * pages report in site.told, and the tests wait for those notes to learn that an input got through
 * to the page. Window, site and host are shared by all tests, and several go on from the page, the
 * text or the history that the one before left behind, so the order counts. Tests that are done
 * with the panel close it, so that the next starts without a visible page.
 */
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import { type PracticeSite, startPracticeSite } from "./support/practiceSite";
import { processesWith } from "./support/processes";
import { referenceTo, type Step, scriptSteps } from "./support/toolSteps";
import { launchBrowser, typeIntoNewField } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let site: PracticeSite;
let page: Page;
let home: string;

beforeAll(async () => {
  [browser, site] = await Promise.all([launchBrowser(), startPracticeSite()]);
  chatWindow = await openChatWindow(
    browser,
    { lastChosenPermissionMode: PermissionMode.EverythingYes },
    (dataDir) => {
      // The callback is where the data folder first becomes known. With HOME pointing there,
      // downloads land in the test's own folder, and the download test can find them through the
      // same variable.
      home = dataDir;
      return { HOME: home };
    },
  );
  page = chatWindow.page;
  // The clipboard test reads and writes the clipboard from the window's own script, which the
  // browser refuses without these permissions.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
});
afterAll(async () => {
  // In good order, so that its browser has let go of the data folder.
  await chatWindow?.vantre.stop();
  await chatWindow?.close();
  await browser?.close();
  site?.stop();
});

const address = () => page.getByRole("textbox", { name: "Enter URL or search..." });
/**
 * Pages of hidden chats and tabs keep their canvas in the document, so the filter for visible ones
 * picks what the user sees.
 */
const picture = () => page.getByTestId("web-view").filter({ visible: true });
/**
 * Tells whether the canvas has been painted. Drawn unscaled onto a probe of one pixel, it leaves
 * just its top left corner there, and data[3] is that pixel's alpha: 0 on an untouched canvas, 255
 * once an opaque picture has arrived. The default argument is worked out at each call, so polling
 * follows a canvas that is replaced.
 */
const hasPicture = (shown = picture()) =>
  shown.evaluate((canvas: HTMLCanvasElement) => {
    const probe = new OffscreenCanvas(1, 1).getContext("2d");
    probe?.drawImage(canvas, 0, 0);
    return probe?.getImageData(0, 0, 1, 1).data[3] === 255;
  });
const tabNamed = (name: string) => page.getByRole("tab", { name });
/**
 * The note must equal an entry as a whole: "text ab" isn't met by "text abc". Older notes stay in
 * the list, so a test that needs a fresh one empties it first.
 */
const told = (what: string) => vi.waitFor(() => expect(site.told).toContain(what));
/**
 * The controls page is laid out in rows 40 high, and this aims at the middle of one: row 0 is
 * clicked at y 20, row 3 at y 140.
 */
const clickRow = (row: number) => picture().click({ position: { x: 30, y: row * 40 + 20 } });

/**
 * Returns before anything has loaded, so callers wait for a sign of the page they asked for.
 */
async function goTo(url: string): Promise<void> {
  await address().fill(url);
  await address().press("Enter");
}

/**
 * Runs a whole turn of tool calls. The results come back in the order of the steps, and a step
 * given as a function gets the results so far, which is how it finds a reference in an earlier
 * snapshot. Waiting for the stop button to go leaves the chat ready for another prompt.
 */
async function runSteps(...steps: Step[]) {
  const { prompt, end } = scriptSteps(chatWindow.provider, steps);
  await page.getByTestId("chat-input").fill(prompt);
  await page.getByTestId("chat-input").press("Enter");
  await page.getByText(`Finished ${prompt}`).waitFor();
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  return end;
}

describe("a page beside the chat", () => {
  it("lets the user sign in by keyboard, and the agent go on from there", async () => {
    // The address is given without its scheme, and the result must name the full one.
    const opened = await runSteps(["OpenBrowserTab", { url: site.address.replace("http://", "") }]);
    expect(opened.results).toEqual([
      expect.stringContaining(`Page: ${site.address}/ "Sign in" (HTTP 200)\nViewport: `),
    ]);
    await address().press("Tab");
    await page.keyboard.type("Adx");
    // Deleting the x again shows that editing keys get through as well as letters.
    await page.keyboard.press("Backspace");
    // This letter isn't on the US layout that Playwright types with, so it arrives as inserted
    // text with no key press.
    await page.keyboard.type("é");
    await page.keyboard.press("Tab");
    await page.keyboard.type("lace\n");
    await page.getByText("Orders of Ada").waitFor();

    // The references come from the first snapshot and must hold while the form is filled in. The
    // console error has to show up twice: in the result of the click that caused it, and when the
    // console is asked for.
    const { results, request } = await runSteps(
      ["BrowserSnapshot"],
      [
        "BrowserAct",
        ([read]) => ({ action: "type", ref: referenceTo(read, 'textbox "Product'), text: "Tea" }),
      ],
      [
        "BrowserAct",
        ([read]) => ({ action: "select", ref: referenceTo(read, "combobox"), text: "Large cup" }),
      ],
      ["BrowserAct", ([read]) => ({ action: "click", ref: referenceTo(read, 'button "Order"') })],
      ["BrowserSnapshot"],
      ["BrowserConsole"],
      ["BrowserAnnotatedScreenshot"],
    );
    expect(results[3]).toContain("[error] Stock is low");
    expect(results[4]).toContain("Ordered Large Tea for Ada");
    expect(results[5]).toContain("[error] Stock is low");
    // Seven results, but a single picture: the other steps must not attach one.
    expect(request.messages.flatMap(({ media }) => media)).toEqual(["image/jpeg"]);

    // Later turns name the picture, and never carry its bytes as text.
    const later = await runSteps(["BrowserConsole"]);
    expect(
      later.request.messages.map(({ text, results }) => text + JSON.stringify(results)).join(),
    ).not.toContain("/9j/");
  });

  it("keeps a device's size over undocking, and gives it up on a reset", async () => {
    await runSteps(
      ["OpenBrowserTab", { url: `${site.address}/controls` }],
      ["OpenBrowserTab", { url: `${site.address}/controls#same` }],
      ["BrowserSetViewport", { width: 393, height: 850 }],
    );
    await page.getByText("iPhone 14 · 393×850").waitFor();
    await told("size 393x850");
    await page.getByRole("button", { name: "Undock" }).click();
    await page.getByRole("button", { name: "Swap width and height" }).click();
    await told("size 850x393");
    await page.getByRole("textbox", { name: /^Zoom level/ }).fill("200 %");
    await page.keyboard.press("Enter");
    // At double zoom the page has half as many pixels of its own: 850 / 2 is 425, and 393 / 2 is
    // 196.5, reported as 197.
    await told("size 425x197");
    // The first row is twice as high now.
    await picture().click({ position: { x: 400, y: 50 } });
    await page.keyboard.type("z");
    await told("text z");
    await page.getByRole("button", { name: "Reset" }).click();
    await page.getByText("850×393").waitFor({ state: "detached" });
    await tabNamed("Controls").click({ button: "right" });
    // Emptied in place, because the site goes on writing to this same array.
    site.told.length = 0;
    await page.getByRole("menuitem", { name: /^Dock to/ }).click();
    await page.getByRole("button", { name: "Undock" }).waitFor();
    await expect.poll(hasPicture).toBe(true);
    await clickRow(0);
    await page.keyboard.type("y");
    // The z from before docking is still there, so the page was moved and not loaded again.
    await told("text zy");
  });

  it("keeps the chat in front when the agent's click opens a pop-up", async () => {
    // Opens nothing itself: the snapshot is of the controls page that the test before left in the
    // panel.
    const { results } = await runSteps(
      ["BrowserSnapshot"],
      ["BrowserAct", ([read]) => ({ action: "click", ref: referenceTo(read, 'button "Pop-up"') })],
    );
    expect(results[1]).toContain(`${site.address}/popup`);
    await tabNamed("Pop-up").waitFor();
    expect(await page.getByTestId("chat-input").isVisible()).toBe(true);
    // No reference is given, so the key goes to the page in front for the agent, the pop-up, which
    // closes on it.
    await runSteps(["BrowserAct", { action: "press", key: "Enter" }]);
    await tabNamed("Pop-up").waitFor({ state: "detached" });
  });

  it("tells the agent of a page that asks before it's left", async () => {
    const { results } = await runSteps(
      ["OpenBrowserTab", { url: `${site.address}/unsaved` }],
      ["BrowserSnapshot"],
      ["BrowserAct", ([, read]) => ({ action: "click", ref: referenceTo(read, "Edit") })],
      ["OpenBrowserTab", { url: `${site.address}/inner` }],
      ["BrowserAct", { action: "accept" }],
    );
    // The load is held up by the page's question, and the tool has to say so and not wait in
    // silence. Accepting the question in the next step lets the load go through.
    expect(results[3]).toMatch(/loads only when.*dialog \(beforeunload\)/s);
    expect(results[4]).toContain('"Inner"');
  });

  it("explains a failed load, sends a pill without touching the draft, and uncovers the next good page", async () => {
    // The system gives no program this port by chance.
    const { results } = await runSteps(["OpenBrowserTab", { url: "http://localhost:20999" }]);
    expect(results[0]).toContain("ERR_CONNECTION_REFUSED");
    await page.getByTestId("error-help-card").getByText("Connection refused").waitFor();

    await page.getByTestId("chat-input").fill("Half a thought");
    // Queued before the click, since the pill sends a message of its own at once.
    chatWindow.provider.nextRound("I'll try that port.");
    await page.getByRole("button", { name: "Try port 3000" }).click();
    await page.getByText("I'll try that port.").waitFor();
    await page.getByText("Open http://localhost:3000 in the browser").waitFor();
    // The pill's text went out as a message while the draft stayed in the field unsent.
    expect(await page.getByTestId("chat-input").textContent()).toBe("Half a thought");

    await page.getByRole("button", { name: "Go back" }).click();
    await page.getByTestId("error-help-card").waitFor({ state: "detached" });
    await page.getByRole("button", { name: "Close browser panel" }).click();
    await picture().waitFor({ state: "detached" });
  });
});

it("reloads a page whose files have changed, unless the user has typed into it", async () => {
  const save = (name: string, text: string) => writeFile(join(chatWindow.project.path, name), text);
  const withTitle = (title: string) => save("page.js", `document.title = "${title}"`);
  // The page loops for ever when "!" is pressed, which gives the test a way to hang it on demand.
  // The title is set by a separate script file, so changing that file shows whether the page
  // reloads for what it uses as well.
  await save(
    "page.html",
    "<body onkeydown='while (event.key === `!`);'><input autofocus><script src=page.js></script>",
  );
  await withTitle("Tea 12");
  const open = () => runSteps(["OpenBrowserTab", { url: join(chatWindow.project.path, "page.html") }]);
  await open();
  await page.getByText("Tea 12").waitFor();
  await picture().click();
  // Clicks and keys that enter no text must not count as typing, or the page would stop following
  // its files here.
  await page.keyboard.press("Alt");
  await page.keyboard.press("PageDown");
  await withTitle("Tea 13");
  await page.getByText("Tea 13").waitFor();
  await picture().click();
  await page.keyboard.type("a");
  await withTitle("Tea 14");
  // Opening the page again mustn't throw away the typed "a" either, so the agent is told that what
  // it sees may be out of date.
  expect((await open()).results[0]).toContain("may be older than its files");
  // That something doesn't happen can't be waited for, so the page gets a second in which it might
  // wrongly reload.
  await page.waitForTimeout(1000);
  expect(await page.getByText("Tea 14").count()).toBe(0);
  // A page that hangs can't keep the text.
  await picture().click();
  await page.keyboard.type("!");
  await page.getByText("This page isn't responding.").waitFor();
  await open();
  await page.getByText("Tea 14").waitFor();
  const places = ["page.html", "moved.html"].map((name) => join(chatWindow.project.path, name));
  // Nobody asks for a load here: moving the file away must bring up the error by itself, and
  // moving it back must clear it. A missing file also has no port to try, so those pills stay
  // away.
  await rename(places[0], places[1]);
  await page.getByTestId("error-help-card").getByText("File not found").waitFor();
  expect(await page.getByRole("button", { name: /^Try port/ }).count()).toBe(0);
  await rename(places[1], places[0]);
  await page.getByTestId("error-help-card").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Close browser panel" }).click();
  await picture().waitFor({ state: "detached" });
});

it("asks before what the user has typed into a file's page is lost, but not for the agent's own text", async () => {
  const path = join(chatWindow.project.path, "plan.html");
  // The title follows the field, so the tab's name and the tool results show what the field holds.
  await writeFile(path, "<title>Plan</title><input autofocus oninput='document.title = value'>");
  const { results } = await runSteps(
    ["OpenBrowserTab", { url: path }],
    ["BrowserAct", { action: "type", text: "Trial" }],
    ["BrowserAct", { action: "reload" }],
  );
  expect(results[1]).toContain('"Trial"');
  // The title is "Plan" again after the reload, so the agent's own text was dropped with no
  // question in between.
  expect(results[2]).toContain('"Plan"');
  // The locator is looked up anew at each use, so it serves for the question on reloading and for
  // the one on closing.
  const question = page.getByRole("alertdialog", { name: "This page says" });
  await clickRow(0);
  await page.keyboard.type("Ada");
  await page.getByText("Ada", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Reload page" }).click();
  await question.getByRole("button", { name: "Cancel" }).click();
  // Typing goes on with no click in between: after Cancel the page must have both its text and the
  // keyboard back.
  await page.keyboard.type("!");
  await page.getByText("Ada!", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Close browser panel" }).click();
  await question.getByRole("button", { name: "OK" }).click();
  await picture().waitFor({ state: "detached" });
});

it("leaves the keyboard where it is when the agent opens a page", async () => {
  // The command waits for a file that the test writes, which holds the page back until the focus
  // has been moved. runSteps would wait for the end of the turn and never get to write it.
  const { prompt, end } = scriptSteps(chatWindow.provider, [
    ["Bash", { command: "until [ -e elsewhere ]; do sleep 0.05; done", description: "Wait" }],
    ["OpenBrowserTab", { url: `${site.address}/inner` }],
  ]);
  await page.getByTestId("chat-input").fill(prompt);
  await page.getByTestId("chat-input").press("Enter");
  await page.getByTestId("stop-button").waitFor();
  await page.keyboard.press("ControlOrMeta+e");
  // Keeps the very element that has the focus. A locator would be looked up again later and could
  // match a different field.
  const search = await page.locator("input:focus").elementHandle();
  await writeFile(join(chatWindow.project.path, "elsewhere"), "");
  await end;
  await page.getByText(`Finished ${prompt}`).waitFor();
  expect(await search?.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.getByRole("button", { name: "Close browser panel" }).click();
  await picture().waitFor({ state: "detached" });
});

it("gives a page to a chat that the user has left for another", async () => {
  const { prompt, end } = scriptSteps(chatWindow.provider, [
    ["Bash", { command: "until [ -e left ]; do sleep 0.05; done", description: "Wait" }],
    ["OpenBrowserTab", { url: `${site.address}/inner` }],
    ["BrowserSnapshot"],
  ]);
  await page.getByTestId("chat-input").fill(prompt);
  await page.getByTestId("chat-input").press("Enter");
  await page.getByTestId("stop-button").waitFor();
  await page.locator('[data-plus-button="new-chat"]').click();
  await page.getByText(prompt).waitFor({ state: "detached" });
  // The prompt has gone from view, so the other chat is in front before the page is let in.
  await writeFile(join(chatWindow.project.path, "left"), "");
  expect((await end).results[2]).toContain("Framed");
  // One page exists and none is visible: it belongs to the chat that was left and must not come up
  // in the one shown.
  expect(await page.getByTestId("web-view").count()).toBe(1);
  expect(await picture().count()).toBe(0);
});

describe("a tab of its own", () => {
  // Opens the one tab that the tests below share. They go on typing into the same field, so they
  // depend on each other's order.
  beforeAll(async () => {
    await page.locator('[data-plus-button="new-chat"]').click({ button: "right" });
    await page.getByRole("menuitem", { name: "New Browser Tab" }).click();
    await page.getByText("Your browser, automated").waitFor();
    site.told.length = 0;
    await typeIntoNewField(page, `${site.address}/controls\n`);
    await tabNamed("Controls").locator('img[src^="data:image/svg"]').waitFor();
    await told("drawn");
  });

  it("is an ordinary browser to the page, with no way back to the blank one", async () => {
    await told("hover true false");
    // The tab began on a blank page, which must not be in its history once a real page has loaded.
    expect(await page.getByRole("button", { name: "Go back" }).isDisabled()).toBe(true);
  });

  it("shares the window's clipboard, and takes text from an input method", async () => {
    await page.evaluate(() => navigator.clipboard.writeText("pasted"));
    await clickRow(0);
    // Nothing is selected, so copying must leave the clipboard as it is. Otherwise the paste would
    // not bring "pasted".
    await page.keyboard.press("ControlOrMeta+c");
    await page.keyboard.press("ControlOrMeta+v");
    await told("paste");
    await told("text pasted");
    const devtools = await page.context().newCDPSession(page);
    // Playwright's keyboard has no input method, so the composition is set through the DevTools
    // protocol. The first character is provisional, and inserting the second replaces it, which is
    // why the text ends as "pasted日".
    await devtools.send("Input.imeSetComposition", { text: "に", selectionStart: 1, selectionEnd: 1 });
    await told("text pastedに");
    await devtools.send("Input.insertText", { text: "日" });
    await page.keyboard.press("ControlOrMeta+a");
    // Cutting also empties the field, which the next test counts on when it expects "text a".
    await page.keyboard.press("ControlOrMeta+x");
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe("pasted日");
  });

  it("keeps what was typed there when the window reloads", async () => {
    await clickRow(0);
    await page.keyboard.type("a");
    await told("text a");
    // Reloads the app's window and not the page in the tab. The "a" is still there afterwards, so
    // the page lived on without its window.
    await page.reload();
    await expect.poll(hasPicture).toBe(true);
    await clickRow(0);
    await page.keyboard.type("b");
    await told("text ab");
  });

  it("keeps its page and the way back when it's moved to another pane, and when that is closed", async () => {
    // Moving to a fragment adds a step to the history but keeps the document, so the "ab" in the
    // field survives and there is a way back to test.
    await goTo(`${site.address}/controls#there`);
    const back = page.getByRole("button", { name: "Go back" });
    await expect.poll(() => back.isEnabled()).toBe(true);
    await page.getByTestId("split-pane-vertical").click();
    const panes = page.locator("[data-pane-id]");
    await tabNamed("Controls").dragTo(panes.nth(1), { targetPosition: { x: 200, y: 300 } });
    await panes.nth(1).getByRole("tab", { name: "Controls" }).waitFor();
    // The first pane may show another page now.
    const moved = panes.nth(1).getByTestId("web-view").filter({ visible: true });
    await expect.poll(() => hasPicture(moved)).toBe(true);
    await moved.click({ position: { x: 30, y: 20 } });
    await page.keyboard.type("c");
    await told("text abc");
    await panes.nth(1).getByRole("button", { name: "Close this pane" }).click();
    await panes.nth(1).waitFor({ state: "detached" });
    await tabNamed("Controls").click();
    await expect.poll(hasPicture).toBe(true);
    await clickRow(0);
    await page.keyboard.type("d");
    // One letter was added at each stop, so the text proves that the same document came through
    // the move and through the closing of its pane.
    await told("text abcd");
    expect(await back.isEnabled()).toBe(true);
    await back.click();
  });

  it("shows what no picture holds: a list, the file picker, a dialog", async () => {
    await clickRow(1);
    await page.getByRole("menuitemradio", { name: "Two" }).waitFor();
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await told("chose Two");
    // The wait for the file picker is set up before the click, or a quick picker could open
    // unheard.
    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), clickRow(2)]);
    await chooser.setFiles({ name: "note.txt", mimeType: "text/plain", buffer: Buffer.from("hello") });
    await told("note.txt hello");
    await clickRow(3);
    await page.getByRole("textbox", { name: "Your name?" }).fill("Ada");
    await page.keyboard.press("Enter");
    await told("answer Ada");
  });

  it("opens a pop-up as a tab that still knows its opener", async () => {
    await clickRow(4);
    await page.getByRole("tab", { name: "Pop-up", selected: true }).waitFor();
    // A page takes no clicks before it has drawn itself.
    await expect.poll(hasPicture).toBe(true);
    await picture().click({ position: { x: 15, y: 10 } });
    await told("from the pop-up");
    await tabNamed("Pop-up").waitFor({ state: "detached" });
    // When the pop-up closes itself, its opener must come back to the front.
    expect(await tabNamed("Controls").getAttribute("aria-selected")).toBe("true");
  });

  it("saves downloads without writing over one another", async () => {
    // Both clicks ask for the same file. The second must find report.csv taken and save under the
    // next name, with the content whole in both cases.
    for (const name of ["report.csv", "report (2).csv"]) {
      await clickRow(5);
      await page.getByText(`Downloaded to ${join(home, "Downloads", name)}`).waitFor();
      expect(await readFile(join(home, "Downloads", name), "utf8")).toBe("1,2");
    }
  });

  it("tells of a page that loops for ever, and reloads it", async () => {
    await clickRow(6);
    // Cleared once the page hangs, so that "drawn" can only come from the reloaded page.
    site.told.length = 0;
    await page.getByRole("alert").getByRole("button", { name: "Reload page" }).click();
    await told("drawn");
    await picture().hover();
    await page.mouse.wheel(0, 300);
    await told("scrolled 300");
  });

  it("tells of a page that loops before it has loaded", async () => {
    await goTo(`${site.address}/stuck`);
    await page.getByText("This page isn't responding.").waitFor();
  });

  it("asks for a server's password, which doesn't land in the address field", async () => {
    await goTo("localhost:1");
    await page.getByTestId("error-help-card").waitFor();
    await goTo(`${site.address}/locked`);
    // The keys go to whatever has the focus, so the wait is for the user name field to have it.
    // Otherwise the password could end up in the address field.
    await page.getByLabel("User name").and(page.locator(":focus")).waitFor();
    await page.keyboard.type("ada");
    await page.keyboard.press("Tab");
    await page.keyboard.type("lace\n");
    await tabNamed("Unlocked").waitFor();
  });

  it("comes back from a browser that died", async () => {
    const { pid } = chatWindow.vantre.process;
    // Several processes can match the name, but the one to end is the host's direct child. This
    // local browser hides the outer one that runs the window. If nothing is found the pid becomes
    // NaN, which process.kill refuses with an error.
    const browser = processesWith("browser-tabs").find(({ parent }) => parent === pid);
    process.kill(Number(browser?.pid), "SIGKILL");
    await page.getByText("The page crashed.").waitFor();
    await goTo(`${site.address}/inner`);
    await tabNamed("Inner").waitFor();
    await page.getByTestId("error-help-card").waitFor({ state: "detached" });
  });
});
