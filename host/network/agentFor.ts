import http from "node:http";
import https from "node:https";
import { hostText } from "../../contract";

/**
 * After a request, its connection stays open for a minute. A chat's next request to its model often comes soon, and can
 * then use the same connection.
 */
const KEPT = { keepAlive: true, timeout: 60_000 };
const agents = new Map<string, { agent: Promise<http.Agent>; usedAt: number }>();

/**
 * Returns the HTTP agent for a request to `url`. An HTTP agent opens connections, if necessary through the proxy, and
 * keeps them open for later requests.
 */
export function agentFor(url: URL, proxy: string): Promise<http.Agent> {
  const key = `${url.protocol} ${proxy}`;
  const kept = agents.get(key);
  const usedAt = Date.now();
  // The computer may have slept since the last request. Then the open connections are dead, though their own timeout
  // hasn't ended yet, and a request over one of them would never be answered.
  const isFresh = kept && usedAt - kept.usedAt < KEPT.timeout;
  const agent = isFresh ? kept.agent : createAgent(proxy, url.protocol === "https:");
  agents.set(key, { agent, usedAt });
  return agent;
}

async function createAgent(proxy: string, isSecure: boolean): Promise<http.Agent> {
  if (!proxy) return new (isSecure ? https : http).Agent(KEPT);
  if (!URL.canParse(proxy)) throw new Error(hostText("proxyAddressOdd"));
  if (/^socks/i.test(proxy)) return new (await import("socks-proxy-agent")).SocksProxyAgent(proxy, KEPT);
  return isSecure
    ? new (await import("https-proxy-agent")).HttpsProxyAgent(proxy, KEPT)
    : new (await import("http-proxy-agent")).HttpProxyAgent(proxy);
}
