import { pathToFileURL } from "node:url";
import { findBrowser } from "../chromium/findBrowser";
import { commonFlags, reachableProfile } from "../chromium/flags";
import { knowsClients } from "../network/ownerOf";
import { startProgram } from "../system/startProgram";
import { openPrivately, writeLead } from "./openPrivately";

/**
 * Answers what shows an address in a window of its own, or in the default browser when no suitable one is installed.
 * The browser keeps its profile in `profileDir`, since what a window remembers, such as its layout, lies there.
 */
export async function prepareAppWindow(
  address: string,
  profileDir: string,
  name: string,
): Promise<(signal?: AbortSignal, onClosed?: () => void) => Promise<void>> {
  const browser = findBrowser();
  const openInDefaultBrowser = () => openPrivately(address, profileDir, name);
  if (!browser) return openInDefaultBrowser;
  // The host refuses other accounts where the system tells them apart, so there they may read the address. By way of a
  // file it takes the browser longer: that has a process of its own.
  const page = (await knowsClients(Number(new URL(address).port)))
    ? address
    : pathToFileURL(await writeLead(address, reachableProfile(browser, profileDir), name));
  const flags = [`--app=${page}`, ...commonFlags(browser, profileDir)];
  return (signal, onClosed) => startProgram(browser, flags, signal, onClosed).catch(openInDefaultBrowser);
}
