import { createHash } from "node:crypto";
import { accessSync, constants, statfsSync } from "node:fs";
import { homedir } from "node:os";
import { basename, join } from "node:path";

/** Lets a window forbid local apps, which run in its frames, to take the keyboard focus by themselves. */
export const KEEPS_KEYBOARD = "--enable-features=BlockingFocusWithoutUserActivation";

/**
 * Turns off what the host's windows don't need: two pages for an address bar's suggestions, requests to the browser's
 * maker about text fields, and a database of what the user does.
 */
export const WITHOUT_NEEDLESS_WORK =
  "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,AutofillServerCommunication,SegmentationPlatform";

/** The flags for every browser that the host starts, with or without a screen. */
export function commonFlags(browser: string, profileDir: string): string[] {
  const flags = [
    `--user-data-dir=${reachableProfile(browser, profileDir)}`,
    KEEPS_KEYBOARD,
    "--no-first-run",
    "--no-default-browser-check",
    // Hidden windows must go on working at full speed, since they drive their chats' turns.
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
    WITHOUT_NEEDLESS_WORK,
  ];
  // As root, these browsers only start without their sandbox.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  if (process.platform === "linux" && !hasSharedMemory()) flags.push("--disable-dev-shm-usage");
  return flags;
}

const ENOUGH_SHARED_BYTES = 256 * 1024 * 1024;

/** Without enough shared memory, as in many containers, large pages crash or the browser doesn't start. */
function hasSharedMemory(): boolean {
  try {
    accessSync("/dev/shm", constants.W_OK | constants.X_OK);
    const { blocks, bsize } = statfsSync("/dev/shm");
    return blocks * bsize >= ENOUGH_SHARED_BYTES;
  } catch {
    return false;
  }
}

/** The profile's folder. A snap browser gets another one, since it can't read hidden folders in the user's home. */
export function reachableProfile(browser: string, profileDir: string): string {
  if (!browser.startsWith("/snap/bin/")) return profileDir;
  const name = createHash("sha256").update(profileDir).digest("hex").slice(0, 12);
  return join(homedir(), "snap", basename(browser), "common", `vantre-${name}`);
}
