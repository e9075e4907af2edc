import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";

const run = promisify(execFile);

/** The process's own group, and the one that gets the keys of its terminal. */
async function groupsOf(pid: number): Promise<string[]> {
  if (process.platform !== "linux") {
    const { stdout } = await run("ps", ["-o", "pgid=,tpgid=", "-p", `${pid}`]);
    return stdout.trim().split(/\s+/);
  }
  const stat = await readFile(`/proc/${pid}/stat`, "utf8");
  // The name before these fields may hold blanks and brackets.
  const [, , group, , , foreground] = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
  return [group, foreground];
}

/** Windows has no such groups, so there any program that the shell has started counts. */
async function hasChildren(pid: number): Promise<boolean> {
  const count = `@(Get-CimInstance Win32_Process -Filter 'ParentProcessId=${pid}').Count`;
  return (await run("powershell.exe", ["-NoProfile", "-Command", count])).stdout.trim() !== "0";
}

/** Whether a terminal's shell itself reads the keys, and no program that it runs. */
export async function hasForeground(shell: number): Promise<boolean> {
  try {
    if (process.platform === "win32") return !(await hasChildren(shell));
    const [group, foreground] = await groupsOf(shell);
    return group === foreground;
  } catch {
    return false;
  }
}
