import { createHash } from "node:crypto";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import { openWithSystem } from "../system/openWithSystem";
import { startProgram } from "../system/startProgram";
import { findBrowser } from "./findBrowser";

/**
 * Shows an address in a window of its own, or in the default browser when no suitable one is installed.
 * The browser keeps its profile in `profileDir`, since drafts and unsaved text live there.
 */
export async function openAppWindow(address: string, profileDir: string): Promise<void> {
  const browser = findBrowser();
  if (!browser) return openWithSystem(address);
  const flags = [
    `--app=${address}`,
    `--user-data-dir=${reachableProfile(browser, profileDir)}`,
    "--no-first-run",
    "--no-default-browser-check",
    // Work goes on in windows that nobody looks at.
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
  ];
  // These browsers don't start at all for root with their sandbox.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  await startProgram(browser, flags).catch(() => openWithSystem(address));
}

/** A browser installed as a snap can't see hidden folders in the user's home, but has one of its own there. */
function reachableProfile(browser: string, profileDir: string): string {
  if (!browser.startsWith("/snap/bin/")) return profileDir;
  const name = createHash("sha256").update(profileDir).digest("hex").slice(0, 12);
  return join(homedir(), "snap", basename(browser), "common", `vantre-${name}`);
}
