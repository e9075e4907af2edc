import { isLoopbackURL } from "../network/leadsToThisMachine";

/**
 * Returns where a request to a model provider goes. For tests, VANTRE_PROVIDER_HOSTS can redirect hosts, as in
 * "api.example.com=http://127.0.0.1:4000". The host "*" stands for all hosts except this machine.
 */
export function providerAddress(address: string, rules = process.env.VANTRE_PROVIDER_HOSTS): URL {
  const url = new URL(address);
  for (const rule of rules?.split(",") ?? []) {
    const [host, target] = rule.trim().split("=");
    if (target && (host === url.host || (host === "*" && !isLoopbackURL(url))))
      return new URL(url.pathname + url.search, target);
  }
  return url;
}
