import { setTimeout as sleep } from "node:timers/promises";

const LONGEST_WAIT_MS = 4000;

/**
 * Repeats `act` while another program has the file open. On Windows, that can keep others from moving, replacing or
 * writing the file. Virus scanners do it for moments.
 */
export async function patiently<Result>(act: () => Promise<Result>): Promise<Result> {
  const end = Date.now() + LONGEST_WAIT_MS;
  for (let wait = 10; ; wait = Math.min(2 * wait, 200))
    try {
      return await act();
    } catch (error) {
      const { code = "" } = error as NodeJS.ErrnoException;
      const isInTheWay = process.platform === "win32" && ["EPERM", "EACCES", "EBUSY"].includes(code);
      if (!isInTheWay || Date.now() > end) throw error;
      await sleep(wait);
    }
}
