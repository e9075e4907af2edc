import { pathToFileURL } from "node:url";
import { findBrowser } from "../chromium/findBrowser";
import { commonFlags, reachableProfile } from "../chromium/flags";
import { startProgram } from "../system/startProgram";
import { openPrivately, writeLead } from "./openPrivately";

/**
 * Shows an address in a window of its own, or in the default browser when no suitable one is installed.
 * The browser keeps its profile in `profileDir`, since drafts and unsaved text live there.
 */
export async function openAppWindow(address: string, profileDir: string, windowId: string): Promise<void> {
  const browser = findBrowser();
  const openInDefaultBrowser = () => openPrivately(address, profileDir, windowId);
  if (!browser) return openInDefaultBrowser();
  const file = await writeLead(address, reachableProfile(browser, profileDir), windowId);
  const flags = [`--app=${pathToFileURL(file)}`, ...commonFlags(browser, profileDir)];
  await startProgram(browser, flags).catch(openInDefaultBrowser);
}
