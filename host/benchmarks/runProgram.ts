import { startAwakeTimer } from "../../contract/awakeTimer";
import { startGuarded, unguard } from "../system/processGuard";
import { signalGroup } from "../system/signalGroup";
import { userEnvironment } from "../system/userEnvironment";

export interface ProgramCall {
  cwd?: string;
  /** whether `program` is a command line for the system's shell */
  shell?: boolean;
  timeoutMs?: number;
  signal?: AbortSignal;
  onOutput?(text: string, stream: "stdout" | "stderr"): void;
}

export interface ProgramEnd {
  stdout: string;
  stderr: string;
  /** the output of both streams, in the order in which it came */
  output: string;
  exitCode: number | null;
  timedOut: boolean;
}

/** A program may print without end. So only the latest output is kept: at least this many characters. */
const MOST_KEPT = 1_000_000;
const append = (kept: string, text: string) =>
  kept.length > 2 * MOST_KEPT ? kept.slice(-MOST_KEPT) + text : kept + text;

/** Runs a program in a process group of its own. Rejects if the program can't start or `signal` ended it. */
export function runProgram(program: string, args: string[], call: ProgramCall = {}): Promise<ProgramEnd> {
  const { cwd, shell, timeoutMs, signal, onOutput } = call;
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const child = startGuarded(program, args, {
      cwd,
      shell,
      stdio: ["ignore", "pipe", "pipe"],
      env: { ...userEnvironment(), GIT_TERMINAL_PROMPT: "0" },
    });
    const end: ProgramEnd = { stdout: "", stderr: "", output: "", exitCode: null, timedOut: false };
    for (const stream of ["stdout", "stderr"] as const)
      child[stream].setEncoding("utf8").on("data", (text: string) => {
        end[stream] = append(end[stream], text);
        end.output = append(end.output, text);
        onOutput?.(text, stream);
      });
    const kill = () => signalGroup(child, "SIGKILL");
    const giveUp = () => {
      end.timedOut = true;
      kill();
    };
    const timer = timeoutMs ? startAwakeTimer(timeoutMs, giveUp) : undefined;
    signal?.addEventListener("abort", kill);
    child.on("error", reject);
    child.on("close", (exitCode) => {
      unguard(child);
      timer?.stop();
      signal?.removeEventListener("abort", kill);
      if (signal?.aborted) reject(signal.reason);
      else resolve({ ...end, exitCode });
    });
  });
}

export const cutOutput = (text: string, most: number): string =>
  text.length <= most
    ? text
    : `${text.slice(0, most / 4)}\n…[${text.length - most} characters left out]…\n${text.slice(-most * 0.75)}`;
