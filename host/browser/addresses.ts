import { BLANK_PAGE } from "../../contract";
import type { ContentServer } from "../server/contentServer";

const LOCAL_FILE = /^(?:vantre-file:\/\/local|file:\/\/)(\/[^?#]*)(.*)$/is;

/** A page couldn't be loaded. The message is the browser's name for the reason, such as "ERR_INVALID_URL". */
export class LoadError extends Error {}

/** Splits a local file's address into its path and the rest, such as "#top". */
export function localFileOf(url: string): { path: string; rest: string } | undefined {
  const [, written, rest] = url.match(LOCAL_FILE) ?? [];
  if (!written) return undefined;
  const path = written.replace(/^\/(?=[a-z]:)/i, "");
  try {
    return { path: decodeURIComponent(path), rest };
  } catch {
    // A typed path may contain a bare "%", which can't be decoded.
    return { path, rest };
  }
}

/**
 * Returns the address that the browser really loads for `url`. For a local file, that's an address at the host's
 * content server, which sends the file.
 */
export function loadableAddress(url: string, project: string | null, content: ContentServer): string {
  const file = localFileOf(url);
  if (file) {
    // In a "vantre-file:" address, the path may be relative to the project's folder. In a "file:" address it's always
    // absolute.
    const address = content.addressOf(file.path.replace(/^\//, ""), /^file:/i.test(url) ? null : project);
    if (!address) throw new LoadError("ERR_ACCESS_DENIED");
    return address + file.rest;
  }
  if (!URL.canParse(url)) throw new LoadError("ERR_INVALID_URL");
  if (url !== BLANK_PAGE && !/^https?:$/.test(new URL(url).protocol))
    throw new LoadError("ERR_DISALLOWED_URL_SCHEME");
  return url;
}
