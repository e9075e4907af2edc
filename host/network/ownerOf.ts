import { readFile } from "node:fs/promises";

/** One for each family of addresses: a name such as localhost leads to both. */
const TABLES = ["/proc/net/tcp", "/proc/net/tcp6"];
const LISTENS = "0A";
const NO_SINGLE_ONE = -1;

/**
 * The account under which everything runs that listens on this port; any account of the machine can take a free one.
 * Nothing where the system doesn't tell, as on all but Linux.
 */
export async function ownerOf(port: number): Promise<number | undefined> {
  const tables = await Promise.all(TABLES.map((path) => readFile(path, "utf8").catch(() => "")));
  if (!tables.some(Boolean)) return undefined;
  const hexPort = port.toString(16).toUpperCase().padStart(4, "0");
  const owners = tables.flatMap((table) =>
    table.split("\n").flatMap((line) => {
      const [, local, , state, , , , owner] = line.trim().split(/\s+/);
      return state === LISTENS && local.endsWith(`:${hexPort}`) ? [Number(owner)] : [];
    }),
  );
  return new Set(owners).size === 1 ? owners[0] : NO_SINGLE_ONE;
}

/** Whether another account has the port. The system's own counts as the user's, since containers listen under it. */
export async function isForeign(port: number): Promise<boolean> {
  const owner = await ownerOf(port);
  return owner !== undefined && owner !== 0 && owner !== process.getuid?.();
}
