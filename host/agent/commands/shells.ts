import type { Readable } from "node:stream";
import { letOthersRun } from "../../async/createPause";
import { findBash, NO_BASH } from "../../system/findBash";
import { prepareGuard } from "../../system/processGuard";
import { shellQuote } from "../../system/quote";
import { endsItsShell, type Shell, startShell } from "./shell";
import { startShellForOne } from "./shellForOne";

export interface ShellCommand {
  text: string;
  cwd: string;
  env?: Record<string, string>;
  /** all output is appended to this file; without it, the output comes through `stdout` and `stderr` */
  outputFile?: string;
}

export interface CommandEnd {
  /** null if the shell ended before it reported the code */
  code: number | null;
  /** the command left processes running, and they were ended */
  leftProcesses: boolean;
  /** the command didn't end by itself */
  wasStopped: boolean;
}

export interface RunningCommand {
  stdout: Readable;
  stderr: Readable;
  ended: Promise<CommandEnd>;
  /** ends the command and all processes that it started */
  stop(): Promise<void>;
}

/** Runs shell commands, each in a process group of its own. */
export interface Shells {
  warmUp(): Promise<void>;
  run(command: ShellCommand): RunningCommand;
  stopAll(): Promise<void>;
}

/** The most bytes of a command's output that are stored, so that it can't fill the disk. */
export const MOST_STORED_BYTES = 256 * 1024 ** 2;
/** The most characters of a command. The shell reads commands byte by byte, so a longer one would start late. */
const LONGEST_COMMAND = 1_000_000;
const RESTING_SHELL_LIVES_MS = 60_000;

/** Each command also gets the variables that `readSettings` returns when it starts. */
export function createShells(
  environment: Record<string, string> = {},
  readSettings: () => Record<string, string> = () => ({}),
): Shells {
  /** The shells that wait for their next command, each with the timer that ends it. */
  const resting = new Map<Shell, NodeJS.Timeout>();
  const running = new Set<RunningCommand>();

  function rest(shell: Shell): void {
    const end = () => {
      resting.delete(shell);
      shell.close();
    };
    resting.set(shell, setTimeout(end, RESTING_SHELL_LIVES_MS).unref());
  }

  function start(): Shell | undefined {
    const bash = findBash();
    const shell = bash && (process.platform === "win32" ? startShellForOne : startShell)(bash, environment);
    if (!shell) return undefined;
    shell.ended.then(() => resting.delete(shell));
    return shell.pid ? shell : undefined;
  }

  function take(): Shell | undefined {
    const [known] = resting;
    if (!known) return start();
    const [shell, timer] = known;
    clearTimeout(timer);
    resting.delete(shell);
    return shell;
  }

  function run({ text, cwd, env = {}, outputFile }: ShellCommand): RunningCommand {
    if (text.length > LONGEST_COMMAND || text.includes("\0"))
      throw new Error("The command is too long. Write its data to a file first and let the command read it.");
    const setUp = [
      ...Object.entries({ ...readSettings(), ...env }).map(
        ([name, value]) => `export ${name}=${shellQuote(value)}`,
      ),
      ...(outputFile ? [`exec >>${shellQuote(outputFile)} 2>&1`] : []),
      `cd ${shellQuote(cwd)} || exit 1`,
    ].join("; ");
    const shell = take();
    if (!shell) throw new Error(NO_BASH);
    // The command begins on a new line. If it stood on the same line as `setUp`, its syntax errors wouldn't reach the
    // output file.
    const { stdout, stderr, code, endWhatIsLeft, endAll } = shell.run(`${setUp}\n${text}`);

    let wasStopped = false;
    const end = async (): Promise<CommandEnd> => {
      const exitCode = await code;
      const leftProcesses = await endWhatIsLeft();
      running.delete(command);
      if (shell.isForOne || endsItsShell(exitCode) || leftProcesses) shell.close();
      else rest(shell);
      return { code: exitCode, leftProcesses, wasStopped };
    };
    const command: RunningCommand = {
      stdout,
      stderr,
      ended: end(),
      stop: async () => {
        wasStopped = true;
        await endAll();
        await command.ended;
      },
    };
    running.add(command);
    return command;
  }

  return {
    warmUp: async () => {
      const isReady = () => resting.size + running.size > 0;
      if (isReady() || !findBash()) return;
      // `prepareGuard` and `start` each block the event loop for a moment, so other work runs before them.
      await letOthersRun();
      prepareGuard();
      await letOthersRun();
      const shell = !isReady() && start();
      if (shell) rest(shell);
    },
    run,
    stopAll: async () => {
      await Promise.all([...running].map((command) => command.stop()));
      for (const [shell, timer] of resting) {
        clearTimeout(timer);
        shell.close();
      }
    },
  };
}
