import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, rm, stat } from "node:fs/promises";
import type { Server } from "node:http";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { createProof } from "./server/hostProof";
import { listenOnOwnPort } from "./server/ownPort";
import { replaceFile } from "./storage/replaceFile";

/** If Vantre already runs, a second start only tells the running host what to open. This is what it tells. */
export interface OpenRequest {
  target?: string;
  openWindow: boolean;
}

interface RunningHost {
  address: string;
  /** the secret with which the host proves that it serves this data folder */
  hostKey: string;
}

/** The folder's inode number, which distinguishes a data folder from a copy of it. */
const identityOf = async (dataDir: string) => (await stat(dataDir, { bigint: true })).ino.toString();

const RETRY_MS = 100;
/** How long a start waits for the data folder. A host that is ending can keep it for up to 5 s. */
const GIVE_UP_MS = 8000;

const runningFile = (dataDir: string) => join(dataDir, "running.json");

/**
 * Makes sure that only one host uses a data folder. If none does, returns the server for a new host. If a host is
 * already running, passes the request to it and returns its address.
 */
export async function takeDataFolder(
  dataDir: string,
  port: number | undefined,
  request: OpenRequest,
): Promise<Server | string> {
  const end = Date.now() + GIVE_UP_MS;
  do {
    const taken = (await passToRunningHost(dataDir, request)) ?? (await listenOnOwnPort(dataDir, port));
    if (taken) return taken;
    // The port can't be used, but no host answers there. Perhaps a host is just starting or ending.
    await wait(RETRY_MS);
  } while (Date.now() < end);
  throw new Error(
    `The port of this data folder is used by another program or reserved by the system. End that program, or choose another port with --port; the windows' layout stays with the old one.`,
  );
}

/**
 * Writes the address of this host into the data folder, where later starts of Vantre find it. The returned function
 * deletes it again.
 */
export async function announce(dataDir: string, host: RunningHost): Promise<() => Promise<void>> {
  const record = { ...host, folder: await identityOf(dataDir) };
  await replaceFile(runningFile(dataDir), JSON.stringify(record), { mode: 0o600 });
  return () => rm(runningFile(dataDir), { force: true });
}

/**
 * A host deletes `running.json` when it ends normally. If the file is still there, the last host was killed, and the
 * browser with Vantre's windows may still be running. `main.ts` then doesn't open a window early.
 */
export const wasKilled = (dataDir: string): boolean => existsSync(runningFile(dataDir));

async function passToRunningHost(dataDir: string, request: OpenRequest): Promise<string | null> {
  let answer: string;
  try {
    const host = JSON.parse(await readFile(runningFile(dataDir), "utf8")) as RunningHost & {
      folder?: string;
    };
    const { address, folder } = host;
    if (folder && folder !== (await identityOf(dataDir))) return null;
    const signal = AbortSignal.timeout(GIVE_UP_MS);
    if (!(await isHostAt(host, signal))) return null;
    const response = await fetch(`${address}open`, { method: "POST", body: JSON.stringify(request), signal });
    answer = await response.text();
    if (response.ok) return answer;
    // The record is from a killed host, and a new host has taken its port. The new host will soon replace the record.
    if (response.status === 403) return null;
  } catch {
    return null;
  }
  throw new Error(`Vantre runs already, but couldn't open this: ${answer}`);
}

/**
 * Whether the host still runs at its address. Another program may have taken the port since, so the question contains
 * no secret.
 */
async function isHostAt({ address, hostKey }: RunningHost, signal: AbortSignal): Promise<boolean> {
  const { origin } = new URL(address);
  const challenge = randomBytes(24).toString("base64url");
  const answer = await fetch(`${origin}/proof?challenge=${challenge}`, { signal });
  return (await answer.text()) === createProof(hostKey, origin)(challenge);
}
