/*
 * Measures an idle host in two ways: how long it takes to start, and what it holds once a window
 * has been open for a while. The starts come first and one at a time, so that the second part's
 * hosts and browser don't slow them. The second part runs two hosts side by side, one that can
 * report on its inside and one that has a model. Both share a browser and a single pause.
 */
import { execFile, execFileSync } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import { addPracticeModel } from "../tests/support/practiceModel";
import { openTestbed, type Testbed } from "../tests/support/testbed";
import { launchUsersBrowser, makeFolder, openWindow, startVantre } from "../tests/support/vantre";
import { type Figure, median, timeOf } from "./figure";
import { askHost, watchHost } from "./hostInside";

/**
 * An odd number, so that the median is the middle run, the fifth of nine.
 */
const STARTS = 9;
/** By then the threads that served the window's start have ended. */
const SETTLE_MS = 40_000;

/** What the host costs before anything is asked of it. */
export async function hostAtRest(): Promise<Figure[]> {
  return [await start(), ...(await rest())];
}

async function start(): Promise<Figure> {
  const data = await makeFolder();
  const bare: number[] = [];
  const ready: number[] = [];
  for (let run = 0; run < STARTS; run++) {
    // A bare Node start is timed next to each start of the host, so that both medians come from
    // the same spell of load on the machine.
    bare.push(await timeOf(() => promisify(execFile)(process.execPath, ["-e", "0"])));
    const begin = performance.now();
    const vantre = await startVantre(data.path);
    ready.push(performance.now() - begin);
    await vantre.stop();
  }
  await data.remove();
  const what = `from the start to Ready (Node alone: ${median(bare).toFixed(0)} ms)`;
  return { what, value: median(ready), limit: 300, unit: "ms" };
}

async function rest(): Promise<Figure[]> {
  // Only the first host gets watchHost, and only that one is asked for its timers and libraries
  // below. Each host has its own data folder as HOME.
  const [bed, withModel, browser] = await Promise.all([
    openTestbed({ opensProject: true, env: (dataDir) => ({ ...watchHost, HOME: dataDir }) }),
    openTestbed({ opensProject: true, env: (dataDir) => ({ HOME: dataDir }) }),
    launchUsersBrowser(),
  ]);
  try {
    await addPracticeModel(withModel.client);
    await openWindow(browser, bed.vantre.address);
    await (await openWindow(browser, withModel.vantre.address)).getByTestId("chat-input").waitFor();
    await sleep(SETTLE_MS);
    const { pid } = bed.vantre.process;
    // Each line becomes a process id, its parent's id and its resident memory in KB. The empty
    // last line becomes a lone 0, which has no parent and so isn't counted as a child.
    const processes = execFileSync("ps", ["-eo", "pid=,ppid=,rss="], { encoding: "utf8" })
      .split("\n")
      .map((line) => line.trim().split(/\s+/).map(Number));
    // If the process isn't in the list this is NaN, which is never within a limit, so print marks
    // the figure as missed. A process of 81,920 KB counts as 80 MB.
    const memoryOf = ({ vantre }: Testbed) =>
      (processes.find(([id]) => id === vantre.process.pid)?.[2] ?? Number.NaN) / 1024;
    // Direct children only; what they have started in turn isn't counted.
    const children = processes.filter(([, parent]) => parent === pid).length;
    const { timers, libraries } = await askHost(bed.vantre);
    return [
      { what: "memory, with a window on a project", value: memoryOf(bed), limit: 90, unit: "MB" },
      {
        what: "the same, after a model has written an empty chat's suggestions",
        value: memoryOf(withModel),
        limit: 90,
        unit: "MB",
      },
      { what: "processes that it has started", value: children, limit: 0, unit: "" },
      { what: `timers of its own ${timers}`, value: timers.length, limit: 0, unit: "" },
      {
        what: `libraries of features that are loaded ${libraries}`,
        value: libraries.length,
        limit: 0,
        unit: "",
      },
    ];
  } finally {
    await browser.close();
    await Promise.all([bed.close(), withModel.close()]);
  }
}
