import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";

const run = promisify(execFile);

interface ShellProcess {
  /** changes when another program takes the process over */
  name: string;
  /** whether it reads the terminal's keys itself, and no program that it runs */
  hasKeys: boolean;
}

/** A process's name, its own group, and the one that gets the keys of its terminal. */
async function readGroups(pid: number): Promise<Record<"group" | "foreground" | "name", string>> {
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

export async function readShell(pid: number): Promise<ShellProcess> {
  try {
    if (process.platform === "win32") return { name: "", hasKeys: !(await hasChildren(pid)) };
    const { group, foreground, name } = await readGroups(pid);
    return { name, hasKeys: group === foreground };
  } catch {
    return { name: "", hasKeys: false };
  }
}
