import { readFile, realpath } from "node:fs/promises";
import { posix, win32 } from "node:path";
import type { TerminalProfile } from "../../contract";
import { findProgram } from "../system/findProgram";

interface ShellSystem {
  platform: string;
  env: NodeJS.ProcessEnv;
  find(program: string): string | null;
  /** follows the links in a path; if that fails, returns the path as it is */
  real(path: string): Promise<string>;
  listedShells(): Promise<string>;
}

const thisSystem: ShellSystem = {
  platform: process.platform,
  env: process.env,
  find: (program) => findProgram([program]),
  real: (path) => realpath(path).catch(() => path),
  listedShells: () => readFile("/etc/shells", "utf8").catch(() => ""),
};

type Candidate = Pick<TerminalProfile, "name" | "path" | "icon" | "args">;

const windowsShells = ({ env }: ShellSystem): Candidate[] => [
  { name: "PowerShell", path: "pwsh.exe", icon: "powershell" },
  { name: "Windows PowerShell", path: "powershell.exe", icon: "powershell" },
  { name: "Command Prompt", path: env.ComSpec ?? "cmd.exe", icon: "cmd" },
  // Git can be installed for all users or for a single one.
  ...[env.ProgramFiles ?? "C:\\Program Files", `${env.LOCALAPPDATA}\\Programs`].map((folder) => ({
    name: "Git Bash",
    path: win32.join(folder, "Git", "bin", "bash.exe"),
    icon: "git",
    args: ["--login", "-i"],
  })),
];

async function unixShells(system: ShellSystem): Promise<Candidate[]> {
  const listed = (await system.listedShells()).split("\n").map((line) => line.trim());
  return [system.env.SHELL ?? "", ...listed, "/bin/sh"].filter(posix.isAbsolute).map((path) => {
    const name = posix.basename(path);
    // On macOS, only a login shell reads the files that set the user's PATH.
    return { name, path, icon: name, ...(system.platform === "darwin" && { args: ["-l"] }) };
  });
}

/** Lists the installed shells, each once. The first one is the default. */
export async function detectProfiles(system = thisSystem): Promise<TerminalProfile[]> {
  const candidates = system.platform === "win32" ? windowsShells(system) : await unixShells(system);
  const byProgram = new Map<string, TerminalProfile>();
  for (const candidate of candidates) {
    const path = system.find(candidate.path);
    const program = path && (await system.real(path));
    if (path && program && !byProgram.has(program))
      byProgram.set(program, { ...candidate, id: path, path, source: "detected" });
  }
  return [...byProgram.values()];
}
