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
    `--user-data-dir=${profileDir}`,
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
