/*
 * Runs the benchmark feature in a real window against a scripted provider and measures what it
 * costs beside the bare work. A prompt sent by hand comes first and gives the baseline for a
 * single case; then all cases run in twenty parallel chats while the window's pauses and heap are
 * watched. One case runs again alone, and last comes typing in the search among the instances. The
 * steps build on one another: the single case needs the uid of the full run.
 */
import { join } from "node:path";
import type { Page } from "playwright-core";
import {
  edit,
  openPlayground,
  STUB,
  setUpExercises,
  showBenchmark,
  slugOf,
  writeFiles,
} from "../tests/support/benchmarks/playground";
import { addPracticeModel } from "../tests/support/practiceModel";
import { openTestbed } from "../tests/support/testbed";
import { launchUsersBrowser, openWindow } from "../tests/support/vantre";
import { type Figure, median, timeOf } from "./figure";

const CASES = 225;
const INSTANCES = 750;
const STATEMENT = "The sum of two numbers comes out as their Difference. ".repeat(40);
const numbered = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name}-${index}`);

/** The longest task of the window's thread during the work; the browser reports none under 50 ms. */
async function longestPause(page: Page, work: () => Promise<unknown>): Promise<number> {
  // Sets the maximum back to 0 for each measurement. An observer from an earlier call goes on, but
  // it only notes the same durations again. A result of 0 means that no task reached 50 ms.
  await page.evaluate(`window.longest = 0; new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) window.longest = Math.max(window.longest, duration);
  }).observe({ type: "longtask" }); 0`);
  await work();
  return page.evaluate("window.longest");
}

async function heapOf(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Garbage goes first, so that the figure holds what the page still refers to, not what happens
  // to await collection.
  await session.send("HeapProfiler.collectGarbage");
  return (await session.send("Runtime.getHeapUsage")).usedSize / 2 ** 20;
}

/** What the automation adds to a case, a whole run in twenty chats, and the search among the instances. */
export async function benchmarkRuns(): Promise<Figure[]> {
  // The playground comes before the testbed, whose host takes its environment from it.
  const playground = await openPlayground(numbered("case", CASES), numbered("issue", INSTANCES), STATEMENT);
  const bed = await openTestbed({ opensProject: true, env: () => playground.env });
  const browser = await launchUsersBrowser();
  try {
    const { client, provider } = bed;
    await addPracticeModel(client);
    // The two standing answers divide the requests by whether they name an exercise: those get the
    // edit that solves it, and the prompt by hand gets plain text.
    provider.whenever(
      (request) => Boolean(slugOf(request)),
      [edit("double.js", STUB, "exports.double = (n) => n * 2;")],
    );
    provider.whenever((request) => !slugOf(request), ["Doubled by hand."]);
    const page = await openWindow(browser, bed.vantre.address);
    await page.locator("[contenteditable=true]").fill("Double a number.");
    let byHand = 0;
    const onePause = await longestPause(page, async () => {
      byHand = await timeOf(async () => {
        await page.keyboard.press("Enter");
        await page.getByText("Doubled by hand.").first().waitFor();
      });
    });

    await setUpExercises(page);
    // The test script only prints a pass, so the times hold the automation and not a real test
    // run.
    writeFiles(join(playground.home, "images/vantre-builder/test-scripts"), {
      "javascript-test.sh": "#!/bin/sh\necho '# pass 1'\n",
    });
    await page.getByLabel("Parallel Chats").selectOption("20");
    const heap = await heapOf(page);
    const pause = await longestPause(page, async () => {
      // Listens before the click, so that a quick end can't be missed. Any status but "running"
      // ends the wait; whether all cases passed is checked below.
      const ended = new Promise((resolve) =>
        client.on("benchmark:run-status", ({ status }) => status !== "running" && resolve(status)),
      );
      await page.getByRole("button", { name: "Run Benchmark" }).click();
      await ended;
    });
    // This also lets the window show the final counts before its heap is read.
    await page.getByText(`Passed ${CASES} · Failed 0`).waitFor();
    const grown = (await heapOf(page)) - heap;

    const [{ uid }] = await client.request("benchmark:getRuns");
    const oneCase = await timeOf(async () => {
      const passed = new Promise((resolve) =>
        client.on("benchmark:case-status", ({ status }) => status === "passed" && resolve(status)),
      );
      // Times the same kind of work as the prompt by hand, but through the benchmark. If this
      // takes 900 ms and the prompt took 400 ms, the automation has added 500 ms.
      await client.request("benchmark:runArtifact", uid, "javascript", "case-0");
      await passed;
    });

    await showBenchmark(page, "SWE-Bench Pro");
    await page.getByText(`${INSTANCES} instances`).waitFor();
    // Runs in the capture phase, before the field's own handlers. The timeout inside the animation
    // frame fires after that frame's work, so a stroke lasts from the key event until the window
    // has had its chance to draw.
    await page.evaluate(`window.strokes = []; addEventListener("keydown", ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => strokes.push(performance.now() - timeStamp))), true)`);
    // Nine characters give nine strokes, and the full name fits only the last of the 750
    // instances. The delay keeps one stroke's work apart from the next.
    await page.getByLabel("Search instances...").pressSequentially("issue-749", { delay: 120 });
    const stroke = median(await page.evaluate("window.strokes"));
    const instances = await client.request("swe-bench:get-instances");
    // The least that a search must do: lower the case of each statement and look through it. It is
    // only shown beside the stroke's time and sets no limit.
    const bare = await timeOf(async () =>
      instances.filter((one) => one.problem_statement.toLowerCase().includes("issue-749")),
    );

    return [
      {
        what: `added to one case (the prompt by hand: ${byHand.toFixed(0)} ms)`,
        value: oneCase - byHand,
        limit: 2000,
        unit: "ms",
      },
      {
        what: `longest pause in ${CASES} cases, 20 at a time (one chat: ${onePause} ms)`,
        value: pause,
        limit: 100,
        unit: "ms",
      },
      { what: "the window's heap has grown by then", value: grown, limit: 50, unit: "MB" },
      {
        what: `a keystroke among ${INSTANCES} instances (the bare filter: ${bare.toFixed(1)} ms)`,
        value: stroke,
        limit: 50,
        unit: "ms",
      },
    ];
  } finally {
    // The window closes before its host, and the host before the playground that its environment
    // points to.
    await browser.close();
    await bed.close();
    await playground.close();
  }
}
