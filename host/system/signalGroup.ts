import type { ChildProcess } from "node:child_process";
import { spawn } from "./spawn";

/**
 * Signals a program that was started `detached`, with all that it started. Windows knows neither groups nor signals:
 * there it ends them all, whatever the signal.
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
  // The number of a program that has ended may already be another's.
  if (exitCode !== null || signalCode !== null) return;
  const alone = () => void program.kill();
  spawn("taskkill", ["/pid", String(pid), "/t", "/f"], { stdio: "ignore" })
    .on("error", alone)
    .on("exit", (code) => code && alone());
}
