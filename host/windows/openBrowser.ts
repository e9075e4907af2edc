import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { findBrowser } from "../chromium/findBrowser";
import { commonFlags, reachableProfile } from "../chromium/flags";
import { pageThatLeadsTo } from "../server/pageThatLeadsTo";
import { replaceFile } from "../storage/replaceFile";
import { openWithSystem } from "../system/openWithSystem";
import { startProgram } from "../system/startProgram";

/**
 * Shows an address in a window of its own, or in the default browser when no suitable one is installed.
 * The browser keeps its profile in `profileDir`, since drafts and unsaved text live there.
 *
 * Every account of the machine can read a program's command line. So the browser is only told of a file that
 * nobody else can read, and that file leads on to the address.
 */
export async function openAppWindow(address: string, profileDir: string, windowId: string): Promise<void> {
  const browser = findBrowser();
  const openIn = async (folder: string) => {
    const file = join(folder, `open-${encodeURIComponent(windowId)}.html`);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await replaceFile(file, pageThatLeadsTo(address), { mode: 0o600 });
    return file;
  };
  const openInDefaultBrowser = async () => openWithSystem(await openIn(openToAll(profileDir)));
  if (!browser) return openInDefaultBrowser();
  const file = await openIn(reachableProfile(browser, profileDir));
  const flags = [`--app=${pathToFileURL(file)}`, ...commonFlags(browser, profileDir)];
  await startProgram(browser, flags).catch(openInDefaultBrowser);
}

/** Firefox as a snap sees no hidden folder in the user's home, but has one of its own there. */
function openToAll(folder: string): string {
  const ofSnap = join(homedir(), "snap", "firefox", "common");
  return existsSync(ofSnap) ? ofSnap : folder;
}
