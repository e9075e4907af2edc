import { randomUUID } from "node:crypto";
import { setTimeout } from "node:timers/promises";
import type { DockerStatus } from "../../contract";
import { findBash } from "../system/findBash";
import { spawn } from "../system/spawn";
import { userEnvironment } from "../system/userEnvironment";
import { type ProgramCall, type ProgramEnd, runProgram } from "./runProgram";

/** A failure of Docker itself, which says nothing about the model's work. */
export class DockerError extends Error {}

class DiskFull extends DockerError {
  override message = "The disk on which Docker keeps its containers is full.";
}

const DISK_FULL = 87;

/**
 * Lines for a container's script. If the disk is full, they end the script with the exit code `DISK_FULL`. An
 * error message in the output would prove nothing, since the tested program can print it too.
 */
export const ASK_DISK = `read -r _ _ _ free _ < <(df -Pk / | tail -n 1)
[ "\${free:-99999}" -ge 50000 ] || exit ${DISK_FULL}`;

const QUICK_MS = 60_000;

/** Runs a Docker command. If the command fails, this still returns its output and exit code. */
export const tryDocker = (args: string[], call?: ProgramCall): Promise<ProgramEnd> =>
  runProgram("docker", args, call).catch((error: NodeJS.ErrnoException) => {
    if (call?.signal?.aborted) throw error;
    throw new DockerError(error.code === "ENOENT" ? "Docker is not installed." : error.message);
  });

export async function docker(args: string[], call?: ProgramCall): Promise<string> {
  const { exitCode, stdout, stderr, timedOut } = await tryDocker(args, call);
  if (exitCode === 0) return stdout;
  throw new DockerError(`docker ${args[0]}: ${timedOut ? "no answer" : stderr.trim().slice(-1000)}`);
}

export async function checkDocker(): Promise<DockerStatus> {
  try {
    const format = "{{.Client.Version}}";
    const end = await tryDocker(["version", "--format", format], { timeoutMs: 15_000 });
    const version = end.stdout.trim() || undefined;
    // Docker's client prints its own version even if it fails because no Docker engine is running.
    if (end.exitCode === 0) return { available: true, running: true, version };
    return { available: true, running: false, version, error: "is not running" };
  } catch {
    return { available: false, running: false };
  }
}

export const assertImage = (image: string): Promise<unknown> =>
  docker(["image", "inspect", "--format", "{{.Id}}", image], { timeoutMs: QUICK_MS });

const GIB = 2 ** 30;

async function limits(): Promise<string[]> {
  const { stdout } = await tryDocker(["info", "--format", "{{.MemTotal}}"], { timeoutMs: QUICK_MS });
  const memory = String(Math.min(Math.floor(Number(stdout) / 2) || Infinity, 8 * GIB));
  return [
    ...["--memory", memory, "--memory-swap", memory, "--pids-limit", "1024"],
    ...["--ulimit", `fsize=${4 * GIB}`],
    // Docker would also write the output to a log, which could fill the disk. The log isn't needed, since the output is
    // read while the container runs.
    ...["--log-driver", "none"],
  ];
}

/**
 * Each container has a guard, which is a process that runs the script `GUARD`. This maps the container's name
 * to a function that ends the guard. If the function gets `false`, the guard first removes the container.
 */
const guards = new Map<string, (isRemoved: boolean) => void>();

/** Ends and removes a container. Ending only the `docker` command wouldn't end the container. */
export async function removeContainer(name: string): Promise<void> {
  const end = await tryDocker(["rm", "-f", name], { timeoutMs: QUICK_MS }).catch(() => null);
  guards.get(name)?.(end?.exitCode === 0 || /No such container/i.test(end?.stderr ?? ""));
  guards.delete(name);
}

/**
 * A script that removes a container if the host is killed. The script learns of that because its input then ends
 * without a line.
 */
const GUARD = `read -r && exit
for ((i = 0; i < 8640; i++)); do
  ids=$(docker ps -aq --filter "label=$0") && { [ -z "$ids" ] || docker rm -f $ids; } && exit
  sleep 10
done`;

export async function createContainer(name: string, create: string[]): Promise<void> {
  const given = await limits();
  const label = `vantre=${randomUUID()}`;
  const bash = findBash();
  if (bash) {
    const guard = spawn(bash, ["--norc", "-c", GUARD, label], {
      detached: true,
      windowsHide: true,
      stdio: ["pipe", "ignore", "ignore"],
      env: userEnvironment(),
    });
    guard.on("error", () => {}).unref();
    guard.stdin.on("error", () => {});
    guards.set(name, (isRemoved) => guard.stdin.end(isRemoved ? "\n" : ""));
  }
  await docker(["create", "--name", name, "--label", label, ...given, ...create], { timeoutMs: QUICK_MS });
}

/** `create` holds the arguments for `docker create`. */
export async function withContainer<T>(name: string, create: string[], work: () => Promise<T>): Promise<T> {
  // After a power cut, an old container with this name may still exist.
  await removeContainer(name);
  try {
    await createContainer(name, create);
    return await work();
  } finally {
    await removeContainer(name);
  }
}

const MEASURE_MS = 5000;

/** Ends the container as soon as it has written more than `most` bytes to its disk. Returns true in that case. */
async function watchDisk(name: string, most: number, signal: AbortSignal): Promise<boolean> {
  for (;;) {
    await setTimeout(MEASURE_MS, undefined, { signal, ref: false });
    const format = ["--format", "{{.SizeRw}}", name, "--size"];
    const { stdout } = await tryDocker(["inspect", ...format], { timeoutMs: QUICK_MS, signal });
    if (Number(stdout) <= most || !Number(stdout)) continue;
    await tryDocker(["kill", name], { timeoutMs: QUICK_MS });
    return true;
  }
}

export interface ContainerEnd extends ProgramEnd {
  wroteTooMuch: boolean;
}

/** Runs a container's command. If the command ends by itself, `exitCode` is its own exit code, not that of `docker`. */
export async function runContainer(
  name: string,
  { mostDisk, ...call }: ProgramCall & { mostDisk: number },
): Promise<ContainerEnd> {
  const ended = new AbortController();
  const watch = watchDisk(name, mostDisk, ended.signal).catch(() => false);
  const end = await tryDocker(["start", "-a", name], call).finally(() => ended.abort());
  const wroteTooMuch = await watch;
  if (end.timedOut || wroteTooMuch) return { ...end, wroteTooMuch };
  const format = "{{.State.Status}} {{.State.ExitCode}}";
  const state = await docker(["inspect", "--format", format, name], { timeoutMs: QUICK_MS });
  const [status, code] = state.trim().split(" ");
  if (status !== "exited")
    throw new DockerError(`The container didn't run: ${end.stderr.trim().slice(-1000)}`);
  if (Number(code) === DISK_FULL) throw new DiskFull();
  return { ...end, exitCode: Number(code), wroteTooMuch };
}
