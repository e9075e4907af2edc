import http from "node:http";
import https from "node:https";
import { hostText } from "../../contract";

/** Connections stay open for a minute, since a chat's next request to its model often comes soon. */
const KEPT = { keepAlive: true, timeout: 60_000 };
const agents = new Map<string, Promise<http.Agent>>();

export function agentFor(url: URL, proxy: string): Promise<http.Agent> {
  const key = `${url.protocol} ${proxy}`;
  const agent = agents.get(key) ?? createAgent(proxy, url.protocol === "https:");
  agents.set(key, agent);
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
