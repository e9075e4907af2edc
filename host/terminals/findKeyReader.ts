import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";

const run = promisify(execFile);

interface Reader {
  /** the process's own group */
  group: string;
  /** the one that gets the keys of its terminal */
  foreground: string;
  /** changes when another program takes the process over */
  name: string;
}

async function readProcess(pid: number): Promise<Reader> {
  if (process.platform !== "linux") {
    const { stdout } = await run("ps", ["-o", "pgid=,tpgid=,comm=", "-p", `${pid}`]);
    const [group, foreground, ...name] = stdout.trim().split(/\s+/);
    return { group, foreground, name: name.join(" ") };
  }
  const stat = await readFile(`/proc/${pid}/stat`, "utf8");
  // The name before these fields may hold blanks and brackets.
  const nameEnd = stat.lastIndexOf(")");
  const [, , group, , , foreground] = stat.slice(nameEnd + 2).split(" ");
  return { group, foreground, name: stat.slice(0, nameEnd) };
}

/** Windows has no such groups, so there any program that the shell has started counts. */
async function hasChildren(pid: number): Promise<boolean> {
  const count = `@(Get-CimInstance Win32_Process -Filter 'ParentProcessId=${pid}').Count`;
  return (await run("powershell.exe", ["-NoProfile", "-Command", count])).stdout.trim() !== "0";
}

/** The name of a terminal's shell while it reads the keys itself, and no program that it runs. */
export async function findKeyReader(shell: number): Promise<string | undefined> {
  try {
    if (process.platform === "win32") return (await hasChildren(shell)) ? undefined : "shell";
    const { group, foreground, name } = await readProcess(shell);
    return group === foreground ? name : undefined;
  } catch {
    return undefined;
  }
}
