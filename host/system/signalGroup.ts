/** Signals a program that was started `detached`, with all that it started; on Windows, the program alone. */
export function signalGroup({ pid }: { pid?: number }, signal: NodeJS.Signals): void {
  try {
    if (pid) process.kill(process.platform === "win32" ? pid : -pid, signal);
  } catch {
    // The group has ended already.
  }
}
