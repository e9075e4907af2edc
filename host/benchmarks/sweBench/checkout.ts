/**
 * Each task ("instance") has a checkout of a repository. Git only runs there in containers, since the agent could
 * change git's settings to start programs.
 */

import { shellQuote } from "../../system/quote";
import {
  assertImage,
  createContainer,
  docker,
  removeContainer,
  runContainer,
  tryDocker,
  withContainer,
} from "../docker";
import type { ProgramCall } from "../runProgram";
import type { Instance } from "./catalogue";

const PLATFORM = ["--platform", "linux/amd64"];
const STEP_MS = 10 * 60_000;
const TRUST_CHECKOUT = "git config --global --add safe.directory /app";

/** The arguments for `docker create` after the container's name. The container will run this script. */
export const scriptIn = (image: string, script: string, options: string[] = []): string[] => [
  ...[...PLATFORM, ...options, "-w", "/app", "--entrypoint", "/bin/bash"],
  ...[image, "-c", script],
];

export const hasImage = ({ image }: Instance): Promise<boolean> =>
  assertImage(image).then(Boolean, () => false);

export async function pullImage(instance: Instance, call: ProgramCall): Promise<void> {
  if (!(await hasImage(instance))) await docker(["pull", ...PLATFORM, instance.image], call);
}

/** Copies the repository out as a single commit, and returns its id. The image's own history contains the fix. */
export function copyCheckout({ image, listed }: Instance, name: string, to: string, signal: AbortSignal) {
  const script = `set -e
git reset -q --hard ${shellQuote(listed.base_commit)} --
git ls-files -z > /tmp/tracked
find . -name .git -prune -exec rm -rf {} +
git init -q
mkdir -p .git/info && echo .vantre/ >> .git/info/exclude
git add -A
xargs -0 git --literal-pathspecs add -f -- < /tmp/tracked || true
git -c user.name=Vantre -c user.email=vantre@localhost commit -q --no-verify -m Start
git rev-parse HEAD`;
  return withContainer(name, scriptIn(image, script), async () => {
    const { exitCode, stdout, output } = await runContainer(name, {
      signal,
      timeoutMs: STEP_MS,
      mostDisk: Infinity,
    });
    if (exitCode !== 0) throw new Error(`The repository couldn't be prepared: ${output.trim().slice(-1000)}`);
    await docker(["cp", `${name}:/app/.`, to], { signal });
    return stdout.trim().split("\n").at(-1) as string;
  });
}

/** Starts the container for the agent's commands. Without a network, they can't download the published fix. */
export async function startSandbox({ image }: Instance, name: string, workDir: string): Promise<void> {
  const mount = `type=bind,"source=${workDir.replaceAll('"', '""')}",target=/app`;
  const create = scriptIn(image, "sleep infinity", ["--network", "none", "--mount", mount]);
  await createContainer(name, create);
  await wakeSandbox(name);
  await docker(execIn(name, TRUST_CHECKOUT), { timeoutMs: STEP_MS });
}

/** Starts the sandbox again if Docker was restarted meanwhile, which stops all containers. */
export const wakeSandbox = (name: string): Promise<string> => docker(["start", name], { timeoutMs: STEP_MS });

export const execIn = (name: string, script: string): string[] => [
  "exec",
  "-w",
  "/app",
  name,
  "/bin/bash",
  "-c",
  script,
];

/** Returns a script that gives all files to the user, since those written in the container belong to root. */
export function giveBackScript(): string {
  const user = process.getuid && `${process.getuid()}:${process.getgid?.()}`;
  return user ? `chown -hR ${user} /app 2>/dev/null` : ":";
}

export async function endSandbox(name: string): Promise<void> {
  await tryDocker(execIn(name, giveBackScript()), { timeoutMs: 60_000 }).catch(() => {});
  await removeContainer(name);
}

/** Returns all differences from the first commit, as bytes, since files can have any encoding. */
export async function readPatch(name: string, firstCommit: string): Promise<Buffer> {
  const script = `set -eo pipefail
export GIT_INDEX_FILE=/tmp/patch-index
git read-tree ${shellQuote(firstCommit)}
# A repository that the agent has made inside can't be added, and is no part of its solution.
nested=()
while IFS= read -r -d '' path; do
  if [[ $path == */ ]]; then nested+=(":(exclude,literal)$path"); fi
done < <(git ls-files -z -o --exclude-standard)
git add -A -- . "\${nested[@]}"
git diff --cached --binary --no-color --no-ext-diff --no-textconv --src-prefix=a/ --dst-prefix=b/ ${shellQuote(firstCommit)} -- . ':(exclude).vantre' | base64`;
  await wakeSandbox(name);
  const parts: string[] = [];
  // Collects the output while it comes, since `docker` returns only the end of a long one.
  await docker(execIn(name, script), {
    timeoutMs: STEP_MS,
    onOutput: (text, stream) => stream === "stdout" && parts.push(text),
  });
  return Buffer.from(parts.join(""), "base64");
}
