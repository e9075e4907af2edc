/*
 * Compares work done as a plan of tasks with the same kind of work done without one. It covers a
 * chain of ten tasks, fifty tasks on screen with five streaming, and a test script that prints 200
 * MB. Each measure gets a new host, project, provider and window from inNewPlace, and only the
 * browser is shared. The measures run one after another so that they don't slow each other down,
 * and their results are put together as figures at the end.
 */
import { execFile, execFileSync } from "node:child_process";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import type { Browser, Page } from "playwright-core";
import { createPlan, playChildren, testScriptOf, write } from "../tests/support/planModel";
import { addPracticeModel } from "../tests/support/practiceModel";
import { type ScriptedProvider, startProvider } from "../tests/support/provider";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import {
  launchUsersBrowser,
  makeFolder,
  openWindow,
  type RunningVantre,
  startVantre,
} from "../tests/support/vantre";
import { type Figure, median, timeOf } from "./figure";
import { longestHold, watchLoop } from "./loopHold";
import { type Watched, watchThread } from "./transcript";

const CHAIN = Array.from({ length: 10 }, (_, index) => `t${index}`);

/**
 * What a measure may use. inNewPlace creates and clears away all of it, so a measure needn't close
 * anything.
 */
interface Place {
  project: string;
  provider: ScriptedProvider;
  vantre: RunningVantre;
  client: SocketClient;
  page: Page;
}

/** What a plan costs beyond the work of its tasks. */
export async function taskGraph(): Promise<Figure[]> {
  const browser = await launchUsersBrowser();
  try {
    const byHand = await inNewPlace(browser, chainByHand);
    const { total, handOver } = await inNewPlace(browser, chainAsPlan);
    const { task, key } = await inNewPlace(browser, fiftyTasks, 4);
    const flood = await inNewPlace(browser, floodOfOutput);
    const ms = (value: number) => `${Math.round(value)} ms`;
    return [
      {
        what: `from a passing run to the next task's request (a new chat's first message: ${ms(byHand.firstRequest)})`,
        value: handOver,
        limit: 300,
        unit: "ms",
      },
      {
        what: `a chain of ten tasks (by hand: ${ms(byHand.total)})`,
        value: total,
        limit: 1.5 * byHand.total,
        unit: "ms",
      },
      {
        what: `the longest task with fifty tasks on screen and five streaming (a key without a plan: ${ms(key)})`,
        value: task,
        limit: 50,
        unit: "ms",
      },
      {
        what: `the host's growth by 200 MB of test output (${ms(flood.time)}; the bare script: ${ms(flood.bare)})`,
        value: flood.growth,
        limit: 50,
        unit: "MB",
      },
      { what: "its loop's longest hold meanwhile", value: flood.hold, limit: 20, unit: "ms" },
    ];
  } finally {
    await browser.close();
  }
}

/**
 * Sets up a place, hands it to the measure and takes it down even when the measure throws. The
 * model and the preference are stored through a first client before the window opens, so the
 * window starts with both. The measure gets a second client of its own. Pace goes to the provider,
 * and only the fifty tasks set it.
 */
async function inNewPlace<T>(browser: Browser, measure: (place: Place) => Promise<T>, pace = 0): Promise<T> {
  const [data, project, provider] = await Promise.all([
    makeFolder("bench-"),
    makeFolder("bench-"),
    startProvider({ pace }),
  ]);
  const vantre = await startVantre(data.path, [project.path], { ...provider.env, ...watchLoop });
  const client = await connectClient(vantre.address, "window");
  await addPracticeModel(client);
  await client.request("store:set", "preferences", { enableDAGOrchestration: true });
  client.close();
  const page = await openWindow(browser, vantre.address);
  const own = await connectClient(vantre.address);
  try {
    await page.getByTestId("chat-input").waitFor();
    return await measure({ project: project.path, provider, vantre, client: own, page });
  } finally {
    own.close();
    await page.close();
    // SIGKILL can't be caught, so the host ends at once, whatever is still running in it. Its
    // folders go only after that.
    await vantre.stop("SIGKILL");
    await provider.stop();
    await Promise.all([data.remove(), project.remove()]);
  }
}

/**
 * Milliseconds since the epoch, with fractions, so it can be set against the receivedAt and
 * answeredAt of the provider.
 */
const now = () => performance.timeOrigin + performance.now();

/** Answers when it was sent. */
async function say(page: Page, text: string): Promise<number> {
  await page.getByTestId("chat-input").filter({ visible: true }).fill(text);
  // Read after the text is filled in, so only the sending is counted.
  const sentAt = now();
  await page.keyboard.press("Enter");
  return sentAt;
}

/** Twenty turns, each in a new chat, with the scripts run between them. */
async function chainByHand({ project, provider, client, page }: Place) {
  const delays: number[] = [];
  await mkdir(join(project, "tests"));
  const total = await timeOf(async () => {
    for (const id of CHAIN) {
      const script = join(project, "tests", `${id}.sh`);
      // Two turns for each task, first its test script and then the file "done" goes into. The
      // script runs after both, which makes 20 turns and 20 runs for the chain.
      for (const [step, part] of [write(script, testScriptOf(id)), write(`${id}.txt`, "done")].entries()) {
        const text = `Step ${step} of ${id}`;
        // Two rounds are queued for each turn: the one that writes the file, and the closing text
        // that the wait below looks for.
        provider.nextRound(part);
        provider.nextRound(`${text} is done.`);
        await page.evaluate(() =>
          window.dispatchEvent(new CustomEvent("chat:start-new", { detail: { title: "By hand" } })),
        );
        // The previous answer must be gone before typing, or the text could land in the old chat.
        await page.getByText(" is done.").waitFor({ state: "hidden" });
        // The order matters: the count is read before the message goes out, so request number
        // before + 1 is this turn's first.
        const [before, sentAt] = [provider.requests.length, await say(page, text)];
        delays.push((await provider.request(before + 1)).receivedAt - sentAt);
        await page.getByText(`${text} is done.`).waitFor();
        await client.request("tdd:run-tests", script, project);
      }
    }
  });
  return { total, firstRequest: median(delays) };
}

async function chainAsPlan({ provider, page }: Place) {
  // The list is still empty here and fills up as the tasks' turns are played, so it is read only
  // after the plan has completed.
  const turns = playChildren(provider);
  provider.nextRound(
    createPlan(Object.fromEntries(CHAIN.map((id, index) => [id, CHAIN.slice(0, index).slice(-1)]))),
  );
  const sentAt = await say(page, "Build it");
  await page.getByText("Plan completed: 10/10").waitFor({ timeout: 120_000 });
  // Measured to the moment the window shows the plan as completed, so it includes writing the plan
  // itself.
  const total = now() - sentAt;
  // From the end of the answer before it, so the passing run itself counts too.
  const handOvers = turns
    .filter(({ role }) => role === "discovery")
    .slice(1)
    .map(
      ({ request }) =>
        request.receivedAt - (provider.requests[provider.requests.indexOf(request) - 1].answeredAt ?? 0),
    );
  // The first discovery turn is left out, as no task passes before it. Each other one is set
  // against the request just before it, which works because a chain never has two tasks at once:
  // t3 waits for t2 alone.
  return { total, handOver: median(handOvers) };
}

async function fiftyTasks({ provider, page }: Place) {
  // Copies just the two lists, since evaluate can only hand over plain data.
  const watched = () =>
    page.evaluate(() => (({ tasks, keys }) => ({ tasks, keys }))(globalThis as unknown as Watched));
  // Typing before there is a plan gives the time of a key to compare with. The text stays in the
  // input, and Enter sends it further down as the message that starts the plan.
  await page.getByTestId("chat-input").click();
  await page.evaluate(watchThread);
  await page.keyboard.type("Build all of it", { delay: 60 });
  const key = median((await watched()).keys);

  // Each task answers with 160,000 characters, so the first five are still streaming while the
  // window is watched.
  const turns = playChildren(provider, () => ["A word. ".repeat(20_000)]);
  // The first five tasks depend on nothing, so five can start together. Each later one waits for
  // two: t5 for t0 and t1, t49 for t44 and t45.
  const ids = Array.from({ length: 50 }, (_, index) => `t${index}`);
  provider.nextRound(
    createPlan(
      Object.fromEntries(ids.map((id, index) => [id, index < 5 ? [] : [ids[index - 5], ids[index - 4]]])),
    ),
  );
  await page.keyboard.press("Enter");
  // The watched stretch begins only once five turns are under way.
  while (turns.length < 5) await page.waitForTimeout(50);
  await page.evaluate(watchThread);
  await page.getByTestId("dag-review-dashboard").click();
  // t49 is the last node, so its presence means that the graph has been drawn to its end.
  await page.getByTestId("dag-node-t49").waitFor();
  await page.waitForTimeout(5000);
  // The 0 covers a stretch without long tasks, where Math.max of nothing would be -Infinity.
  return { key, task: Math.max(0, ...(await watched()).tasks) };
}

async function floodOfOutput({ project, vantre, client, page }: Place) {
  // With the window closed, the host has no page to keep up to date during the flood.
  await page.close();
  const script = join(project, "flood.sh");
  // The cut after 200,000,000 bytes falls inside a line: at 24 bytes a line, 8 are left over. The
  // bare echo ends that piece, so the summary starts on a line of its own.
  await writeFile(
    script,
    "yes 'a line of a test runner' | head -c 200000000; echo; echo tests passed 1 out of 1",
  );
  const bare = await timeOf(() =>
    promisify(execFile)("bash", ["--norc", "-c", "bash flood.sh > flood.txt"], { cwd: project }),
  );
  const memory = () => Number(execFileSync("ps", ["-o", "rss=", "-p", String(vantre.process.pid)])) / 1024;
  const before = memory();
  let most = before;
  // Memory may fall again before the script ends, so its size is sampled every 50 ms and the
  // highest value kept.
  const watch = setInterval(() => {
    most = Math.max(most, memory());
  }, 50);
  // This answer is dropped. Only the hold asked for after the flood is reported.
  await longestHold(vantre);
  const time = await timeOf(() => client.request("tdd:run-tests", script, project));
  clearInterval(watch);
  return { bare, time, growth: Math.max(most, memory()) - before, hold: await longestHold(vantre) };
}
