import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";
import { openWithSystem } from "../system/openWithSystem";
import { pageThatLeadsTo } from "./pageThatLeadsTo";

/**
 * Writes a page that redirects to the address. Other users can read command lines, so these mustn't contain the address
 * itself.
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

/** Returns the folder for the redirecting page. If Firefox was installed as a snap, it can't read hidden folders. */
function openToAll(folder: string): string {
  const ofSnap = join(homedir(), "snap", "firefox", "common");
  return existsSync(ofSnap) ? ofSnap : folder;
}
