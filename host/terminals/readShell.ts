import { readFileSync } from "node:fs";
import { runToEnd } from "../system/spawn";

interface ShellProcess {
  /** the name of the program that the process runs; after `exec`, that isn't the shell any more */
  name: string;
  /** whether the terminal's keys go to the shell itself, and not to a program that it runs */
  hasKeys: boolean;
  /** ids of the programs that the shell has started, including suspended ones and those in the background */
  children: string[];
}

function readStat(pid: number | string) {
  const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
  // The name can contain spaces and brackets.
  const nameEnd = stat.lastIndexOf(")");
  const [state, , group, , , foreground] = stat.slice(nameEnd + 2).split(" ");
  return { name: stat.slice(0, nameEnd), state, group, foreground };
}

/** An ended program keeps the state "Z" until its shell notices, which can take until the next prompt. */
function isRunning(pid: string): boolean {
  try {
    return readStat(pid).state !== "Z";
  } catch {
    return false;
  }
}

function childrenOnLinux(pid: number): string[] {
  try {
    const children = readFileSync(`/proc/${pid}/task/${pid}/children`, "utf8");
    return children.split(" ").filter((child) => child && isRunning(child));
  } catch {
    // Some systems don't have this file.
    return [];
  }
}

/** Reads without waiting, since the caller may write to the shell right after the call and so start a program. */
async function readLinux(pid: number): Promise<ShellProcess> {
  const { name, group, foreground } = readStat(pid);
  return { name, hasKeys: group === foreground, children: childrenOnLinux(pid) };
}

async function readUnix(pid: number): Promise<ShellProcess> {
  const { stdout } = await runToEnd("ps", ["-A", "-o", "pid=,ppid=,pgid=,tpgid=,stat=,comm="]);
  const processes = stdout.split("\n").map((line) => line.trim().split(/\s+/));
  const [, , group, foreground, , ...name] = processes.find(([id]) => id === `${pid}`) ?? [];
  const children = processes
    .filter(([, parent, , , state]) => parent === `${pid}` && !state.startsWith("Z"))
    .map(([id]) => id);
  return { name: name.join(" "), hasKeys: group !== undefined && group === foreground, children };
}

/** Windows has no process groups, so every program that the shell has started counts as reading the keys. */
async function readWindows(pid: number): Promise<ShellProcess> {
  const count = `@(Get-CimInstance Win32_Process -Filter 'ParentProcessId=${pid}').Count`;
  const { stdout } = await runToEnd("powershell.exe", ["-NoProfile", "-Command", count]);
  return { name: "", hasKeys: stdout.trim() === "0", children: [] };
}

const read = process.platform === "linux" ? readLinux : process.platform === "win32" ? readWindows : readUnix;

export const readShell = (pid: number): Promise<ShellProcess> =>
  read(pid).catch(() => ({ name: "", hasKeys: false, children: [] }));
