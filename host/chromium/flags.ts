import { createHash } from "node:crypto";
import { accessSync, constants, statfsSync } from "node:fs";
import { homedir } from "node:os";
import { basename, join } from "node:path";

/** Lets the window say that no page in a frame may take the keyboard by itself. */
export const KEEPS_KEYBOARD = "--enable-features=BlockingFocusWithoutUserActivation";

/**
 * No window of ours has an address bar, yet each would load two pages for its suggestions, in a process of their own.
 * None fills in forms either, yet each would ask the browser's maker what its text fields are for. And each would keep
 * a database of what its user does, to tell what kind of user that is.
 */
export const WITHOUT_NEEDLESS_WORK =
  "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,AutofillServerCommunication,SegmentationPlatform";

/** What every browser of ours is started with, whether it has a screen or not. */
export function commonFlags(browser: string, profileDir: string): string[] {
  const flags = [
    `--user-data-dir=${reachableProfile(browser, profileDir)}`,
    KEEPS_KEYBOARD,
    "--no-first-run",
    "--no-default-browser-check",
    // Work goes on in windows that nobody looks at.
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
    WITHOUT_NEEDLESS_WORK,
  ];
  // These browsers don't start at all for root with their sandbox.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  if (process.platform === "linux" && !hasSharedMemory()) flags.push("--disable-dev-shm-usage");
  return flags;
}

const ENOUGH_SHARED_BYTES = 256 * 1024 * 1024;

/** Containers often have little or none. Large pages crash there, or the browser doesn't start at all. */
function hasSharedMemory(): boolean {
  try {
    accessSync("/dev/shm", constants.W_OK | constants.X_OK);
    const { blocks, bsize } = statfsSync("/dev/shm");
    return blocks * bsize >= ENOUGH_SHARED_BYTES;
  } catch {
    return false;
  }
}

/** A browser installed as a snap can't see hidden folders in the user's home, but has one of its own there. */
export function reachableProfile(browser: string, profileDir: string): string {
  if (!browser.startsWith("/snap/bin/")) return profileDir;
  const name = createHash("sha256").update(profileDir).digest("hex").slice(0, 12);
  return join(homedir(), "snap", basename(browser), "common", `vantre-${name}`);
}
