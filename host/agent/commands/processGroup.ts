import { readdir, readFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const POLITE_MS = 1000;
const LAST_WAIT_MS = 1000;
const POLL_MS = 20;

/** Whether a process of the group still runs. */
export async function isGroupAlive(group: number): Promise<boolean> {
  try {
    process.kill(-group, 0);
  } catch {
    return false;
  }
  return process.platform !== "linux" || (await hasRunningMember(group));
}

/** An ended process stays in its group until its parent takes notice, which can last for seconds. */
async function hasRunningMember(group: number): Promise<boolean> {
  const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
  const states = await Promise.all(
    ids.map(async (id) => {
      const stat = await readFile(`/proc/${id}/stat`, "latin1").catch(() => "");
      const [state, , processGroup] = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
      return Number(processGroup) === group && state !== "Z" && state !== "X";
    }),
  );
  return states.includes(true);
}

function signalGroup(group: number, signal: NodeJS.Signals): void {
  try {
    process.kill(-group, signal);
  } catch {
    // It has ended.
  }
}

async function hasEndedWithin(group: number, ms: number): Promise<boolean> {
  for (const deadline = Date.now() + ms; Date.now() < deadline; await sleep(POLL_MS))
    if (!(await isGroupAlive(group))) return true;
  return !(await isGroupAlive(group));
}

/** Ends every process of a group: first by asking, then by force. Resolves when they are gone. */
export async function endGroup(group: number): Promise<void> {
  signalGroup(group, "SIGTERM");
  if (await hasEndedWithin(group, POLITE_MS)) return;
  signalGroup(group, "SIGKILL");
  await hasEndedWithin(group, LAST_WAIT_MS);
}
