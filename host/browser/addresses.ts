import { BLANK_PAGE } from "../../contract";
import type { ContentServer } from "../server/contentServer";

const LOCAL_FILE = /^(?:vantre-file:\/\/local|file:\/\/)(\/[^?#]*)(.*)$/is;

/** A page couldn't be loaded. The message is the browser's name for the reason, such as "ERR_INVALID_URL". */
export class LoadError extends Error {}

/** Splits a local file's address into its path and what follows. A typed one may not be percent-encoded. */
export function localFileOf(url: string): { path: string; rest: string } | undefined {
  const [, written, rest] = url.match(LOCAL_FILE) ?? [];
  if (!written) return undefined;
  const path = written.replace(/^\/(?=[a-z]:)/i, "");
  try {
    return { path: decodeURIComponent(path), rest };
  } catch {
    return { path, rest };
  }
}

/**
 * The address that the browser really loads for `url`. Local files come from the content server, which gives a local
 * page only the files of its own project.
 */
export function loadableAddress(url: string, project: string | null, content: ContentServer): string {
  const file = localFileOf(url);
  if (file) {
    // The content server takes a path without its first slash. It looks for the file from the disk's root, and then in
    // the given project, since a path in a typed "vantre-file:" address can be relative to the project's folder. In a
    // "file:" address it's always absolute.
    const address = content.addressOf(file.path.replace(/^\//, ""), /^file:/i.test(url) ? null : project);
    if (!address) throw new LoadError("ERR_ACCESS_DENIED");
    return address + file.rest;
  }
  if (!URL.canParse(url)) throw new LoadError("ERR_INVALID_URL");
  if (url !== BLANK_PAGE && !/^https?:$/.test(new URL(url).protocol))
    throw new LoadError("ERR_DISALLOWED_URL_SCHEME");
  return url;
}
