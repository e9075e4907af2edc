import { randomBytes } from "node:crypto";
import { createInterface } from "node:readline";
import type { Readable, Writable } from "node:stream";
import { startGuarded, unguard } from "../../system/processGuard";
import { type CommandProcesses, endLeftProcesses, endProcesses } from "./commandProcesses";
import { cutAtMark } from "./cutAtMark";

/**
 * A bash process runs this script. The script reads commands from file descriptor 3 and runs them one after another.
 * For each command, it writes two numbers to descriptor 4: the id of the command's process group, and later the exit
 * code.
 *
 * After each command, the script prints `VANTRE_MARK`, a secret text that shows where the command's output ends. The
 * mark isn't given as an argument, since a command could then find it with `ps` and print it itself.
 */
const SERVE = `
set -m
IFS= read -r -d '' -u 3 VANTRE_MARK
while :; do
  (
    set +m
    unset VANTRE_MARK
    IFS= read -r -d '' -u 3 VANTRE_COMMAND || { kill -KILL $$; exit; }
    exec 3<&- 4>&-
    eval "$VANTRE_COMMAND"
  ) </dev/null &
  echo "$!" >&4
  wait "$!" 2>/dev/null
  VANTRE_CODE=$?
  printf %s "$VANTRE_MARK"; printf %s "$VANTRE_MARK" >&2
  echo "$VANTRE_CODE" >&4
  if [ "$VANTRE_CODE" -gt 128 ]; then
    while read -r -u 3; do :; done
    exit
  fi
done
`;

/**
 * Whether a signal may have ended the command. The shell then ends too: it may have read only a part of the command so
 * far, and would run the rest as the next command.
 */
export const endsItsShell = (code: number | null): boolean => code === null || code > 128;

interface ShellRun {
  stdout: Readable;
  stderr: Readable;
  /** the exit code, or null if the shell itself ended */
  code: Promise<number | null>;
  /** ends the processes that the finished command left running; returns true if there were any */
  endWhatIsLeft(): Promise<boolean>;
  endAll(): Promise<void>;
}

/** A bash process that waits for commands. It's reused, since starting one takes longer than most commands. */
export interface Shell {
  pid: number | undefined;
  /** the shell runs a single command and then ends */
  isForOne?: boolean;
  run(command: string): ShellRun;
  /** ends the shell, which must have no running command */
  close(): void;
  ended: Promise<void>;
}

export function startShell(bash: string, environment: Record<string, string>): Shell {
  const mark = randomBytes(12).toString("hex");
  const shell = startGuarded(bash, ["-c", SERVE], {
    env: { ...process.env, ...environment },
    stdio: ["ignore", "pipe", "pipe", "pipe", "pipe"],
  });
  const [, stdout, stderr, input, told] = shell.stdio as [null, Readable, Readable, Writable, Readable];
  const ended = new Promise<void>((resolve) => {
    shell.once("error", () => resolve());
    shell.once("close", () => resolve());
  }).then(() => unguard(shell));
  input.on("error", () => {});
  input.write(`${mark}\0`);
  const lines = createInterface({ input: told })[Symbol.asyncIterator]();
  /** Returns the next number that the shell writes to descriptor 4, or null if the shell has ended. */
  async function nextNumber(): Promise<number | null> {
    const { value, done } = await lines.next();
    return done ? null : Number(value);
  }

  return {
    pid: shell.pid,
    run(command) {
      const out = cutAtMark(stdout, Buffer.from(mark));
      const err = cutAtMark(stderr, Buffer.from(mark));
      input.write(`${command}\0`);
      const group = nextNumber();
      const code = group.then(nextNumber);
      const processes = group.then((id): CommandProcesses | null =>
        id && shell.pid ? { group: id, shell: shell.pid } : null,
      );
      return {
        stdout: out.output,
        stderr: err.output,
        code: Promise.all([code, out.marked, err.marked]).then(([code]) => code),
        endWhatIsLeft: async () => {
          const started = await processes;
          return started !== null && endLeftProcesses(started);
        },
        endAll: async () => {
          const started = await processes;
          if (started) await endProcesses(started);
        },
      };
    },
    close: () => input.end(),
    ended,
  };
}
