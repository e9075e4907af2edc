import { setTimeout as sleep } from "node:timers/promises";

const LONGEST_WAIT_MS = 4000;

/** Repeats `act` for a few seconds while Windows refuses it, since virus scanners keep files open for moments. */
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
