/*
 * Measures how soon a routine's run begins, what runs leave in memory, and how fast a long list of
 * routines shows, each as a figure with a limit. The measures share one testbed and one routine,
 * and run strictly one after another, because later ones build on what earlier ones did. The first
 * request must come from the first run, the memory measure counts on the runs before it, and the
 * list copies a stored run and restarts the host, so it comes last. Where a bare counterpart can
 * be timed, its time goes into the text and often into the limit.
 */
import { execFileSync } from "node:child_process";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { RoutineRun } from "../contract";
import { startChromium } from "../host/chromium/startChromium";
import { addPracticeModel } from "../tests/support/practiceModel";
import { processesWith } from "../tests/support/processes";
import { addRoutine, nextEnd, runsOf, runToEnd } from "../tests/support/routines";
import { openTestbed, type Testbed } from "../tests/support/testbed";
import { launchUsersBrowser, openWindow } from "../tests/support/vantre";
import { type Figure, timeOf } from "./figure";
import { askFor, running } from "./hostInside";

const MANY = 200;
/**
 * Source for the host process to run. The flag is set after start-up, when the existing global has
 * no gc any more, so the function is fetched from a new context. On SIGUSR2 it collects first and
 * prints afterwards, so the number holds only what is still reachable, in bytes, with buffers
 * outside the heap included.
 */
const collectsGarbage = running(`
  import { setFlagsFromString } from "node:v8";
  import { runInNewContext } from "node:vm";
  setFlagsFromString("--expose-gc");
  const collect = runInNewContext("gc");
  process.on("SIGUSR2", () => {
    collect();
    const { heapUsed, external } = process.memoryUsage();
    console.log("Kept: " + (heapUsed + external));
  });
`);
/** The executor's browser ends after a minute, and needs a moment for it. */
const IDLE_MS = 63_000;

/** How fast a run begins, what runs leave behind, and a long list of routines. */
export async function routines(): Promise<Figure[]> {
  const bed = await openTestbed({ opensProject: true, env: () => collectsGarbage });
  try {
    await addPracticeModel(bed.client);
    bed.provider.whenever(() => true, ["Done."]);
    const routineId = await addRoutine(bed.client, { targetProject: bed.project.path });
    // The elements are awaited in order, so no two measures overlap, and runsOf is asked only
    // after the memory runs have ended.
    return [
      await measureFirstRequest(bed, routineId),
      await measureDueTime(bed),
      ...(await measureMemory(bed, routineId)),
      await measureList(bed, (await runsOf(bed.client, routineId))[0]),
    ];
  } finally {
    await bed.close();
  }
}

async function timeOfBareWindow({ dataDir, vantre }: Testbed): Promise<number> {
  const start = performance.now();
  const browser = await startChromium({ profileDir: join(dataDir, "bare") });
  const page = await browser.openPage({ url: "about:blank" });
  // Listening starts before the navigation, so the load event can't slip by. Ending the browser is
  // left out of the time.
  const loaded = new Promise((resolve) => page.on("Page.loadEventFired", resolve));
  await page.send("Page.enable");
  await page.send("Page.navigate", { url: `${vantre.address}?role=routine-executor` });
  await loaded;
  const time = performance.now() - start;
  await browser.end();
  return time;
}

/**
 * Reads requests[0], the first request of the whole testbed, so no run may come before this one.
 * With a bare window at 400 ms, the limit is 1400 ms.
 */
async function measureFirstRequest(bed: Testbed, routineId: string): Promise<Figure> {
  const bare = await timeOfBareWindow(bed);
  const pressedAt = Date.now();
  await runToEnd(bed.client, routineId);
  return {
    what: `from "Run now" to the model's first request; a bare browser loads the window in ${bare.toFixed(0)} ms`,
    value: bed.provider.requests[0].receivedAt - pressedAt,
    limit: bare + 1000,
    unit: "ms",
  };
}

async function measureDueTime({ client, project }: Testbed): Promise<Figure> {
  // Two seconds ahead leaves time to store the routine and attach the listeners before it is due.
  const runAt = Date.now() + 2000;
  const ended = nextEnd(
    client,
    await addRoutine(client, { targetProject: project.path, triggers: [{ kind: "once", runAt, tz: "UTC" }] }),
  );
  // Both sides are counted from the same runAt, so a timer that fires late on a busy machine
  // raises the limit too: 2 ms late gives 1002 ms. Only the first change event counts, as a
  // promise resolves once.
  const [stored, bare] = await Promise.all([
    new Promise<number>((resolve) => client.on("routines:changed", () => resolve(Date.now() - runAt))),
    sleep(runAt - Date.now()).then(() => Date.now() - runAt),
  ]);
  await ended;
  return {
    what: `a due run is on disk; a bare timer is ${bare} ms late`,
    value: stored,
    limit: bare + 1000,
    unit: "ms",
  };
}

async function measureMemory({ client, vantre, dataDir }: Testbed, routineId: string): Promise<Figure[]> {
  const run = async (times: number) => {
    for (let time = 0; time < times; time++) await runToEnd(client, routineId);
  };
  // Bytes to megabytes, after a forced collection. This shows what is really held, while the
  // resident size below also counts room the engine hasn't given back.
  const kept = async () => Number(await askFor("Kept", vantre)) / 1024 ** 2;
  // "rss=" prints the number without a heading, in kilobytes: 102400 becomes 100 MB.
  const whole = () =>
    Number(execFileSync("ps", ["-o", "rss=", "-p", String(vantre.process.pid)], { encoding: "utf8" })) / 1024;
  // Eight runs first, so that what is loaded or cached once isn't counted as kept by the 40 that
  // follow. With the two runs of the earlier measures, these 48 make the 50 named in the figure's
  // text.
  await run(8);
  const early = await kept();
  await run(40);
  const late = await kept();
  // By now the engine has taken the room that it works in.
  const before = whole();
  await run(50);
  await sleep(IDLE_MS);
  const growth = whole() - before;
  // Looked up only after the idle time. Leftover processes fail the whole measure, since no figure
  // could express them.
  const left = processesWith(join(dataDir, "routines", "browser"));
  if (left.length > 0)
    throw new Error(`A minute after the last run, ${left.length} processes of its browser are left.`);
  return [
    { what: "what the host keeps of 40 runs", value: late - early, limit: 5, unit: "MB" },
    {
      what: `the host's growth from 50 runs (${before.toFixed(0)} MB) to 100, at rest; no browser is left`,
      value: growth,
      limit: 20,
      unit: "MB",
    },
  ];
}

/**
 * Fills 200 routines with 200 runs each, 40,000 in all, by writing their files directly. Each run
 * is a copy of a real one with its own id and routine, so it keeps the shape the host stores.
 */
async function measureList(bed: Testbed, sample: RoutineRun): Promise<Figure> {
  const ids: string[] = [];
  for (let index = 0; index < MANY; index++) {
    const id = await addRoutine(bed.client, { name: `Routine ${index}` });
    const runs = Array.from({ length: MANY }, (_, run) => ({
      ...sample,
      id: `${id}-${run}`,
      routine_id: id,
    }));
    await writeFile(join(bed.dataDir, "routines", "runs", `${id}.json`), JSON.stringify({ runs }));
    ids.push(id);
  }
  // The files were written without the host's doing, so it starts anew before they are asked for.
  // The client and the address are read from bed after this point, not before.
  await bed.restart();
  const bare = await timeOf(async () => {
    for (const id of ids) await bed.client.request("routines:get", id);
  });
  const browser = await launchUsersBrowser();
  try {
    const page = await openWindow(browser, bed.vantre.address);
    await page.getByTestId("feature-announcement").waitFor();
    const value = await page
      .getByTestId("side-panel-button-routines")
      .evaluate(async (button: HTMLElement, wanted) => {
        const start = performance.now();
        button.click();
        // Splitting gives one piece more than there are matches: 200 routines give 201 pieces,
        // which ends the loop, while 199 give 200 and wait for another frame.
        while ((document.body.textContent?.split("· Next ").length ?? 0) <= wanted)
          await new Promise(requestAnimationFrame);
        return performance.now() - start;
      }, MANY);
    return {
      what: `${MANY} routines of ${MANY} runs show every "Next"; ${MANY} bare requests take ${bare.toFixed(0)} ms`,
      value,
      limit: 500,
      unit: "ms",
    };
  } finally {
    await browser.close();
  }
}
