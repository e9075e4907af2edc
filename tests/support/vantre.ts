import { type ChildProcess, spawn } from "node:child_process";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { findBrowser } from "../../host/chromium/findBrowser";
import { KEEPS_KEYBOARD, WITHOUT_NEEDLESS_WORK } from "../../host/chromium/flags";
import { findProgram } from "../../host/system/findProgram";

export interface RunningVantre {
  address: string;
  process: ChildProcess;
  /** all that the host has printed so far */
  output(): string;
  /** resolves with its exit code */
  ended: Promise<number | null>;
  /** ends it and answers its exit code */
  stop(signal?: NodeJS.Signals): Promise<number | null>;
}

/** Marks the first run as done, unless the data folder says otherwise. Damaged settings are left as they are. */
async function skipFirstRun(dataDir: string): Promise<void> {
  const file = join(dataDir, "settings.json");
  try {
    await mkdir(dataDir, { recursive: true, mode: 0o700 });
    const stored = JSON.parse(await readFile(file, "utf8").catch(() => "{}"));
    if (!("onboardingDone" in stored))
      await writeFile(file, JSON.stringify({ ...stored, onboardingDone: true }), { mode: 0o600 });
  } catch {}
}

/**
 * Starts the built host as a user would, and waits until a window can be loaded. The data folder is its home too, as
 * what lies in the developer's own one, such as a slow start of their shell, mustn't count.
 */
export async function startVantre(
  dataDir: string,
  args: string[] = [],
  env: Record<string, string> = {},
  opensWindow = false,
): Promise<RunningVantre> {
  await skipFirstRun(dataDir);
  const all = ["dist/host/main.js", "--data-dir", dataDir, ...(opensWindow ? [] : ["--no-window"]), ...args];
  const child = spawn(process.execPath, all, { env: { ...process.env, HOME: dataDir, ...env } });
  let output = "";
  const ended = new Promise<number | null>((resolve) => child.on("exit", resolve));
  const address = await new Promise<string>((resolve, reject) => {
    const read = (chunk: Buffer) => {
      output += chunk;
      const ready = output.match(/^Ready: (\S+)$/m);
      if (ready) resolve(ready[1]);
    };
    child.stdout.on("data", read);
    child.stderr.on("data", read);
    ended.then((code) => reject(new Error(`The host ended with ${code}:\n${output}`)));
  });
  return {
    address,
    process: child,
    output: () => output,
    ended,
    stop: (signal = "SIGTERM") => {
      child.kill(signal);
      return ended;
    },
  };
}

export async function makeFolder(prefix = "vantre-"): Promise<{ path: string; remove(): Promise<void> }> {
  const path = await mkdtemp(join(tmpdir(), prefix));
  // The browser of a host that was killed writes its profile for a moment longer.
  return { path, remove: () => rm(path, { recursive: true, force: true, maxRetries: 10 }) };
}

/** Chromium without a window of its own, which would take a tenth of the tests' processor time. */
const WINDOWLESS_BROWSER = "chromium-headless-shell";

/** A test's page lives for seconds. Neither optimized code nor a spare process for another page pays off by then. */
const FOR_SHORT_LIVES = [
  "--js-flags=--no-maglev,--no-opt",
  `${WITHOUT_NEEDLESS_WORK},SpareRendererForSitePerProcess`,
];

const launch = (executablePath: string | null, flags: string[]) =>
  chromium.launch({
    executablePath: executablePath ?? undefined,
    args: ["--disable-background-networking", "--disable-component-update", KEEPS_KEYBOARD, ...flags],
  });

export const launchBrowser = (flags: string[] = []) =>
  launch(findProgram([WINDOWLESS_BROWSER]) ?? findBrowser(), [...FOR_SHORT_LIVES, ...flags]);

/** Starts the browser with which people use Vantre, to measure what they see. */
export const launchUsersBrowser = (flags: string[] = []) => launch(findBrowser(), flags);

/** A page whose errors end the test instead of passing unseen. */
export async function openWindow(browser: Browser, address: string): Promise<Page> {
  const page = await browser.newPage();
  page.on("pageerror", (error) => console.error("page:", error));
  await page.goto(address);
  return page;
}

/** Opens a folder as a new user does, from the first page that the window shows. */
export async function openProject(page: Page, path: string): Promise<void> {
  await page.getByRole("button", { name: "Open folder…" }).click();
  // The folder that it begins with comes from the host.
  await page.locator('input[value^="/"]').waitFor();
  await page.getByLabel("Folder", { exact: true }).fill(path);
  await page.getByRole("button", { name: "Open this folder" }).click();
}

/** Types into the field that is about to appear and take the keyboard. */
export async function typeIntoNewField(page: Page, text: string): Promise<void> {
  await page.locator("input:focus").waitFor();
  await page.keyboard.type(text);
}

/** For the end of a test: a page that stays open takes processor time from all later ones. */
export const closePages = (browser: Browser) =>
  Promise.all(browser.contexts().map((context) => context.close()));
