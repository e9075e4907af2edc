interface Cookie {
  domain: string;
}

const domainOf = (host: string) => host.split(".").slice(-2).join(".");
const hostOf = (url: string): string => (/^https?:/.test(url) ? new URL(url).hostname : "");

/** Whether two hosts are the same, or one is a subdomain of the other. */
const areKin = (one: string, other: string): boolean =>
  one === other || one.endsWith(`.${other}`) || other.endsWith(`.${one}`);

export type SignIns = ReturnType<typeof createSignIns>;

/**
 * Agents must ask before they open a page on which the user is signed in. This finds out where the user may be signed
 * in: on all sites that have stored cookies, except those that only agents have visited.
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
    /**
     * Whether the user may be signed in at `url`. Call this before an agent's page loads `url`. Afterwards, the cookies
     * of the agent's own visit would be taken for the user's.
     */
    knowUser,
    /**
     * An agent's page was opened at `opened` and is now about to load `url`. Returns whether that is another site, at
     * which the user may be signed in.
     */
    leadsToSignedInSite: async (opened: string, url: string): Promise<boolean> =>
      !areKin(hostOf(opened), hostOf(url)) && knowUser(url),
    noteUserVisit(url: string): void {
      const domain = domainOf(hostOf(url));
      for (const host of agentsOnly) if (domainOf(host) === domain) agentsOnly.delete(host);
    },
  };
}
