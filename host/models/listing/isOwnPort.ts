import { readFile } from "node:fs/promises";

/** One for each family of addresses: a name such as localhost leads to both. */
const TABLES = ["/proc/net/tcp", "/proc/net/tcp6"];
const LISTENS = "0A";

/**
 * Whether everything that listens on this port runs under the user's account. Any account of the machine can take a
 * free port. Only Linux tells whose it is; elsewhere the answer is no.
 */
export async function isOwnPort(port: number): Promise<boolean> {
  const tables = await Promise.all(TABLES.map((path) => readFile(path, "utf8").catch(() => "")));
  const hexPort = port.toString(16).toUpperCase().padStart(4, "0");
  const owners = tables.flatMap((table) =>
    table.split("\n").flatMap((line) => {
      const [, local, , state, , , , owner] = line.trim().split(/\s+/);
      return state === LISTENS && local.endsWith(`:${hexPort}`) ? [Number(owner)] : [];
    }),
  );
  return owners.length > 0 && owners.every((owner) => owner === process.getuid?.());
}
