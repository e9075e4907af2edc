import { type ChildProcess, spawn } from "node:child_process";

/**
 * Ends the process groups of commands when the host dies without doing it: killed, crashed or out of
 * memory. A tiny shell holds the list of groups and waits for the end of its input, which comes with the
 * host's end.
 */
const GUARD = `
trap '' HUP INT TERM
groups=' '
while read -r change group; do
  if [ "$change" = + ]; then groups="$groups$group "; else groups="\${groups/ $group / }"; fi
done
for group in $groups; do kill -KILL -- "-$group" 2>/dev/null; done
`;

export interface ProcessGuard {
  watch(group: number): void;
  forget(group: number): void;
  /** lets the guard go; it ends what it still watches */
  close(): void;
}

export function startProcessGuard(): ProcessGuard {
  let guard: ChildProcess | undefined;
  const watched = new Set<number>();

  function start(): ChildProcess {
    const shell = spawn("bash", ["-c", GUARD], { detached: true, stdio: ["pipe", "ignore", "ignore"] });
    shell.on("error", () => {});
    shell.stdin.on("error", () => {});
    shell.unref();
    // @ts-expect-error the pipe is a socket, whose type doesn't say so
    shell.stdin.unref();
    shell.once("exit", () => {
      guard = undefined;
    });
    for (const group of watched) shell.stdin.write(`+ ${group}\n`);
    return shell;
  }

  return {
    watch(group) {
      watched.add(group);
      if (guard) guard.stdin?.write(`+ ${group}\n`);
      else guard = start();
    },
    forget(group) {
      watched.delete(group);
      guard?.stdin?.write(`- ${group}\n`);
    },
    close: () => guard?.stdin?.end(),
  };
}
