import { readFileSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const POLITE_MS = 1000;
const LAST_WAIT_MS = 1000;
const POLL_MS = 20;
const LEFT_PROCESSES_MAY_END_MS = 100;

/**
 * The ids by which the processes of a command are found. Every process of the group belongs to the command. On Linux,
 * so does one that left the group but not the shell's session, such as a program under `timeout`. A program that starts
 * a session of its own is meant to outlive the command.
 */
export interface CommandProcesses {
  group: number;
  /** the shell that runs the command; it leads the session and outlives the command */
  shell: number;
}

const isRunning = async (command: CommandProcesses): Promise<boolean> =>
  (await findProcesses(command)).length > 0;

async function findProcesses({ group, shell }: CommandProcesses): Promise<number[]> {
  const hasGroup = send(-group, 0);
  if (process.platform !== "linux") return hasGroup ? [-group] : [];
  const newest = newestProcess();
  // Nothing is left if no process is newer than the command's first, except the one that the shell keeps ready for the
  // next command.
  if (!hasGroup && (newest === group || newest === group + 1)) return [];
  const found = await Promise.all(
    (await processesBetween(group, newest)).map(async (id) => {
      const stat = await readFile(`/proc/${id}/stat`, "latin1").catch(() => "");
      const [state, ...ids] = stat.slice(stat.lastIndexOf(")") + 2).split(" ", 4);
      const [parent, itsGroup, session] = ids.map(Number);
      // Outside the group, a direct child of the shell is the process that it keeps ready for the next command.
      const isOwn = itsGroup === group || (session === shell && parent !== shell && id !== shell);
      // An ended process stays listed until its parent has read its exit code, which can take seconds.
      return isOwn && state !== "Z" && state !== "X" ? [id] : [];
    }),
  );
  return found.flat();
}

/** The id of the process that was started last, which is the last field of `loadavg`. */
const newestProcess = (): number => Number(readFileSync("/proc/loadavg", "utf8").trim().split(" ").at(-1));

/** The processes with ids from `oldest` to `newest`. Ids rise, and start again from the lowest when they run out. */
async function processesBetween(oldest: number, newest: number): Promise<number[]> {
  const ids = (await readdir("/proc")).map(Number);
  return ids.filter((id) => (newest >= oldest ? id >= oldest && id <= newest : id >= oldest || id <= newest));
}

/** Sends a signal. Returns whether there was a process to receive it. */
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
  for (const deadline = Date.now() + ms; Date.now() < deadline; await sleep(POLL_MS))
    if (!(await isRunning(command))) return true;
  return !(await isRunning(command));
}

/**
 * Ends a command's processes, by force if they don't end when asked. Waits until they are gone, but at most two
 * seconds.
 */
export async function endProcesses(command: CommandProcesses): Promise<void> {
  await signalAll(command, "SIGTERM");
  if (await haveEndedWithin(command, POLITE_MS)) return;
  await signalAll(command, "SIGKILL");
  await haveEndedWithin(command, LAST_WAIT_MS);
}

/** Ends the processes that still run shortly after their command has finished. Returns whether there were any. */
export async function endLeftProcesses(command: CommandProcesses): Promise<boolean> {
  if (!(await isRunning(command))) return false;
  await sleep(LEFT_PROCESSES_MAY_END_MS);
  if (!(await isRunning(command))) return false;
  await endProcesses(command);
  return true;
}
