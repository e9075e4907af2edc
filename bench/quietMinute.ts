import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type Chromium, startChromium } from "../host/chromium/startChromium";
import { addPracticeModel } from "../tests/support/practiceModel";
import { openTestbed } from "../tests/support/testbed";
import { openBarePage } from "./barePage";
import type { Figure } from "./figure";

const SETTLE_MS = 15_000;
const MINUTE_MS = 60_000;
const MS_PER_TICK = 10;
const COMPOSER = "[data-testid='chat-input']";

/** What a window costs that is left alone: on a git project, after a turn, with the caret in its composer. */
export async function quietMinute(): Promise<Figure[]> {
  if (process.platform !== "linux") return [];
  const bed = await openTestbed({ opensProject: true });
  const browser = await startChromium({ profileDir: join(bed.dataDir, "profile") });
  const blank = await startChromium({ profileDir: join(bed.dataDir, "blank") });
  try {
    await openBarePage(blank, "about:blank");
    await writeFile(join(bed.project.path, "notes.md"), "# Notes\n");
    const git = (...args: string[]) => execFileSync("git", args, { cwd: bed.project.path });
    git("init", "--quiet");
    git("add", "notes.md");
    git("-c", "user.name=Bench", "-c", "user.email=bench@example.com", "commit", "--quiet", "-m", "Begin");
    await addPracticeModel(bed.client);
    bed.provider.whenever(() => true, ["All is quiet."]);
    const page = await openBarePage(browser, bed.vantre.address);
    await page.shows(COMPOSER);
    await page.call((selector) => document.querySelector<HTMLElement>(selector)?.focus(), COMPOSER);
    await page.send("Input.insertText", { text: "Anything new?" });
    await sleep(1000);
    await page.send("Input.dispatchKeyEvent", { type: "keyDown", key: "Enter", windowsVirtualKeyCode: 13 });
    await page.shows("[data-component='ChatMessages']", "All is quiet.");
    await sleep(SETTLE_MS);

    const read = () =>
      Promise.all([hostTime(bed.vantre.process.pid), browserTime(browser), browserTime(blank)]);
    const figures: Figure[] = [];
    // In the first, host and browser still tidy up after their start and the turn.
    for (const minute of ["first", "second"]) {
      const before = await read();
      await sleep(MINUTE_MS);
      const [host, window, bare] = (await read()).map((time, index) => Math.round(time - before[index]));
      figures.push(
        share(
          `processor time in the ${minute} quiet minute: host ${host} ms, whole browser ${window} ms`,
          host + window,
        ),
        share(`the same, less the ${bare} ms of a browser with a blank page`, host + window - bare),
      );
    }
    return figures;
  } finally {
    await Promise.all([browser.end(), blank.end()]);
    await bed.close();
  }
}

const share = (what: string, ms: number): Figure => ({
  what,
  value: (100 * ms) / MINUTE_MS,
  limit: 1,
  unit: "%",
});

/** In milliseconds, with that of the programs which it has run. */
function hostTime(pid: number | undefined): number {
  const fields = readFileSync(`/proc/${pid}/stat`, "utf8").split(") ")[1].split(" ");
  return fields.slice(11, 15).reduce((sum, ticks) => sum + Number(ticks), 0) * MS_PER_TICK;
}

async function browserTime(browser: Chromium): Promise<number> {
  const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
}
