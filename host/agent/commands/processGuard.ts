import { type ChildProcess, spawn } from "node:child_process";
import { findBash } from "./findBash";

/**
 * Ends the commands of shells when the host dies without doing it: killed, crashed or out of memory. A tiny
 * process knows the shells and waits for the end of its input, which comes with the host's end. Then it ends
 * what runs in their sessions.
 */
const GUARD = `
trap '' HUP INT TERM
shells=' '
while read -r change shell; do
  if [ "$change" = + ]; then shells="$shells$shell "; else shells="\${shells/ $shell / }"; fi
done
end() { case "$shells" in *" $1 "*) kill -KILL -- "$2" 2>/dev/null;; esac; }
if [ -r /proc/self/stat ]; then
  for stat in /proc/[0-9]*/stat; do
    read -r line 2>/dev/null <"$stat" || continue
    set -- \${line##*) }
    end "$4" "\${line%% *}"
  done
else
  ps -A -o ppid=,pgid= | while read -r parent group; do end "$parent" "-$group"; done
fi
for shell in $shells; do kill -KILL "$shell" 2>/dev/null; done
`;

export interface ProcessGuard {
  watch(shell: number): void;
  forget(shell: number): void;
  /** lets the guard go; it ends what it still watches */
  close(): void;
}

export function startProcessGuard(): ProcessGuard {
  let guard: ChildProcess | undefined;
  const watched = new Set<number>();

  function start(): ChildProcess {
    // With a socket for its input, bash would take itself for a remote shell and run the user's start-up file.
    const shell = spawn(findBash() ?? "bash", ["--norc", "-c", GUARD], {
      detached: true,
      windowsHide: true,
      stdio: ["pipe", "ignore", "ignore"],
    });
    shell.on("error", () => {});
    shell.stdin.on("error", () => {});
    shell.unref();
    // @ts-expect-error the pipe is a socket, whose type doesn't say so
    shell.stdin.unref();
    shell.once("exit", () => {
      guard = undefined;
    });
    for (const one of watched) shell.stdin.write(`+ ${one}\n`);
    return shell;
  }

  return {
    watch(shell) {
      watched.add(shell);
      if (guard) guard.stdin?.write(`+ ${shell}\n`);
      else guard = start();
    },
    forget(shell) {
      watched.delete(shell);
      guard?.stdin?.write(`- ${shell}\n`);
    },
    close: () => guard?.stdin?.end(),
  };
}
