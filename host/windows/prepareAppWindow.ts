import { pathToFileURL } from "node:url";
import { findBrowser } from "../chromium/findBrowser";
import { commonFlags, reachableProfile } from "../chromium/flags";
import { startProgram } from "../system/startProgram";
import { openPrivately, writeLead } from "./openPrivately";

/**
 * Prepares a window of Vantre. The returned function opens it: it starts a Chromium browser that shows `address`
 * without an address bar or other controls. If there is no such browser, the address is opened in the user's default
 * browser.
 */
export async function prepareAppWindow(
  address: string,
  profileDir: string,
  name: string,
): Promise<(signal?: AbortSignal, onClosed?: () => void) => Promise<void>> {
  const browser = findBrowser();
  const openInDefaultBrowser = () => openPrivately(address, profileDir, name);
  if (!browser) return openInDefaultBrowser;
  const file = await writeLead(address, reachableProfile(browser, profileDir), name);
  const flags = [`--app=${pathToFileURL(file)}`, ...commonFlags(browser, profileDir)];
  return (signal, onClosed) => startProgram(browser, flags, signal, onClosed).catch(openInDefaultBrowser);
}
