import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";
import { openWithSystem } from "../system/openWithSystem";
import { pageThatLeadsTo } from "./pageThatLeadsTo";

/**
 * To open an address, a browser is started with a command line. Other users of this machine can read command lines, but
 * mustn't learn the address. So this writes a file with a page that leads to the address, and the browser is told to
 * open this file.
 */
export async function writeLead(address: string, folder: string, name: string): Promise<string> {
  const file = join(folder, `open-${encodeURIComponent(name)}.html`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await replaceFile(file, pageThatLeadsTo(address), { mode: 0o600 });
  return file;
}

/** Opens an address in the default browser. The address doesn't appear on a command line. */
export const openPrivately = async (address: string, folder: string, name: string): Promise<void> =>
  openWithSystem(await writeLead(address, openToAll(folder), name));

/**
 * Returns the folder for the file. If Firefox was installed as a snap, it can't read hidden folders, so the file is
 * written elsewhere.
 */
function openToAll(folder: string): string {
  const ofSnap = join(homedir(), "snap", "firefox", "common");
  return existsSync(ofSnap) ? ofSnap : folder;
}
