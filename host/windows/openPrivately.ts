import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";
import { openWithSystem } from "../system/openWithSystem";
import { pageThatLeadsTo } from "./pageThatLeadsTo";

/**
 * Writes a page that redirects to an address, into a file that only the user can read. The browser is started with
 * that file instead of the address, because other users of the machine can read command lines.
 */
export async function writeLead(address: string, folder: string, name: string): Promise<string> {
  const file = join(folder, `open-${encodeURIComponent(name)}.html`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await replaceFile(file, pageThatLeadsTo(address), { mode: 0o600 });
  return file;
}

/** Opens an address in the default browser without showing it on a command line. */
export const openPrivately = async (address: string, folder: string, name: string): Promise<void> =>
  openWithSystem(await writeLead(address, openToAll(folder), name));

/**
 * The folder for the redirecting page. If Firefox was installed as a snap, it can't read hidden folders in the user's
 * home. The page then lies in the snap's own folder.
 */
function openToAll(folder: string): string {
  const ofSnap = join(homedir(), "snap", "firefox", "common");
  return existsSync(ofSnap) ? ofSnap : folder;
}
