import { readFile } from "node:fs/promises";

/** Linux's lists of connections, for IPv4 and IPv6. Both are read, since localhost can mean either. */
const TABLES = ["/proc/net/tcp", "/proc/net/tcp6"];
const LISTENS = "0A";
const NO_SINGLE_ONE = -1;

/** Returns the user ids of the programs that listen on this port, or undefined on systems other than Linux. */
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

/**
 * Returns the user id of the program that listens on the port. Returns `NO_SINGLE_ONE` if there is no such program, or
 * if there are several that belong to different users.
 */
export async function ownerOf(port: number): Promise<number | undefined> {
  const owners = await ownersOf(port);
  return owners?.length === 1 ? owners[0] : owners && NO_SINGLE_ONE;
}

/** Whether this is the user's id. The id of root counts too, since the ports of containers belong to root. */
const isUsers = (owner: number): boolean => owner === 0 || owner === process.getuid?.();

/**
 * Returns whether the program that has just answered at this port may belong to another user. This is also true if
 * nobody listens there any more, since nobody can tell then whose program it was.
 */
export async function isForeign(port: number): Promise<boolean> {
  const owner = await ownerOf(port);
  return owner !== undefined && !isUsers(owner);
}

/**
 * `known` is the id of the account that listened on this port before. Returns whether somebody else does now: neither
 * that account nor the user.
 */
export async function isTakenFrom(known: number, port: number): Promise<boolean> {
  const owners = (await ownersOf(port)) ?? [];
  return owners.some((owner) => owner !== known && !isUsers(owner));
}
