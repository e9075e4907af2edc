import { lookup } from "node:dns/promises";
import { hostname as machineName, networkInterfaces } from "node:os";
import { setTimeout as sleep } from "node:timers/promises";

const LOOKUP_MS = 1000;

/** The host without the brackets of an IPv6 address or a name's closing dot. An IPv4 address is written as one. */
export const bareHost = ({ hostname }: URL): string =>
  hostname.replace(/^\[|[\].]$/g, "").replace(/^::ffff:(\w+):(\w+)$/, (_all, ...halves: string[]) =>
    halves
      .slice(0, 2)
      .flatMap((half) => [Number.parseInt(half, 16) >> 8, Number.parseInt(half, 16) & 255])
      .join("."),
  );

export const isThisMachine = (url: URL): boolean =>
  /^((.+\.)?localhost|127(\.\d+){3}|0\.0\.0\.0|::1?)$/.test(bareHost(url));

/**
 * Whether a host is an IP address. This is enough for hosts that come from a URL or a look-up, and Node's own check
 * would hold the loop for some milliseconds when it's first used.
 */
const isNumber = (host: string): boolean => /:|^\d+(\.\d+){3}$/.test(host);

export const isOwnAddress = (host: string): boolean =>
  isNumber(host)
    ? Object.values(networkInterfaces()).some((own) => own?.some(({ address }) => address === host))
    : host === machineName().toLowerCase();

/** Whether the address itself names this machine. */
export const namesThisMachine = (url: URL): boolean => isThisMachine(url) || isOwnAddress(bareHost(url));

/**
 * Whether a server of this machine answers there. This looks the name up, of which the name's owner hears, who can be
 * anybody. So a chat that needs consent must have it before.
 */
export async function leadsToThisMachine(url: URL): Promise<boolean> {
  const host = bareHost(url);
  if (namesThisMachine(url)) return true;
  if (isNumber(host)) return false;
  // Behind a proxy, a look-up may get no answer at all.
  const found = await Promise.race([
    lookup(host, { all: true }).catch(() => []),
    sleep(LOOKUP_MS, [], { ref: false }),
  ]);
  return found.some(
    ({ address, family }) =>
      isOwnAddress(address) || isThisMachine(new URL(`http://${family === 6 ? `[${address}]` : address}`)),
  );
}
