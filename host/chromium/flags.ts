import { createHash } from "node:crypto";
import { accessSync, constants, statfsSync } from "node:fs";
import { homedir } from "node:os";
import { basename, join } from "node:path";

/** With this flag, a page can keep its frames from taking the keyboard focus when the user hasn't clicked on them. */
export const KEEPS_KEYBOARD = "--enable-features=BlockingFocusWithoutUserActivation";

/**
 * Turns off what Vantre's windows don't need: suggestions for an address bar, lookups for form fields, and usage
 * records.
 */
export const WITHOUT_NEEDLESS_WORK =
  "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,AutofillServerCommunication,SegmentationPlatform";

export function commonFlags(browser: string, profileDir: string): string[] {
  const flags = [
    `--user-data-dir=${reachableProfile(browser, profileDir)}`,
    KEEPS_KEYBOARD,
    "--no-first-run",
    "--no-default-browser-check",
    // Hidden windows must go on working at full speed, since a window also runs the chats that it shows.
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
    WITHOUT_NEEDLESS_WORK,
  ];
  // As root, Chromium browsers only start without their sandbox.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  if (process.platform === "linux" && !hasSharedMemory()) flags.push("--disable-dev-shm-usage");
  return flags;
}

const ENOUGH_SHARED_BYTES = 256 * 1024 * 1024;

/** Whether there is enough shared memory for showing large web pages. Many containers have too little. */
function hasSharedMemory(): boolean {
  try {
    accessSync("/dev/shm", constants.W_OK | constants.X_OK);
    const { blocks, bsize } = statfsSync("/dev/shm");
    return blocks * bsize >= ENOUGH_SHARED_BYTES;
  } catch {
    return false;
  }
}

/**
 * Returns the folder for the browser's profile. A browser that was installed as a snap can't read hidden folders, so it
 * gets a folder that it can read.
 */
export function reachableProfile(browser: string, profileDir: string): string {
  if (!browser.startsWith("/snap/bin/")) return profileDir;
  const name = createHash("sha256").update(profileDir).digest("hex").slice(0, 12);
  return join(homedir(), "snap", basename(browser), "common", `vantre-${name}`);
}
