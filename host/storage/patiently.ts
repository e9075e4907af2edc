import { setTimeout as sleep } from "node:timers/promises";

const LONGEST_WAIT_MS = 4000;

/**
 * Runs `act`, which does something with a file. On Windows this can fail because a virus scanner has the file open for
 * a moment. So it's tried again for a few seconds.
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
