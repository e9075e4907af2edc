import type { SpawnOptions } from "node:child_process";
import type { Socket } from "node:net";
import { spawn } from "./spawn";

const isWindows = process.platform === "win32";

/**
 * The script of the guard, a small process that runs beside the host. If the host crashes, the guard ends the programs
 * that the host has started. The host writes the process ids of these programs to the guard's input. Where the script
 * sends signal 0, it only tests whether a program is still running.
 */
const GUARD = `
trap '' HUP INT TERM
prompt=' ' patient=' '
while read -r change id; do
  case $change in
    prompt) prompt+="$id ";;
    patient) patient+="$id ";;
    ended) prompt=\${prompt/ $id / } patient=\${patient/ $id / };;
  esac
done

send() {
  local signal=$1 programs=$2 found=1
  [ "$programs" = ' ' ] && return 1
  to() { case $programs in *" $1 "*) kill "-$signal" -- "$2" && found=0;; esac; }
  if [ -r /proc/self/stat ]; then
    for stat in /proc/[0-9]*/stat; do
      read -r line <"$stat" || continue
      set -- \${line##*) }
      [ "$1" = Z ] || to "$4" "\${line%% *}"
    done
  else
    while read -r parent group; do to "$parent" "-$group"; done < <(ps -A -o ppid=,pgid=)
    for program in $programs; do to "$program" "-$program"; done
  fi
  return $found
}
insist() { for ((try = 0; try < $3; try++)); do send "$1" "$2" || return 0; sleep 0.1; done; return 1; }

insist KILL "$prompt" 20
insist 0 "$patient" 30 || { send TERM "$patient"; insist 0 "$patient" 20; } || insist KILL "$patient" 20
`;

/** How long the guard keeps running without a program to watch, since the next program often follows soon. */
const RESTS_MS = 10_000;

/** How the guard ends a program: "prompt" kills it at once, "patient" first lets it finish its work. */
type Ending = "prompt" | "patient";

const watched = new Map<number, Ending>();
let input: Socket | undefined;
let resting: NodeJS.Timeout | undefined;

function startGuard(): Socket | undefined {
  // Windows ends the host's programs together with the host.
  if (isWindows) return undefined;
  // Node's pipes are sockets, so bash would take itself for a remote shell and run .bashrc. `--norc` prevents that.
  const guard = spawn("bash", ["--norc", "-c", GUARD], {
    detached: true,
    stdio: ["pipe", "ignore", "ignore"],
  });
  const pipe = guard.stdin as Socket | undefined;
  const gone = () => {
    if (input === pipe) input = undefined;
  };
  guard.on("error", gone).once("exit", gone).unref();
  pipe?.on("error", () => {}).unref();
  for (const [pid, ending] of watched) pipe?.write(`${ending} ${pid}\n`);
  return pipe;
}

function restIfIdle(): void {
  clearTimeout(resting);
  if (watched.size) return;
  resting = setTimeout(() => {
    input?.end();
    input = undefined;
  }, RESTS_MS).unref();
}

/** Starts the guard early, so that a chat's first command needn't wait for it. */
export function prepareGuard(): void {
  input ??= startGuard();
  restIfIdle();
}

/**
 * Makes sure that a program ends when the host ends, even after a crash. The program must be started `detached`. Call
 * `unguard` once the program has ended.
 */
export function guarded<Program extends { pid?: number }>(
  program: Program,
  ending: Ending = "prompt",
): Program {
  const { pid } = program;
  if (!pid) return program;
  input ??= startGuard();
  input?.write(`${ending} ${pid}\n`);
  watched.set(pid, ending);
  restIfIdle();
  return program;
}

/** Returns a version of `spawn` whose programs end when the host ends. Call `unguard` once a program has ended. */
const startWith = (ending: Ending) =>
  ((command: string, args: string[], options: SpawnOptions) =>
    guarded(spawn(command, args, { ...options, detached: !isWindows }), ending)) as typeof spawn;
export const startGuarded = startWith("prompt");
export const startPatiently = startWith("patient");

export function unguard({ pid }: { pid?: number }): void {
  if (!pid || !watched.delete(pid)) return;
  input?.write(`ended ${pid}\n`);
  restIfIdle();
}
