import type { ChildProcess } from "node:child_process";
import { spawn } from "./spawn";

/**
 * Sends a signal to a `detached` program and all processes that it started. Windows has no signals, so there the
 * processes end at once.
 */
export function signalGroup(program: ChildProcess, signal: NodeJS.Signals): void {
  const { pid, exitCode, signalCode } = program;
  if (!pid) return;
  if (process.platform !== "win32") {
    try {
      process.kill(-pid, signal);
    } catch {
      // The group has ended already.
    }
    return;
  }
  // Nothing is ended if the program has ended already, since another program may have its process id now.
  if (exitCode !== null || signalCode !== null) return;
  const alone = () => void program.kill();
  spawn("taskkill", ["/pid", String(pid), "/t", "/f"], { stdio: "ignore" })
    .on("error", alone)
    .on("exit", (code) => code && alone());
}
