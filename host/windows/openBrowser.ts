import { findBrowser } from "../chromium/findBrowser";
import { commonFlags } from "../chromium/flags";
import { openWithSystem } from "../system/openWithSystem";
import { startProgram } from "../system/startProgram";

/**
 * Shows an address in a window of its own, or in the default browser when no suitable one is installed.
 * The browser keeps its profile in `profileDir`, since drafts and unsaved text live there.
 */
export async function openAppWindow(address: string, profileDir: string): Promise<void> {
  const browser = findBrowser();
  if (!browser) return openWithSystem(address);
  const flags = [`--app=${address}`, ...commonFlags(browser, profileDir)];
  await startProgram(browser, flags).catch(() => openWithSystem(address));
}
