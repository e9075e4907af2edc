import { readFileSync } from "node:fs";
import { readlink } from "node:fs/promises";
import { stripVTControlCharacters } from "node:util";
import { runToEnd } from "../system/spawn";

interface ShellProcess {
  /**
   * The name of the program that runs in the shell's process. Usually this is the shell itself, but `exec` can put
   * another program in its place.
   */
  name: string;
  /** whether the shell itself receives what the user types, and not a program that runs in it */
  hasKeys: boolean;
  /** The process ids of the programs that the shell has started, in the foreground or background. */
  children: string[];
}

function readStat(pid: number | string) {
  const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
  // The fields are separated by spaces. The program's name is in brackets, but can itself contain spaces and brackets.
  const nameEnd = stat.lastIndexOf(")");
  const [state, , group, , , foreground] = stat.slice(nameEnd + 2).split(" ");
  return { name: stat.slice(0, nameEnd), state, group, foreground };
}

/** Whether the program runs. The state "Z" means that it has ended, but its shell hasn't noticed yet. */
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

/**
 * Reads everything before it returns, without `await`. The caller may start a program in the shell right after this
 * call, and that program mustn't be among the children.
 */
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

/** The end of the prompt of Git's bash, as in "ann@pc MINGW64 ~/work (main)\n$ ". */
const GIT_BASH_PROMPT = / (MINGW|CLANGARM)\d+ [^$]+\$$/;

/**
 * Windows doesn't tell which program receives what the user types. So this assumes that the shell receives it as long
 * as no other program runs in the shell. In the program that starts Git's bash, bash itself always runs, so there the
 * prompt tells.
 */
async function readWindows(pid: number, output: string): Promise<ShellProcess> {
  if (GIT_BASH_PROMPT.test(textOf(output))) return { name: "", hasKeys: true, children: [] };
  const count = `@(Get-CimInstance Win32_Process -Filter 'ParentProcessId=${pid}').Count`;
  const { stdout } = await runToEnd("powershell.exe", ["-NoProfile", "-Command", count]);
  return { name: "", hasKeys: stdout.trim() === "0", children: [] };
}

const read = process.platform === "linux" ? readLinux : process.platform === "win32" ? readWindows : readUnix;

const textOf = (output: string) => stripVTControlCharacters(output).trimEnd();

/** `output` is the end of what the terminal has printed. */
export const readShell = (pid: number, output: string): Promise<ShellProcess> =>
  read(pid, output).catch(() => ({ name: "", hasKeys: false, children: [] }));

/**
 * Whether the shell is in the folder now. Windows doesn't tell where a program is. But its shells end their prompt with
 * the folder, as in "PS C:\\work>", so there the end of the terminal's output is read.
 */
export async function isShellIn(folder: string, pid: number, output: string): Promise<boolean> {
  if (process.platform === "win32") return textOf(output).endsWith(`${folder}>`);
  try {
    if (process.platform === "linux") return (await readlink(`/proc/${pid}/cwd`)) === folder;
    // With another encoding, lsof would print "ü" as two numbers.
    const env = { ...process.env, LC_ALL: "en_US.UTF-8" };
    const { stdout } = await runToEnd("lsof", ["-a", "-d", "cwd", "-p", `${pid}`, "-Fn"], { env });
    return stdout.split("\n").includes(`n${folder}`);
  } catch {
    return false;
  }
}
