import { type ChildProcessByStdio, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { endGroup, isGroupAlive } from "./processGroup";
import { type ProcessGuard, startProcessGuard } from "./processGuard";
import { shellQuote } from "./quote";

export interface ShellCommand {
  text: string;
  cwd: string;
  env?: Record<string, string>;
  /** the file that takes all output; without it the output comes through the command's streams */
  outputFile?: string;
}

export interface CommandEnd {
  code: number | null;
  signal: NodeJS.Signals | null;
  /** processes that the command had left behind; they were ended with it */
  leftProcesses: boolean;
}

export interface RunningCommand {
  stdout: Readable;
  stderr: Readable;
  ended: Promise<CommandEnd>;
  /** ends the command with everything it started */
  stop(): Promise<void>;
}

/** Runs shell commands, each in a process group of its own. */
export interface Shells {
  /** gets a shell ready, since starting one takes longer than most commands */
  warmUp(): void;
  run(command: ShellCommand): RunningCommand;
  stopAll(): Promise<void>;
}

type Shell = ChildProcessByStdio<null, Readable, Readable>;
interface WaitingShell {
  shell: Shell;
  /** takes the command, ended by a NUL */
  input: Writable;
  timer: NodeJS.Timeout;
}

const WAIT_FOR_COMMAND = 'IFS= read -r -d "" -u 3 VANTRE_COMMAND; exec 3<&-; eval "$VANTRE_COMMAND"';
/** A waiting shell reads its command byte by byte, so long ones are faster with a new shell. */
const LONGEST_FOR_WAITING = 2000;
const LONGEST_COMMAND = 120_000;
const WAITING_SHELL_LIVES_MS = 60_000;
const LEFT_PROCESSES_MAY_END_MS = 100;

export function createShells(guard: ProcessGuard = startProcessGuard()): Shells {
  let waiting: WaitingShell | undefined;
  const running = new Set<RunningCommand>();

  function warmUp(): void {
    if (waiting) return;
    const shell = spawn("bash", ["-c", WAIT_FOR_COMMAND], {
      detached: true,
      stdio: ["ignore", "pipe", "pipe", "pipe"],
    });
    const input = shell.stdio[3] as Writable;
    const entry = {
      shell: shell as unknown as Shell,
      input,
      timer: setTimeout(letGo, WAITING_SHELL_LIVES_MS),
    };
    const forget = () => {
      clearTimeout(entry.timer);
      if (waiting === entry) waiting = undefined;
    };
    input.on("error", forget);
    shell.once("error", forget);
    shell.once("exit", forget);
    entry.timer.unref();
    waiting = entry;
  }

  /** Without a command the shell reads an empty one and ends. */
  function letGo(): void {
    clearTimeout(waiting?.timer);
    waiting?.input.end();
    waiting = undefined;
  }

  function startShell(text: string): Shell {
    if (text.length > LONGEST_FOR_WAITING || text.includes("\0") || !waiting)
      return spawn("bash", ["-c", text], { detached: true, stdio: ["ignore", "pipe", "pipe"] });
    const { shell, input, timer } = waiting;
    clearTimeout(timer);
    waiting = undefined;
    input.end(`${text}\0`);
    return shell;
  }

  function run({ text, cwd, env = {}, outputFile }: ShellCommand): RunningCommand {
    if (text.length > LONGEST_COMMAND)
      throw new Error("The command is too long. Write its data to a file first and let the command read it.");
    const setUp = [
      ...Object.entries(env).map(([name, value]) => `export ${name}=${shellQuote(value)}`),
      ...(outputFile ? [`exec >${shellQuote(outputFile)} 2>&1`] : []),
      `cd ${shellQuote(cwd)} || exit 1`,
    ].join("; ");
    const shell = startShell(`${setUp}; ${text}`);
    const group = shell.pid;
    if (group !== undefined) guard.watch(group);
    const command: RunningCommand = {
      stdout: shell.stdout,
      stderr: shell.stderr,
      ended: untilEnd(shell).finally(() => {
        running.delete(command);
        if (group !== undefined) guard.forget(group);
      }),
      stop: async () => {
        if (group !== undefined) await endGroup(group);
        await command.ended.catch(() => {});
      },
    };
    command.ended.catch(() => {});
    running.add(command);
    return command;
  }

  return {
    warmUp,
    run,
    stopAll: async () => {
      letGo();
      await Promise.all([...running].map((command) => command.stop()));
      guard.close();
    },
  };
}

/**
 * A command is over when its shell has ended and nothing of its group lives on: what it left running
 * would hold its output open, and nobody would see it any more.
 */
async function untilEnd(shell: Shell): Promise<CommandEnd> {
  const closed = new Promise<void>((resolve) => shell.once("close", resolve));
  const [code, signal] = await new Promise<[number | null, NodeJS.Signals | null]>((resolve, reject) => {
    shell.once("error", reject);
    shell.once("exit", (code, signal) => resolve([code, signal]));
  });
  const group = shell.pid as number;
  let leftProcesses = false;
  if (await isGroupAlive(group)) {
    await new Promise((resolve) => setTimeout(resolve, LEFT_PROCESSES_MAY_END_MS));
    leftProcesses = await isGroupAlive(group);
    if (leftProcesses) await endGroup(group);
  }
  await closed;
  return { code, signal, leftProcesses };
}
