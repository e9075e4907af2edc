interface Cookie {
  domain: string;
}

const namesOf = (host: string) => host.split(".").slice(-2).join(".");
const hostOf = (url: string): string => (/^https?:/.test(url) ? new URL(url).hostname : "");

/** Whether one of the hosts belongs to the other, as `www.` does to the name behind it. */
const areKin = (one: string, other: string): boolean =>
  one === other || one.endsWith(`.${other}`) || other.endsWith(`.${one}`);

export type SignIns = ReturnType<typeof createSignIns>;

/**
 * Where the user may be signed in: on sites that have stored something in the browser. What a site stored when only
 * agents had come to it doesn't count.
 */
export function createSignIns(cookies: () => Promise<Cookie[]>) {
  const agentsOnly = new Set<string>();

  async function knowUser(url: string): Promise<boolean> {
    const host = hostOf(url);
    if (!host || agentsOnly.has(host)) return false;
    const isKnown = (await cookies()).some(({ domain }) =>
      domain.startsWith(".") ? `.${host}`.endsWith(domain) : host === domain,
    );
    if (!isKnown) agentsOnly.add(host);
    return isKnown;
  }

  return {
    /** Asked before an agent's page goes there. */
    knowUser,
    /** The same for a page that goes on by itself, from the address for which it was opened. */
    leadToUser: async (opened: string, url: string): Promise<boolean> =>
      !areKin(hostOf(opened), hostOf(url)) && knowUser(url),
    noteUser(url: string): void {
      const names = namesOf(hostOf(url));
      for (const host of agentsOnly) if (namesOf(host) === names) agentsOnly.delete(host);
    },
  };
}
