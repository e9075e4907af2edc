import { mkdir, mkdtemp, realpath } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Duplex } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { answers } from "../../network/socketRequests";
import { startGuarded, unguard } from "../../system/processGuard";
import { type App, removeFolder } from "../appStore";
import { APP_PRELOAD } from "../shippedFiles";
import { maskSecrets } from "./access";

export interface Launch extends Pick<App, "manifest" | "dir" | "dataDir"> {
  readable: string[];
  secrets: Record<string, string>;
  /** called with each message that the server sends with `process.send`; answers go into `channel`, one per line */
  onMessage?(message: unknown, channel: Duplex): void;
}

export interface AppProcess {
  socket: string;
  /** resolves when the server answers, or rejects if it exits or takes too long */
  answered: Promise<void>;
  ended: Promise<void>;
  /** returns `line`, followed by what the server printed last */
  describe(line: string): string;
  stop(): Promise<void>;
}

const START_MS = 20_000;
const LOOK_MS = 10;
const TIME_TO_EXIT_MS = 2000;
const SHOWN_CHARS = 4000;
const MAX_MESSAGE_CHARS = 64 * 1024;
/**
 * The port that the server is told to use. It's never opened, since `preload.cjs` makes the server listen on a socket
 * file instead.
 */
const PORT = "3000";

function permissionFlags(read: string[], write: string[]): string[] {
  const has = (flag: string) => process.allowedNodeEnvironmentFlags.has(flag);
  return [
    has("--permission") ? "--permission" : "--experimental-permission",
    ...(has("--allow-net") ? ["--allow-net"] : []),
    ...(has("--disable-warning") ? ["--disable-warning=ExperimentalWarning"] : []),
    ...[...new Set([...read, ...write])].map((path) => `--allow-fs-read=${path}`),
    ...write.map((path) => `--allow-fs-write=${path}`),
  ];
}

function parse(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    return undefined;
  }
}

/** Starts the server of an app as a Node process of its own. The process may read and write only a few folders. */
export async function startProcess(launch: Launch): Promise<AppProcess> {
  const { manifest, dir, dataDir, secrets } = launch;
  if (manifest.serve.mode !== "node") throw new Error(`${manifest.name} has no server.`);
  const entry = join(dir, manifest.serve.entry);
  await mkdir(dataDir, { recursive: true });
  const privateDir = await realpath(await mkdtemp(join(tmpdir(), "vantre-app-")));
  const socket = process.platform === "win32" ? join("\\\\?\\pipe", privateDir) : join(privateDir, "socket");
  const flags = permissionFlags([dir, APP_PRELOAD, ...launch.readable], [dataDir, privateDir]);
  const child = startGuarded(process.execPath, [...flags, "--require", APP_PRELOAD, entry], {
    cwd: dir,
    stdio: ["ignore", "pipe", "pipe", "pipe"],
    env: {
      ...secrets,
      PORT,
      VANTRE_APP_DATA_DIR: dataDir,
      VANTRE_APP_SOCKET: socket,
      VANTRE_APP_DOMAINS: manifest.detail.networkDomains.join(" "),
    },
  });

  let output = "";
  // More output is kept than is shown. If it were cut where the shown part begins, half a secret could remain there,
  // which couldn't be recognized and hidden.
  const addOutput = (text: string) => {
    output = (output + text).slice(-4 * SHOWN_CHARS);
  };
  for (const stream of [child.stdout, child.stderr]) stream?.setEncoding("utf8").on("data", addOutput);
  child.on("error", (error) => addOutput(`${error.message}\n`));
  const channel = child.stdio[3] as Duplex;
  let begun = "";
  channel.on("error", () => {});
  channel.setEncoding("utf8").on("data", (text: string) => {
    const lines = (begun + text).split("\n");
    begun = lines.pop() ?? "";
    if (begun.length > MAX_MESSAGE_CHARS) {
      addOutput("A message to Vantre was too long.\n");
      return void child.kill("SIGKILL");
    }
    for (const line of lines) launch.onMessage?.(parse(line), channel);
    // Stops reading messages until the app has read its answers, which would pile up otherwise.
    if (channel.writableNeedDrain) channel.pause().once("drain", () => channel.resume());
  });

  let isOver = false;
  const ended = new Promise((resolve) => child.on("close", resolve)).then(() => {
    isOver = true;
    unguard(child);
    return removeFolder(privateDir).catch(() => {});
  });
  const describe = (line: string) =>
    `${line}\nLast output:\n${maskSecrets(output, Object.values(secrets)).slice(-SHOWN_CHARS)}`;

  async function stop(): Promise<void> {
    child.kill();
    const timer = setTimeout(() => child.kill("SIGKILL"), TIME_TO_EXIT_MS);
    await ended;
    clearTimeout(timer);
  }

  async function comeUp(): Promise<void> {
    for (const end = Date.now() + START_MS; Date.now() < end; await wait(LOOK_MS)) {
      if (await answers(socket, Math.max(1, end - Date.now()))) return;
      if (isOver) throw new Error(describe("The app's server exited before it answered."));
    }
    await stop();
    throw new Error(describe("The app's server did not answer within 20 seconds."));
  }

  return { socket, answered: comeUp(), ended, describe, stop };
}
