/*
 * Times how long the source control panel takes to fill in a large repository, and the longest
 * task that blocks the window meanwhile. It generates the repository with git, starts the host and
 * a browser on it, and then repeats a round: time git alone, open the panel, reload the page. The
 * medians of the rounds become the two figures, and git's own time sets the limit for the first.
 */
import { execFileSync } from "node:child_process";
import { appendFileSync } from "node:fs";
import { join } from "node:path";
import { startChromium } from "../host/chromium/startChromium";
import { addPracticeModel } from "../tests/support/practiceModel";
import { GIT_ENV } from "../tests/support/repository";
import { connectClient } from "../tests/support/socketClient";
import { makeFolder, startVantre } from "../tests/support/vantre";
import { openBarePage, railButton } from "./barePage";
import { type Figure, median, medianTime } from "./figure";

const FILES = 20_000;
const CHANGED = 5000;
const COMMITS = 10_000;
const RUNS = 5;

/**
 * Spreads the files over 200 folders, 100 in each: file 205 is part-5/file-205.txt.
 */
const pathOf = (file: number) => `part-${file % 200}/file-${file}.txt`;

/**
 * Builds a stream for git fast-import: one commit with all the files, then 9,999 that change one
 * file each. A commit without a parent named continues its branch. The length after "data" counts
 * bytes, which text.length matches only because all texts are plain ASCII. COMMITS must stay below
 * FILES, or later commits would add files instead of changing them.
 */
function history(): string {
  const change = (file: number, text: string) =>
    `M 644 inline ${pathOf(file)}\ndata ${text.length}\n${text}\n`;
  const commit = (number: number) =>
    `commit refs/heads/main\ncommitter A <a@b> ${1_700_000_000 + number} +0000\ndata 6\nChange\n`;
  const first = commit(0) + Array.from({ length: FILES }, (_, file) => change(file, `${file}`)).join("");
  return (
    first +
    Array.from(
      { length: COMMITS - 1 },
      (_, number) => commit(number + 1) + change(number, `now ${number}`),
    ).join("")
  );
}

/** From the click on the rail until both lists show, in a large repository. */
export async function sourceControl(): Promise<Figure[]> {
  const [data, project] = await Promise.all([makeFolder(), makeFolder()]);
  // Splits at spaces, so no argument may contain one. It blocks until git ends and throws when git
  // fails.
  const git = (args: string, input = "") =>
    execFileSync("git", args.split(" "), { cwd: project.path, env: { ...process.env, ...GIT_ENV }, input });
  git("init -qb main");
  git("fast-import --quiet", history());
  // fast-import fills only the object store and the branch. This writes the index and the 20,000
  // files, without which git would report them all as deleted.
  git("reset -q --hard");
  // Keeps the folder of that name out of the untracked files, for the bare git status as well.
  appendFileSync(join(project.path, ".git/info/exclude"), ".vantre\n");
  for (let file = 0; file < CHANGED; file++) appendFileSync(join(project.path, pathOf(file)), "changed");
  const [vantre, browser] = await Promise.all([
    startVantre(data.path, [project.path], GIT_ENV),
    startChromium({ profileDir: join(data.path, "profile") }),
  ]);
  try {
    const client = await connectClient(vantre.address);
    await addPracticeModel(client);
    client.close();
    const page = await openBarePage(browser, vantre.address);
    const [bare, shown, tasks]: number[][] = [[], [], []];
    // Git and the panel are timed in the same round, so a slow spell of the machine affects both.
    // With medians of 150 ms for git, the panel may take 400 ms.
    for (let run = 0; run < RUNS; run++) {
      await page.shows(railButton("sourceControl"));
      // The project's own loading isn't what is measured.
      await new Promise((resolve) => setTimeout(resolve, 4000));
      bare.push(await medianTime(3, async () => [git("status"), git("log -200")]));
      const { ms, longestTask } = await page.call(openPanel, railButton("sourceControl"));
      shown.push(ms);
      tasks.push(longestTask);
      // Gives the next round a fresh page, and ends the observer that openPanel leaves running.
      await page.send("Page.reload", {});
    }
    return [
      {
        what: `until both lists show (git status and git log bare: ${median(bare).toFixed(0)} ms)`,
        value: median(shown),
        limit: 2 * median(bare) + 100,
        unit: "ms",
      },
      {
        what: "the window's longest task meanwhile (0: none above 50 ms)",
        value: median(tasks),
        limit: 50,
        unit: "ms",
      },
    ];
  } finally {
    // The processes end first, as they still use the folders that are removed next.
    await Promise.all([browser.end(), vantre.stop()]);
    await Promise.all([data.remove(), project.remove()]);
  }
}

/** Runs in the page, and closes the panel again. */
async function openPanel(button: string): Promise<{ ms: number; longestTask: number }> {
  // The 0 is the answer when no long task is seen; Math.max of an empty list would be -Infinity.
  const tasks = [0];
  new PerformanceObserver((list) => tasks.push(...list.getEntries().map(({ duration }) => duration))).observe(
    { type: "longtask" },
  );
  const begin = performance.now();
  document.querySelector<HTMLElement>(button)?.click();
  // A list counts as shown once it holds a button, so an empty frame or a loading state without
  // one doesn't end the wait. It looks once per frame.
  while (
    !["working-changes", "commit-graph"].every((list) =>
      document.querySelector(`[data-testid="scm-${list}"] button`),
    )
  )
    await new Promise(requestAnimationFrame);
  const ms = performance.now() - begin;
  // The observer hears of a task only after it has ended, so the last entries get a moment to
  // arrive.
  await new Promise((resolve) => setTimeout(resolve, 200));
  document.querySelector<HTMLElement>(button)?.click();
  return { ms, longestTask: Math.max(...tasks) };
}
