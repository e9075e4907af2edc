/** How the browser understands a typed address or the target of a link. */
export type AddressInput =
  { kind: "url"; url: string } | { kind: "search"; query: string } | { kind: "blocked"; reason: string };

const ALLOWED_BROWSER_SCHEMES = ["http", "https", "vantre-file"];
/**
 * Listed by name because a colon alone proves no scheme: in `nas:8080` it precedes a port.
 */
const REFUSED_SCHEME =
  /^(?:javascript|data|vbscript|mailto|tel|sms|about|blob|view-source|chrome|chrome-extension|devtools|ws|wss|ftp|file):/i;
const LOOPBACK = /^(?:localhost|::1|127(?:\.\d+){1,3})$/;
const PRIVATE_ADDRESS = /^(?:10\.\d+|192\.168|172\.(?:1[6-9]|2\d|3[01])|169\.254)\.\d+\.\d+$/;

const blocked = (reason: string): AddressInput => ({ kind: "blocked", reason });
/**
 * Needs a colon in `text`, which both conditions of the caller guarantee.
 */
const refuseScheme = (text: string) =>
  blocked(`scheme_not_allowed: ${text.slice(0, text.indexOf(":")).toLowerCase()}`);

export function classifyAddressInput(input: string): AddressInput {
  const text = input.trim();
  if (!text) return blocked("empty");
  const scheme = text.match(/^([a-z][a-z\d+-]*):\/\//i)?.[1].toLowerCase();
  if (scheme && ALLOWED_BROWSER_SCHEMES.includes(scheme)) return { kind: "url", url: text };
  if (scheme || REFUSED_SCHEME.test(text)) return refuseScheme(text);
  const rest = text.replace(/^\/\//, "");
  if (!rest) return blocked("empty_authority");
  // A bare `localhost` has no dot, colon or slash, so the test below would make it a search. `::1`
  // needs brackets to be a host in a URL.
  if (LOOPBACK.test(rest)) return { kind: "url", url: `http://${rest === "::1" ? "[::1]" : rest}` };
  // Words such as `weather` are searched for, and so is `is 3.5 enough`, since a space can't stand
  // in a host.
  const url = /[.:/]/.test(rest) && URL.canParse(`http://${rest}`) ? new URL(`http://${rest}`) : null;
  if (!url?.hostname) return { kind: "search", query: text };
  return { kind: "url", url: `${defaultSchemeForHost(url.hostname, url.port !== "")}://${rest}` };
}

/**
 * `URL.hostname` keeps the brackets of an IPv6 address, so they're removed before the comparison.
 */
export const isLoopbackHost = (host: string): boolean =>
  LOOPBACK.test(host.toLowerCase().replace(/^\[|\]$/g, ""));

/** Returns "http" for machines on the user's own network, since few of them offer an encrypted connection. */
export function defaultSchemeForHost(hostName: string, hasPort: boolean): "http" | "https" {
  const host = hostName.toLowerCase();
  const isNear =
    isLoopbackHost(host) ||
    host === "0.0.0.0" ||
    /\.(?:local(?:host)?|lan|internal|home\.arpa)$/.test(host) ||
    PRIVATE_ADDRESS.test(host) ||
    /^\[?(?:fe80|f[cd]..):/.test(host);
  // A port counts only for a name without dots: `nas:8080` gets http, `example.org:8080` https.
  return isNear || (hasPort && !host.includes(".")) ? "http" : "https";
}
