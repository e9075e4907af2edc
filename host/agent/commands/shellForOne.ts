import { randomBytes } from "node:crypto";
import { startGuarded, unguard } from "../../system/processGuard";
import { signalGroup } from "../../system/signalGroup";
import { cutAtMark } from "./cutAtMark";
import type { Shell } from "./shell";

/**
 * The script that bash runs on Windows for a single command.
 *
 * If the command has left processes running, the script ends them and writes `VANTRE_MARK` to stderr. When the script's
 * input closes, the script ends the command too.
 */
const SERVE = `{
  set -m
  IFS= read -r -d '' VANTRE_MARK && IFS= read -r -d '' VANTRE_COMMAND || exit
  (
    set +m
    unset VANTRE_MARK
    eval "$VANTRE_COMMAND"
  ) </dev/null &
  VANTRE_JOB=$!
  end() {
    kill -TERM -- "-$VANTRE_JOB"
    for _ in {1..10}; do kill -0 -- "-$VANTRE_JOB" || return; sleep 0.05; done
    kill -KILL -- "-$VANTRE_JOB"
  }
  { read -r -d ''; end; } >/dev/null 2>&1 &
  VANTRE_WATCH=$!
  wait "$VANTRE_JOB" 2>/dev/null
  VANTRE_CODE=$?
  {
    kill -0 -- "-$VANTRE_JOB" && sleep 0.1 && kill -0 -- "-$VANTRE_JOB" && { VANTRE_LEFT=1; end; }
    kill -KILL -- "-$VANTRE_WATCH"
  } 2>/dev/null
  [ -z "$VANTRE_LEFT" ] || printf %s "$VANTRE_MARK" >&2
  exit "$VANTRE_CODE"
}
`;

/**
 * How long after the end of the shell its output is closed. Without this, a process that the command has started could
 * keep the output open.
 */
const LAST_OUTPUT_MS = 1000;
/** A stopped shell has this long to end by itself. After that, it's killed. */
const END_BY_FORCE_MS = 5000;

/**
 * Starts a bash for a single command. Only used on Windows. On other systems, one bash runs many commands
 * (`shell.ts`). For that, bash needs file descriptors that it can't use on Windows.
 */
export function startShellForOne(bash: string, environment: Record<string, string>): Shell {
  const mark = randomBytes(12).toString("hex");
  const shell = startGuarded(bash, ["--norc", "-s"], { env: { ...process.env, ...environment } });
  const code = new Promise<number | null>((resolve) => {
    shell.once("error", () => resolve(null));
    shell.once("exit", resolve);
  });
  const ended = code.then(() => {
    unguard(shell);
    for (const output of [shell.stdout, shell.stderr])
      setTimeout(() => output.destroy(), LAST_OUTPUT_MS).unref();
  });
  shell.stdin.on("error", () => {});
  shell.stdin.write(SERVE);
  return {
    pid: shell.pid,
    isForOne: true,
    run(command) {
      const [out, err] = [shell.stdout, shell.stderr].map((output) => cutAtMark(output, Buffer.from(mark)));
      shell.stdin.write(`${mark}\0${command}\0`);
      return {
        stdout: out.output,
        stderr: err.output,
        code,
        // There's nothing to do here but wait: the script itself ends the processes that the command has left running,
        // and then writes the mark.
        endWhatIsLeft: () => err.marked,
        endAll: async () => {
          shell.stdin.end();
          const force = setTimeout(signalGroup, END_BY_FORCE_MS, shell, "SIGKILL");
          await ended;
          clearTimeout(force);
        },
      };
    },
    close: () => void shell.stdin.end(),
    ended,
  };
}
