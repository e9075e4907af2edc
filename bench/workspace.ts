/*
 * Plays a user's session in one window and times four moments of it: the tree of a large project
 * appearing, a new file showing up in it, the tree scrolling, and a switch between two chats. The
 * steps build on each other: the model must be connected before chats can be answered, folders are
 * opened before the scrolling, and both chats are filled before the switching. Times that span
 * several actions are taken here, while those of single frames and clicks are taken by functions
 * that run inside the page, away from the delay of remote control.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { startProvider } from "../tests/support/provider";
import {
  launchUsersBrowser,
  makeFolder,
  openProject,
  openWindow,
  startVantre,
} from "../tests/support/vantre";
import { type Figure, median } from "./figure";
import { writeLargeProject } from "./largeProject";

const CHAT_ROUNDS = 10;
const SWITCHES = 15;
const OPEN_FOLDERS = 20;
/**
 * A reply with a heading, a list, a code block of 15 lines and a long paragraph, so that drawing a
 * chat involves several kinds of Markdown.
 */
const LONG_ANSWER = `## What I found

Some **words** with \`code\`, and a list:

- one
- two

\`\`\`ts
${"const answer = 42; // line by line\n".repeat(15)}\`\`\`

${"And more words, as in any reply. ".repeat(30)}`;

/** What a user sees of a project of 100,000 files, and of two chats that they go back and forth between. */
export async function workspace(): Promise<Figure[]> {
  const [data, folder, provider] = await Promise.all([makeFolder(), makeFolder(), startProvider()]);
  const project = join(folder.path, "project");
  // Written before the host starts and before the clock does, so making the files isn't part of
  // any figure.
  await writeLargeProject(project);
  const [vantre, browser] = await Promise.all([startVantre(data.path), launchUsersBrowser()]);
  try {
    const page = await openWindow(browser, vantre.address);
    await page.getByText("Connect your AI model(s)").waitFor();
    await connectModel(page, provider.address);
    const start = performance.now();
    await openProject(page, project);
    await page.getByTestId("side-panel-button-folder").click();
    const entry = (name: string) => page.getByRole("treeitem", { name, exact: true });
    await entry("package-0").waitFor();
    const shown = performance.now() - start;

    const begin = performance.now();
    // The clock covers the write, the key press and the row's appearance. End brings the tree to
    // its last rows, where the file is looked for.
    await writeFile(join(project, "a-new-file"), "");
    await page.getByRole("tree").press("End");
    await entry("a-new-file").waitFor();
    const known = performance.now() - begin;

    await page.getByRole("tree").press("Home");
    for (const name of ["package-0", "src"]) await entry(name).click();
    // From the last folder up, so that those above stay where they are.
    await entry("feature-950").click();
    // Each round moves one row up and opens the folder there, which adds 20 open folders to the
    // one just clicked. That gives the scrolling more rows to pass.
    for (let above = 0; above < OPEN_FOLDERS; above++) {
      await page.getByRole("tree").press("ArrowUp");
      await page.getByRole("tree").press("ArrowRight");
    }
    const frames = await page.evaluate(scrollTree);

    for (const chat of ["first", "second"]) {
      // The first chat uses the tab that is already there; only the second needs a new one.
      if (chat === "second") await page.locator("[data-plus-button=new-chat]").click();
      for (let round = 0; round < CHAT_ROUNDS; round++) {
        // The reply is handed over before the question is sent. Its last line names chat and
        // round, as in "The end of second 3.", so the wait can't be met by an earlier reply.
        provider.nextRound(`${LONG_ANSWER}\n\nThe end of ${chat} ${round}.`);
        await page.getByRole("textbox", { name: "Message" }).fill(`Question ${round}`);
        await page.keyboard.press("Enter");
        await page.getByText(`The end of ${chat} ${round}.`).waitFor();
      }
    }
    const switches = await page.evaluate(switchChats, SWITCHES);
    return [
      { what: "from the folder's choice to its tree", value: shown, limit: 1500, unit: "ms" },
      { what: "until the tree shows a new file", value: known, limit: 300, unit: "ms" },
      { what: "the longest frame while the tree scrolls", value: Math.max(...frames), limit: 50, unit: "ms" },
      { what: "from one chat to the other", value: median(switches), limit: 100, unit: "ms" },
    ];
  } finally {
    // The browser and the host go before the folders that they use.
    await browser.close();
    await vantre.stop();
    await provider.stop();
    await Promise.all([data.remove(), folder.remove()]);
  }
}

/** Runs in the page: scrolls to the end and back, and answers how long each frame took. */
async function scrollTree(): Promise<number[]> {
  const tree = document.querySelector("[role=tree]");
  const frames: number[] = [];
  // The promise's own resolve serves as the callback, so it yields the timestamp of the frame. The
  // first one is only the starting point.
  let last = await new Promise(requestAnimationFrame);
  for (let frame = 0; tree && frame < 200; frame++) {
    // A hundred frames down and a hundred back, 300 pixels each: up to 30,000 pixels one way. The
    // browser stops at the ends by itself.
    tree.scrollTop += frame < 100 ? 300 : -300;
    const now = await new Promise(requestAnimationFrame);
    frames.push(now - last);
    last = now;
  }
  return frames;
}

/** Runs in the page: from each click on the other chat's tab until its last reply has been drawn. */
async function switchChats(count: number): Promise<number[]> {
  const times: number[] = [];
  for (let turn = 0; turn < count; turn++) {
    // With two chats, the tab that isn't active is the other one, so the turns go back and forth.
    const tab = document.querySelector<HTMLElement>('.chat-header-tab[data-active="false"]');
    const start = performance.now();
    tab?.querySelector<HTMLElement>("[role=tab]")?.click();
    const isThere = () =>
      document.getElementById(`composer-${tab?.dataset.tabId}`)?.textContent?.includes("The end of");
    // The new content can be in the document before it is on the screen, so one more frame is
    // awaited after it is found.
    while (!isThere()) await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    times.push(performance.now() - start);
    // A rest between turns, outside the measured time, so work left over from one switch weighs
    // less on the next.
    await new Promise((resolve) => setTimeout(resolve, 500));
  }
  return times;
}

/** Adds the scripted provider as one of the user's own. */
async function connectModel(page: Page, address: string): Promise<void> {
  // This function runs in the page and can't see variables from here, so the address is passed as
  // an argument.
  await page.evaluate(async (apiEndpoint) => {
    const model = { id: "practice", name: "practice", displayName: "Practice", max_tokens: 100_000 };
    const provider = { id: "mine", name: "Mine", apiEndpoint, apiKey: "", models: [model] };
    await window.storeAPI.set("customProviders", [provider]);
    await window.storeAPI.setApiKey("mine", "my-key");
    // Both ids must match the provider and model stored above.
    await window.storeAPI.set("selectedModelPreset", { providerId: "mine", modelId: "practice" });
  }, `${address}/v1`);
}
