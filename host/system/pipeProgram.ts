import { runToEnd, spawn } from "./spawn";

export type CommandLine = [command: string, ...args: string[]];

export const powershell = (script: string): CommandLine => [
  "powershell.exe",
  "-NoProfile",
  "-NonInteractive",
  "-Command",
  `[Console]::InputEncoding = [Console]::OutputEncoding = New-Object Text.UTF8Encoding; ${script}`,
];

/**
 * Runs a program, writes `input` to it, and returns whether it succeeded. Doesn't wait for the end of its output, since
 * programs that set the clipboard keep running in the background.
 */
export const feedProgram = ([command, ...args]: CommandLine, input: string | Buffer): Promise<boolean> =>
  new Promise((resolve) => {
    const program = spawn(command, args, { stdio: ["pipe", "ignore", "ignore"] });
    program.on("error", () => resolve(false));
    program.on("exit", (code) => resolve(code === 0));
    program.stdin.on("error", () => {});
    program.stdin.end(input);
  });

export const readProgram = (
  [command, ...args]: CommandLine,
  { input, signal }: { input?: string; signal: AbortSignal },
): Promise<Buffer> => {
  const run = runToEnd(command, args, { encoding: "buffer", maxBuffer: 256 * 1024 * 1024, signal });
  run.child.stdin?.on("error", () => {}).end(input);
  return run.then(({ stdout }) => stdout);
};
