import { rename as renameOnce } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const LONGEST_WAIT_MS = 4000;

/** On Windows nothing can be moved or replaced while another program has it open, as virus scanners do for moments. */
async function renamePatiently(from: string, to: string): Promise<void> {
  const end = Date.now() + LONGEST_WAIT_MS;
  for (let wait = 10; ; wait = Math.min(2 * wait, 200))
    try {
      return await renameOnce(from, to);
    } catch (error) {
      const { code = "" } = error as NodeJS.ErrnoException;
      if (!["EPERM", "EACCES", "EBUSY"].includes(code) || Date.now() > end) throw error;
      await sleep(wait);
    }
}

/** Moves a file or a folder, or puts a file in another's place. */
export const rename = process.platform === "win32" ? renamePatiently : renameOnce;
