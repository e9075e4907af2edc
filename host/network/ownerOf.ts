import { readFile } from "node:fs/promises";
import type { Socket } from "node:net";

/** One for each family of addresses: a name such as localhost leads to both. */
const TABLES = ["/proc/net/tcp", "/proc/net/tcp6"];
const LISTENS = "0A";
const IS_OPEN = "01";
const NO_SINGLE_ONE = -1;

interface Connection {
  local: string;
  remote: string;
  state: string;
  owner: number;
}

/** Nothing where the system doesn't tell, as on all but Linux. */
async function connections(): Promise<Connection[] | undefined> {
  const tables = await Promise.all(TABLES.map((path) => readFile(path, "utf8").catch(() => "")));
  if (!tables.some(Boolean)) return undefined;
  return tables.flatMap((table) =>
    table
      .trim()
      .split("\n")
      .slice(1)
      .map((line) => {
        const [, local, remote, state, , , , owner] = line.trim().split(/\s+/);
        return { local, remote, state, owner: Number(owner) };
      }),
  );
}

const hexOf = (port: number) => port.toString(16).toUpperCase().padStart(4, "0");

/** The accounts under which programs listen on this port; any account of the machine can take a free one. */
async function ownersOf(port: number): Promise<number[] | undefined> {
  const listening = (await connections())?.filter(
    ({ local, state }) => state === LISTENS && local.endsWith(`:${hexOf(port)}`),
  );
  return listening && [...new Set(listening.map(({ owner }) => owner))];
}

/** The one account that has the port. */
export async function ownerOf(port: number): Promise<number | undefined> {
  const owners = await ownersOf(port);
  return owners?.length === 1 ? owners[0] : owners && NO_SINGLE_ONE;
}

/** The system's own account counts as the user's, since containers listen under it. */
const isUsers = (owner: number): boolean => owner === 0 || owner === process.getuid?.();

/** Whether another account has the port. */
export async function isForeign(port: number): Promise<boolean> {
  const owner = await ownerOf(port);
  return owner !== undefined && !isUsers(owner);
}

/** Whether somebody has the port who is neither the user nor this account. */
export async function isTakenFrom(known: number, port: number): Promise<boolean> {
  const owners = (await ownersOf(port)) ?? [];
  return owners.some((owner) => owner !== known && !isUsers(owner));
}

/** Whether this is the port of 127.0.0.1, which the tables write in the processor's order of bytes. */
const isHere = (end: string, port: number) =>
  ["0100007F", "7F000001"].some((address) => end.endsWith(`${address}:${hexOf(port)}`));

/** Nobody else can listen at the very address of this program, so no one can change the answer. */
const tellsClients = (listed: Connection[] | undefined, ownPort: number) =>
  listed?.some(
    ({ local, state, owner }) => state === LISTENS && isHere(local, ownPort) && owner === process.getuid?.(),
  );

/** Whether the system tells which account connects to this program's own port. */
export const knowsClients = async (ownPort: number): Promise<boolean> =>
  tellsClients(await connections(), ownPort) ?? false;

/** Whether a connection to this program's own port is another account's, as far as the system tells. */
export async function isFromOther({ localPort = 0, remotePort = 0 }: Socket): Promise<boolean> {
  const listed = await connections();
  if (!listed || !tellsClients(listed, localPort)) return false;
  return !listed.some(
    ({ local, remote, state, owner }) =>
      state === IS_OPEN &&
      isHere(local, remotePort) &&
      isHere(remote, localPort) &&
      owner === process.getuid?.(),
  );
}
