/**
 * Each task of the benchmark ("instance") comes with a repository. An agent works in a copy of it, the checkout. There
 * the agent could change git's settings so that git starts any program. So git runs in the checkout only inside a
 * container.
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

/** Returns the arguments that follow the container's name in `docker create`. The container will run `script`. */
export const scriptIn = (image: string, script: string, options: string[] = []): string[] => [
  ...[...PLATFORM, ...options, "-w", "/app", "--entrypoint", "/bin/bash"],
  ...[image, "-c", script],
];

export const hasImage = ({ image }: Instance): Promise<boolean> =>
  assertImage(image).then(Boolean, () => false);

export async function pullImage(instance: Instance, call: ProgramCall): Promise<void> {
  if (!(await hasImage(instance))) await docker(["pull", ...PLATFORM, instance.image], call);
}

/**
 * Copies the repository out of the image as a single commit, and returns the commit's id. The repository's own history
 * isn't copied, since the agent could find the solution in it.
 */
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

/**
 * Starts the container in which the agent's commands run. It has no network, so that the agent can't download the
 * published solution.
 */
export async function startSandbox({ image }: Instance, name: string, workDir: string): Promise<void> {
  const mount = `type=bind,"source=${workDir.replaceAll('"', '""')}",target=/app`;
  const create = scriptIn(image, "sleep infinity", ["--network", "none", "--mount", mount]);
  await createContainer(name, create);
  await wakeSandbox(name);
  await docker(execIn(name, TRUST_CHECKOUT), { timeoutMs: STEP_MS });
}

/** Starts the container again if it was stopped, which happens when Docker is restarted. */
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
  // The patch is collected while it's printed, since `docker` only returns the last part of a long output.
  await docker(execIn(name, script), {
    timeoutMs: STEP_MS,
    onOutput: (text, stream) => stream === "stdout" && parts.push(text),
  });
  return Buffer.from(parts.join(""), "base64");
}
