interface Cookie {
  domain: string;
}

const domainOf = (host: string) => host.split(".").slice(-2).join(".");
const hostOf = (url: string): string => (/^https?:/.test(url) ? new URL(url).hostname : "");

/** Whether two hosts are the same, or one is a subdomain of the other. */
const areKin = (one: string, other: string): boolean =>
  one === other || one.endsWith(`.${other}`) || other.endsWith(`.${one}`);

export type SignIns = ReturnType<typeof createSignIns>;

/** Tells where the user may be signed in: on sites with stored cookies, unless only agents have visited them. */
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
     * Whether the user may be signed in at `url`. Call this before an agent's page loads it, since cookies from that
     * visit would count as the user's.
     */
    knowUser,
    /** Whether `url` lies on another site than `opened`, and the user may be signed in there. */
    leadsToSignedInSite: async (opened: string, url: string): Promise<boolean> =>
      !areKin(hostOf(opened), hostOf(url)) && knowUser(url),
    noteUserVisit(url: string): void {
      const domain = domainOf(hostOf(url));
      for (const host of agentsOnly) if (domainOf(host) === domain) agentsOnly.delete(host);
    },
  };
}
