import { readFile } from "node:fs/promises";

/** Linux's lists of connections, for IPv4 and IPv6. Both are needed, as localhost can mean either. */
const TABLES = ["/proc/net/tcp", "/proc/net/tcp6"];
const LISTENS = "0A";
const NO_SINGLE_ONE = -1;

/**
 * The accounts of the programs that listen on this port. Nothing where the system doesn't tell, as on all but
 * Linux.
 */
async function ownersOf(port: number): Promise<number[] | undefined> {
  const tables = await Promise.all(TABLES.map((path) => readFile(path, "utf8").catch(() => "")));
  if (!tables.some(Boolean)) return undefined;
  const hexPort = port.toString(16).toUpperCase().padStart(4, "0");
  const owners = tables.flatMap((table) =>
    table.split("\n").flatMap((line) => {
      const [, local, , state, , , , owner] = line.trim().split(/\s+/);
      return state === LISTENS && local.endsWith(`:${hexPort}`) ? [Number(owner)] : [];
    }),
  );
  return [...new Set(owners)];
}

/** The account that has the port, or `NO_SINGLE_ONE` when none or several have it. */
export async function ownerOf(port: number): Promise<number | undefined> {
  const owners = await ownersOf(port);
  return owners?.length === 1 ? owners[0] : owners && NO_SINGLE_ONE;
}

/** The system's own account counts as the user's, since containers listen under it. */
const isUsers = (owner: number): boolean => owner === 0 || owner === process.getuid?.();

/** Whether another account has the port, or no single one does. */
export async function isForeign(port: number): Promise<boolean> {
  const owner = await ownerOf(port);
  return owner !== undefined && !isUsers(owner);
}

/** Whether any account but the user's and the known one has the port. */
export async function isTakenFrom(known: number, port: number): Promise<boolean> {
  const owners = (await ownersOf(port)) ?? [];
  return owners.some((owner) => owner !== known && !isUsers(owner));
}
