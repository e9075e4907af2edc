import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";

interface RunningProcess {
  pid: number;
  parent: number;
  /** with its arguments */
  command: string;
}

/** A small Linux has no `ps`. */
function readLinux(pid: string): RunningProcess[] {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
    // The name before them may hold blanks and brackets.
    const [state, parent] = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
    const command = readFileSync(`/proc/${pid}/cmdline`, "utf8").replaceAll("\0", " ").trimEnd();
    return state === "Z" ? [] : [{ pid: Number(pid), parent: Number(parent), command }];
  } catch {
    // It has ended meanwhile.
    return [];
  }
}

function readUnix(): RunningProcess[] {
  const format = ["-A", "-ww", "-o", "pid=,ppid=,stat=,args="];
  const lines = execFileSync("ps", format, { encoding: "utf8", maxBuffer: 2 ** 26 });
  return [...lines.matchAll(/^ *(\d+) +(\d+) +([^Z ]\S*) +(.*)$/gm)].map(([, pid, parent, , command]) => ({
    pid: Number(pid),
    parent: Number(parent),
    command,
  }));
}

/** All that run, without those that have ended and whose parent hasn't noticed. */
export const processes = (): RunningProcess[] =>
  process.platform === "linux"
    ? readdirSync("/proc").flatMap((name) => (/^\d+$/.test(name) ? readLinux(name) : []))
    : readUnix();

export const processesOf = (command: string): RunningProcess[] =>
  processes().filter((running) => running.command === command);

/** Those whose command line holds this text. */
export const processesWith = (text: string): RunningProcess[] =>
  processes().filter(({ command }) => command.includes(text));
