import { pathToFileURL } from "node:url";
import { findBrowser } from "../chromium/findBrowser";
import { commonFlags, reachableProfile } from "../chromium/flags";
import { startProgram } from "../system/startProgram";
import { openPrivately, writeLead } from "./openPrivately";

/** Returns a function that shows an address in a window without browser controls, or else in the default browser. */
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
