import { hostText } from "../../contract/hostTexts";
import { spawn } from "./spawn";

const EARLY_END_MS = 5000;

/**
 * Starts a program that keeps running when the host ends. To stop it, abort `signal`. Resolves when the program has
 * ended without an error, or when it still runs after EARLY_END_MS.
 */
export function startProgram(
  command: string,
  args: string[],
  signal?: AbortSignal,
  onDone = () => {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { detached: true, stdio: "ignore", signal });
    const timer = setTimeout(resolve, EARLY_END_MS).unref();
    child.on("error", reject);
    child.on("exit", (code) => {
      clearTimeout(timer);
      if (code !== 0)
        return reject(new Error(hostText("programFailed", { program: command, code: String(code) })));
      resolve();
      onDone();
    });
    child.unref();
  });
}
