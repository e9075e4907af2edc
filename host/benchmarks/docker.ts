import { spawn } from "node:child_process";
import type { DockerStatus } from "../../contract";
import { findBash } from "../system/findBash";
import { userEnvironment } from "../system/userEnvironment";
import { type ProgramCall, type ProgramEnd, runProgram } from "./runProgram";

/** Docker itself failed. That says nothing about the model's work. */
export class DockerError extends Error {}

const QUICK_MS = 60_000;

/** Answers however the command ended. */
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
    // The client tells its own version, and fails when no engine answers.
    if (end.exitCode === 0) return { available: true, running: true, version };
    return { available: true, running: false, version, error: "is not running" };
  } catch {
    return { available: false, running: false };
  }
}

export const assertImage = (image: string): Promise<unknown> =>
  docker(["image", "inspect", "--format", "{{.Id}}", image], { timeoutMs: QUICK_MS });

/** By container: lets its guard go. */
const guards = new Map<string, () => void>();

/** Ending the client would leave the container running. */
export async function removeContainer(name: string): Promise<void> {
  await tryDocker(["rm", "-f", name], { timeoutMs: QUICK_MS }).catch(() => {});
  guards.get(name)?.();
  guards.delete(name);
}

/**
 * A container outlives a host that is killed, and an endless loop in it would run for ever. So a shell waits
 * for a line from the host, and removes the container when its input ends without one.
 */
export async function createContainer(name: string, create: string[]): Promise<void> {
  const guard = spawn(findBash() ?? "bash", ["--norc", "-c", 'read -r || docker rm -f "$0"', name], {
    detached: true,
    windowsHide: true,
    stdio: ["pipe", "ignore", "ignore"],
    env: userEnvironment(),
  });
  guard.on("error", () => {}).unref();
  guard.stdin.on("error", () => {});
  guards.set(name, () => guard.stdin.end("\n"));
  await docker(["create", "--name", name, ...create], { timeoutMs: QUICK_MS });
}

/** Makes a container for the length of `work`. `create` is what follows the name: options, image and command. */
export async function withContainer<T>(name: string, create: string[], work: () => Promise<T>): Promise<T> {
  // A machine that lost its power may have left one of this name.
  await removeContainer(name);
  try {
    await createContainer(name, create);
    return await work();
  } finally {
    await removeContainer(name);
  }
}

/** Runs a container's command to its end. The exit code is that command's, never the client's own. */
export async function runContainer(name: string, call: ProgramCall): Promise<ProgramEnd> {
  const end = await tryDocker(["start", "-a", name], call);
  if (end.timedOut) return end;
  const format = "{{.State.Status}} {{.State.ExitCode}}";
  const state = await docker(["inspect", "--format", format, name], { timeoutMs: QUICK_MS });
  const [status, code] = state.trim().split(" ");
  if (status !== "exited")
    throw new DockerError(`The container didn't run: ${end.stderr.trim().slice(-1000)}`);
  return { ...end, exitCode: Number(code) };
}
