import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";
import { openWithSystem } from "../system/openWithSystem";
import { pageThatLeadsTo } from "./pageThatLeadsTo";

/**
 * Every account of the machine can read a program's command line. So a browser is only told of a file that nobody else
 * can read, and that file leads on to the address.
 */
export async function writeLead(address: string, folder: string, name: string): Promise<string> {
  const file = join(folder, `open-${encodeURIComponent(name)}.html`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await replaceFile(file, pageThatLeadsTo(address), { mode: 0o600 });
  return file;
}

/** Opens an address in the default browser, without a word of it on a command line. */
export const openPrivately = async (address: string, folder: string, name: string): Promise<void> =>
  openWithSystem(await writeLead(address, openToAll(folder), name));

/** Firefox as a snap sees no hidden folder in the user's home, but has one of its own there. */
function openToAll(folder: string): string {
  const ofSnap = join(homedir(), "snap", "firefox", "common");
  return existsSync(ofSnap) ? ofSnap : folder;
}
