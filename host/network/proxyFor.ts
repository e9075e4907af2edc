import { BlockList, isIP } from "node:net";
import { bareHost, namesThisMachine } from "./leadsToThisMachine";

const variable = (name: string): string =>
  (process.env[name] || process.env[name.toUpperCase()] || "").trim();

/** The proxy for a URL, from environment variables such as `https_proxy` and `no_proxy`; "" for none. */
export function proxyFor(url: URL): string {
  const proxy = variable(`${url.protocol.slice(0, -1)}_proxy`) || variable("all_proxy");
  if (!proxy || namesThisMachine(url)) return "";
  const exempt = variable("no_proxy")
    .toLowerCase()
    .split(/[,;\s]+/);
  if (exempt.some((entry) => entry && covers(entry, url))) return "";
  // Escapes each "%" that isn't part of an escape sequence, since a password may contain it.
  return (proxy.includes("://") ? proxy : `http://${proxy}`).replace(/%(?![0-9a-f]{2})/gi, "%25");
}

/**
 * Whether an entry of `no_proxy` covers the address. An entry is "*", a range of IP addresses, or a name, which also
 * covers its subdomains.
 */
function covers(entry: string, url: URL): boolean {
  const host = bareHost(url);
  const [network, bits] = entry.split("/");
  if (bits && isIP(network)) {
    const family = isIP(network) === 6 ? "ipv6" : "ipv4";
    if (!/^\d+$/.test(bits) || Number(bits) > (family === "ipv6" ? 128 : 32)) return false;
    const range = new BlockList();
    range.addSubnet(network, Number(bits), family);
    return range.check(host, family);
  }
  if (/^(\d+\.)+\*$/.test(entry)) return isIP(host) === 4 && host.startsWith(entry.slice(0, -1));
  const name = entry.replace(/^\*?\.|[[\]]|\.$/g, "");
  const withPort = `${host}:${url.port || (url.protocol === "https:" ? 443 : 80)}`;
  return entry === "*" || [host, withPort].some((own) => own === name || own.endsWith(`.${name}`));
}
