import { isLoopbackHost, normalizeEndpointUrl } from "../../../contract";

/** Compares addresses of model servers on the user's machine, which can be written in many ways. */

/** Brings an address into one form: scheme, host, port and path. */
export function normalizeLocalEndpoint(address: string | null | undefined): string {
  const text = normalizeEndpointUrl(address ?? "");
  if (!URL.canParse(text)) return text.toLowerCase();
  const { protocol, port, pathname } = new URL(text);
  return `${protocol}//${hostOf(text)}:${port}${pathname.replace(/\/+$/, "")}`;
}

export const localServerOrigin = (address: string | null | undefined): string =>
  normalizeLocalEndpoint(address).split("/", 3).join("/");

function hostOf(address: string): string {
  const host = new URL(address).hostname.toLowerCase().replace(/^\[|\]$/g, "");
  return isLoopbackHost(host) ? "localhost" : host;
}

const isSame = (a: string, b: string): boolean => a !== "" && a === b;

export const isSameLocalEndpoint = (a: string | undefined, b: string | undefined): boolean =>
  isSame(normalizeLocalEndpoint(a), normalizeLocalEndpoint(b));

export const isSameLocalServer = (a: string | undefined, b: string | undefined): boolean =>
  isSame(localServerOrigin(a), localServerOrigin(b));
