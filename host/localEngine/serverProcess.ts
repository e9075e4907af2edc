import { type AddressInfo, createServer } from "node:net";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import { hostFetch } from "../network/hostFetch";
import { isForeign } from "../network/ownerOf";
import { startGuarded, unguard } from "../system/processGuard";
import { signalGroup } from "../system/signalGroup";
import { runToEnd } from "../system/spawn";
import { userEnvironment } from "../system/userEnvironment";
import { CONTEXT_SIZE } from "./catalogue";

const KEPT_LINES = 50;
const LONGEST_LINE = 1000;
const HEALTH_EVERY_MS = 150;
const TIME_TO_END_MS = 3000;

export function freePort(): Promise<number> {
  const probe = createServer();
  return new Promise((resolve, reject) =>
    probe.once("error", reject).listen(0, "127.0.0.1", () => {
      const { port } = probe.address() as AddressInfo;
      probe.close(() => resolve(port));
    }),
  );
}

/**
 * Returns the arguments for `llama-server`, which runs the model. Don't add `--alias`: the server would no
 * longer name the model by the path of its file, and Vantre's windows recognize the model by this path.
 */
export async function serverFlags(program: string, model: string, port: number, signal: AbortSignal) {
  // Some versions print their help and then exit with an error.
  const { stdout, stderr } = await runToEnd(program, ["--help"], { signal }).catch((error) => error);
  const help = `${stdout}${stderr}`;
  return [
    ...[
      "-m",
      model,
      "--host",
      "127.0.0.1",
      "--port",
      `${port}`,
      "-c",
      `${CONTEXT_SIZE}`,
      "-np",
      "1",
      "--jinja",
    ],
    // Without `--cors-origins`, any web page could read the engine's answers. Older versions don't know the flag and
    // would refuse to start.
    ...(help.includes("--cors-origins") ? ["--cors-origins", "localhost"] : []),
  ];
}

export interface ServerProcess {
  /** resolves to true when the model is loaded, and to false if the server ended before that */
  isUp: Promise<boolean>;
  /** resolves when the server has ended, with the reason as a text */
  ended: Promise<string>;
  logTail: string[];
}

/**
 * Starts the server that runs the model. It's ended when `signal` aborts, and also when the host ends for any reason.
 */
export function startServer(
  { program, flags, port }: { program: string; flags: string[]; port: number },
  signal: AbortSignal,
): ServerProcess {
  const child = startGuarded(program, flags, {
    env: userEnvironment(),
    stdio: ["ignore", "pipe", "pipe"],
  });
  const logTail: string[] = [];
  for (const input of [child.stdout, child.stderr])
    createInterface({ input }).on("line", (line) => {
      if (logTail.push(line.slice(0, LONGEST_LINE)) > KEPT_LINES) logTail.shift();
    });

  // The whole process group gets the signal, since the program may be a script that starts the server.
  const kill = (how: NodeJS.Signals) => signalGroup(child, how);
  let force: NodeJS.Timeout | undefined;
  const end = () => {
    kill("SIGTERM");
    force = setTimeout(kill, TIME_TO_END_MS, "SIGKILL");
  };
  signal.addEventListener("abort", end);
  child.once("exit", () => kill("SIGKILL"));

  const over = new AbortController();
  const ended = new Promise<string>((resolve) => {
    child.on("error", ({ message }) => resolve(message));
    child.once("close", (code, bySignal) => resolve(bySignal ? `signal ${bySignal}` : `exit code ${code}`));
  }).finally(() => {
    over.abort();
    clearTimeout(force);
    signal.removeEventListener("abort", end);
    unguard(child);
  });
  return { isUp: waitForHealth(port, over.signal), ended, logTail };
}

/** Waits until the model is loaded, without a time limit: that can take minutes, and the user can cancel. */
async function waitForHealth(port: number, signal: AbortSignal): Promise<boolean> {
  while (!signal.aborted) {
    const response = await hostFetch(`http://127.0.0.1:${port}/health`, { signal }).catch(() => null);
    await response?.arrayBuffer().catch(() => {});
    // Another user of this machine may have started a server on this port first, which doesn't count.
    if (response?.status === 200 && !(await isForeign(port))) return !signal.aborted;
    await sleep(HEALTH_EVERY_MS, undefined, { signal }).catch(() => {});
  }
  return false;
}
