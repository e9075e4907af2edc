import { randomUUID } from "node:crypto";
import type { Browser, Page } from "playwright-core";
import { addPracticeModel } from "../tests/support/practiceModel";
import { type ScriptedProvider, startProvider } from "../tests/support/provider";
import { connectClient } from "../tests/support/socketClient";
import { storeChat } from "../tests/support/storedChats";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median } from "./figure";

const RUNS = 3;
/** Between two words: 300 tokens a second. */
const PACE_MS = 4;
const KEYS = 60;
/** Else the task that notes the end of a key's frame is at times held back until the frame after it. */
const TASKS_AT_ONCE = "--disable-features=DeferRendererTasksAfterInput";

const TEXTS = { question: (number: number) => `Question ${number}`, answer: reply };

/** What a long chat costs the page: opening it, scrolling through it, and writing while a reply streams in. */
export async function transcript(): Promise<Figure[]> {
  const [data, project, provider, browser] = await Promise.all([
    makeFolder("bench-"),
    makeFolder("bench-"),
    startProvider({ pace: PACE_MS }),
    launchUsersBrowser([TASKS_AT_ONCE]),
  ]);
  const vantre = await startVantre(data.path, [project.path], provider.env);
  const client = await connectClient(vantre.address);
  try {
    await addPracticeModel(client);
    await storeChat(client, project.path, "Long", 2000, TEXTS);
    await storeChat(client, project.path, "Busy", 200, TEXTS);
    await storeChat(client, project.path, "Short", 2, TEXTS);
    const page = await openWindow(browser, vantre.address);
    await page.setViewportSize({ width: 1400, height: 900 });
    const openings: number[] = [];
    const frames: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      openings.push(await openChat(page, "Long"));
      frames.push(await page.evaluate(scrollThrough));
    }
    await openChat(page, "Busy");
    const { task, key, shown } = await writeWhileStreaming(page, provider);
    const bare = await writeInBarePage(browser);
    return [
      { what: "opening a chat of 2,000 messages", value: median(openings), limit: 500, unit: "ms" },
      { what: "the longest frame while scrolling through it", value: median(frames), limit: 50, unit: "ms" },
      { what: "the longest task while a reply streams in", value: task, limit: 50, unit: "ms" },
      {
        what: `a key pressed meanwhile, taken and drawn; with the wait for the screen's next frame ${shown.toFixed(1)} ms, in a bare text field ${bare.shown.toFixed(1)} ms`,
        value: key,
        limit: 16,
        unit: "ms",
      },
    ];
  } finally {
    client.close();
    await browser.close();
    await vantre.stop("SIGKILL");
    await provider.stop();
    await Promise.all([data.remove(), project.remove()]);
  }
}

/** Text with code and a list, and the calls before it. */
function reply(number: number): unknown[] {
  const toolCallId = randomUUID();
  const payload = {
    name: "Read",
    toolCallId,
    args: { file_path: "src/main.ts" },
    raw: "A line of a file.\n".repeat(40),
  };
  const content = {
    eventType: "result",
    toolName: "Read",
    toolCallId,
    payload: { ...payload, result: payload },
  };
  return [
    { type: "raw_text", content: "I'll read the file first." },
    { type: "tool_event", content: { ...content, timestamp: new Date(), evicted: false } },
    { type: "raw_text", content: replyText(`Answer ${number}.`) },
  ];
}

const replyText = (beginning: string): string =>
  `${beginning} The file holds **two functions**, and \`main\` calls both.

- The first reads the settings and checks them.
- The second starts the work; it stops when there is nothing left to do.

\`\`\`ts
export function main(settings: Settings): void {
  if (!settings.isValid) throw new Error("The settings can't be read");
  for (const task of settings.tasks) start(task);
}
\`\`\`

So a change in one of them shows in the other as soon as the program starts again.`;

/** Answers how long it takes from the click on the chat's tab until its last reply can be read. */
async function openChat(page: Page, title: string): Promise<number> {
  await page.getByRole("tab", { name: "Short" }).click();
  await page.reload();
  const tab = page.getByRole("tab", { name: title });
  await tab.waitFor();
  await page.waitForTimeout(2000);
  return tab.evaluate(async (element: HTMLElement) => {
    const begin = performance.now();
    element.click();
    const frame = () => new Promise(requestAnimationFrame);
    const isReadable = () => {
      const replies = document.querySelectorAll("[data-component='ResponseContentDisplay']");
      const { bottom = 0, height = 0 } = replies[replies.length - 1]?.getBoundingClientRect() ?? {};
      return replies.length > 3 && height > 100 && bottom < innerHeight;
    };
    while (!isReadable()) await frame();
    await frame();
    return performance.now() - begin;
  });
}

/** Runs in the page. Answers the longest time between two frames on the way up. */
async function scrollThrough(): Promise<number> {
  const list = document.querySelector<HTMLElement>("[data-component='ChatMessages']");
  if (!list) throw new Error("There is no list of messages");
  let last = performance.now();
  let longest = 0;
  for (let step = 0; step < 300; step++) {
    list.dispatchEvent(new WheelEvent("wheel", { deltaY: -500, bubbles: true }));
    list.scrollTop -= 500;
    const now = await new Promise<number>((resolve) =>
      requestAnimationFrame(() => resolve(performance.now())),
    );
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

async function writeWhileStreaming(page: Page, provider: ScriptedProvider) {
  provider.nextRound(Array.from({ length: 12 }, (_, part) => replyText(`Part ${part}.`)).join("\n\n"));
  const editor = page.getByTestId("chat-input");
  await editor.fill("Go on");
  await editor.press("Enter");
  await page.getByText("Part 0.").waitFor();
  return write(page);
}

/** What no page could be faster than: a text field beside a line that changes with every frame. */
async function writeInBarePage(browser: Browser) {
  const page = await browser.newPage();
  await page.setContent("<textarea></textarea><p></p>");
  await page.focus("textarea");
  await page.locator("p").evaluate(async (line) => {
    const count = (time: number) => {
      line.textContent = String(time);
      requestAnimationFrame(count);
    };
    count(0);
  });
  return write(page);
}

/** Of the keys' times it answers those that nineteen in twenty stay below. */
async function write(page: Page): Promise<{ task: number; key: number; shown: number }> {
  await page.evaluate(watchThread);
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press(key % 6 === 5 ? "Space" : "a");
    await page.waitForTimeout(60);
  }
  return page.evaluate(() => {
    const { tasks, keys, shown } = globalThis as unknown as Watched;
    const high = (times: number[]) => [...times].sort((a, b) => a - b)[Math.floor(times.length * 0.95)];
    return { task: Math.max(0, ...tasks), key: high(keys), shown: high(shown) };
  });
}

export interface Watched {
  tasks: number[];
  /** from a key press until the page has taken it, and the work of the frame that draws it */
  keys: number[];
  /** from a key press to the end of that frame */
  shown: number[];
}

/**
 * Runs in the page: notes how long it is held up, and what each key takes. Between a key and its frame the
 * browser waits for the screen, up to 17 ms in any page that moves. `keys` leaves that out.
 */
export function watchThread(): void {
  const watched: Watched = { tasks: [], keys: [], shown: [] };
  Object.assign(globalThis, watched);
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) watched.tasks.push(duration);
  }).observe({ type: "longtask" });
  let taken = 0;
  // The window hears each of them last, and no key has all three for sure.
  for (const type of ["keydown", "beforeinput", "input"])
    addEventListener(type, () => {
      taken = performance.now();
    });
  const follow = async ({ timeStamp: pressed }: KeyboardEvent) => {
    await new Promise(requestAnimationFrame);
    const [waited, frameBegan] = [taken - pressed, performance.now()];
    await scheduler.postTask(() => {}, { priority: "user-blocking" });
    watched.keys.push(waited + performance.now() - frameBegan);
    watched.shown.push(performance.now() - pressed);
  };
  addEventListener("keydown", follow, true);
}
