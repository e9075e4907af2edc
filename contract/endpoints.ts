import { defaultSchemeForHost } from "./addressInput";

/** Adds a missing scheme. Only servers on the user's own network get "http", since requests carry the API key. */
export function normalizeEndpointUrl(text: string): string {
  const address = text.trim().replace(/\/+$/, "");
  if (!address || /^https?:\/\//i.test(address)) return address;
  const { hostname = "", port = "" } = URL.canParse(`http://${address}`) ? new URL(`http://${address}`) : {};
  return `${defaultSchemeForHost(hostname, port !== "")}://${address}`;
}

const API_PATH = /\/(?:model\/info|models|chat\/completions|completions|messages|responses|embeddings)$/i;

/** The base addresses that an endpoint can mean, the likeliest first. Users leave out "/v1" or enter a whole path. */
export function modelInfoUrlCandidates(endpoint: string): string[] {
  const base = normalizeEndpointUrl(endpoint)
    .replace(/[?#].*$/s, "")
    .replace(/\/+$/, "")
    .replace(API_PATH, "");
  if (!base || /^v\d+$/i.test(lastSegment(base))) return [base];
  return [`${base}/v1`, base, `${base}/v2`, `${base}/v3`, `${base}/v4`];
}

function lastSegment(address: string): string {
  const path = URL.canParse(address) ? new URL(address).pathname : address;
  return path.split("/").filter(Boolean).at(-1) ?? "";
}

const LOCAL_HOSTS = ["localhost", "127.0.0.1", "0.0.0.0", "::1", "[::1]"];

/** Whether an address is on the user's own machine. */
export function isLocalEndpoint(address: string | undefined): boolean {
  const text = address?.trim();
  if (!text) return false;
  const url = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `http://${text}`;
  if (!URL.canParse(url)) return false;
  const host = new URL(url).hostname.toLowerCase();
  return LOCAL_HOSTS.includes(host) || /^127(?:\.\d{1,3}){3}$/.test(host);
}
