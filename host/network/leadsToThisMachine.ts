import { lookup } from "node:dns/promises";
import { hostname as machineName, networkInterfaces } from "node:os";
import { setTimeout as sleep } from "node:timers/promises";

const LOOKUP_MS = 1000;

/**
 * Returns a URL's host without IPv6 brackets or a closing dot. An IPv4 address that is written as IPv6 becomes plain
 * IPv4.
 */
export const bareHost = ({ hostname }: URL): string =>
  hostname.replace(/^\[|[\].]$/g, "").replace(/^::ffff:(\w+):(\w+)$/, (_all, ...halves: string[]) =>
    halves
      .slice(0, 2)
      .flatMap((half) => [Number.parseInt(half, 16) >> 8, Number.parseInt(half, 16) & 255])
      .join("."),
  );

export const isLoopbackURL = (url: URL): boolean =>
  /^((.+\.)?localhost|127(\.\d+){3}|0\.0\.0\.0|::1?)$/.test(bareHost(url));

/** Tells IP addresses from host names. Node's own `isIP` isn't used, since its first call takes some milliseconds. */
const isIPAddress = (host: string): boolean => /:|^\d+(\.\d+){3}$/.test(host);

const isOwnAddress = (host: string): boolean =>
  isIPAddress(host)
    ? Object.values(networkInterfaces()).some((own) => own?.some(({ address }) => address === host))
    : host === machineName().toLowerCase();

/** Whether an address leads to this machine, as far as that can be told without a DNS look-up. */
export const namesThisMachine = (url: URL): boolean => isLoopbackURL(url) || isOwnAddress(bareHost(url));

export function isAddressHere(address: string): boolean {
  // IPv6 addresses of the local network may end with the name of an interface, which a URL can't contain.
  const host = address.replace(/%.*/, "");
  return namesThisMachine(new URL(`http://${host.includes(":") ? `[${host}]` : host}`));
}

/**
 * Whether an address leads to this machine. This can cause a DNS look-up, which the owner of the address's domain can
 * see. So if a chat needs the user's consent to reach the address, get the consent first.
 *
 * `false` isn't certain, since the next look-up can give another answer. A request that mustn't reach this machine also
 * needs the option `staysElsewhere` of `hostFetch`.
 */
export async function leadsToThisMachine(url: URL): Promise<boolean> {
  const host = bareHost(url);
  if (namesThisMachine(url)) return true;
  if (isIPAddress(host)) return false;
  // Behind a proxy, a look-up may get no answer at all.
  const found = await Promise.race([
    lookup(host, { all: true }).catch(() => []),
    sleep(LOOKUP_MS, [], { ref: false }),
  ]);
  return found.some(({ address }) => isAddressHere(address));
}
