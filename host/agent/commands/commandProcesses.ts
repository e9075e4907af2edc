import { readFileSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

/** A command has this long to end when it's asked to, and again when it's killed. */
const MAY_TAKE_MS = 1000;
const POLL_MS = 20;
const LEFT_PROCESSES_MAY_END_MS = 100;

/**
 * Tells which processes belong to a command: those in its process group. On Linux, processes that have left this group
 * count too, unless they have also left the shell's session.
 */
export interface CommandProcesses {
  group: number;
  /** the process id of the shell that runs the command; the shell's session has the same id */
  shell: number;
}

async function findProcesses({ group, shell }: CommandProcesses): Promise<number[]> {
  const hasGroup = send(-group, 0);
  if (process.platform !== "linux") return hasGroup ? [-group] : [];
  const newest = newestProcess();
  // Each new process gets a higher id. So if none is newer than the command's first one, nothing is left of the command.
  if (!hasGroup && newest === group) return [];
  return (await processesBetween(group, newest)).filter((id) => {
    const stat = readStat(id);
    const [state, ...ids] = stat.slice(stat.lastIndexOf(")") + 2).split(" ", 4);
    const [parent, itsGroup, session] = ids.map(Number);
    // A child of the shell that isn't in the group doesn't count: it waits for the next command.
    const isOwn = itsGroup === group || (session === shell && parent !== shell && id !== shell);
    // An ended process stays listed until its parent has read its exit code, which can take seconds.
    return isOwn && state !== "Z" && state !== "X";
  });
}

/** Returns "" if the process has ended. Reading it at once takes a small part of the time that a promise would. */
function readStat(id: number): string {
  try {
    return readFileSync(`/proc/${id}/stat`, "latin1");
  } catch {
    return "";
  }
}

/** The id of the process that was started last, which is the last field of `loadavg`. */
const newestProcess = (): number => Number(readFileSync("/proc/loadavg", "utf8").trim().split(" ").at(-1));

/** With more ids, it's quicker to list the processes that still run. */
const MOST_TRIED = 100;

/** The ids of processes from `oldest` to `newest`. After the highest id, the system starts again with low ones. */
async function processesBetween(oldest: number, newest: number): Promise<number[]> {
  const count = newest - oldest + 1;
  if (count > 0 && count <= MOST_TRIED) return Array.from({ length: count }, (_, index) => oldest + index);
  const ids = (await readdir("/proc")).map(Number);
  return ids.filter((id) => (newest >= oldest ? id >= oldest && id <= newest : id >= oldest || id <= newest));
}

function send(id: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(id, signal);
  } catch {
    return false;
  }
}

async function signalAll(command: CommandProcesses, signal: NodeJS.Signals): Promise<void> {
  send(-command.group, signal);
  for (const id of await findProcesses(command)) send(id, signal);
}

async function haveEndedWithin(command: CommandProcesses, ms: number): Promise<boolean> {
  for (const deadline = Date.now() + ms; (await findProcesses(command)).length > 0; await sleep(POLL_MS))
    if (Date.now() >= deadline) return false;
  return true;
}

export async function endProcesses(command: CommandProcesses): Promise<void> {
  await signalAll(command, "SIGTERM");
  if (await haveEndedWithin(command, MAY_TAKE_MS)) return;
  await signalAll(command, "SIGKILL");
  await haveEndedWithin(command, MAY_TAKE_MS);
}

/**
 * Call this when a command has finished. If processes that it started still run a moment later, they're ended. Returns
 * whether there were any.
 */
export async function endLeftProcesses(command: CommandProcesses): Promise<boolean> {
  if (await haveEndedWithin(command, LEFT_PROCESSES_MAY_END_MS)) return false;
  await endProcesses(command);
  return true;
}
