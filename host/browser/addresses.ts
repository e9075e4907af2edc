import { BLANK_PAGE } from "../../contract";
import type { ContentServer } from "../server/contentServer";

const LOCAL_FILE = /^(?:vantre-file:\/\/local|file:\/\/)(\/[^?#]*)(.*)$/is;

/** A load that failed, by the browser's name for the reason. */
export class LoadError extends Error {}

/** The path that an address of a local file names. Some of them are percent-encoded and some aren't. */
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

/** What the browser is to load. Files come from the content server, so that they can't read beyond their project. */
export function loadableAddress(url: string, project: string | null, content: ContentServer): string {
  const file = localFileOf(url);
  if (file) {
    // Only a chat's links may name a file from the project's folder.
    const address = content.addressOf(file.path.replace(/^\//, ""), /^file:/i.test(url) ? null : project);
    if (!address) throw new LoadError("ERR_ACCESS_DENIED");
    return address + file.rest;
  }
  if (!URL.canParse(url)) throw new LoadError("ERR_INVALID_URL");
  if (url !== BLANK_PAGE && !/^https?:$/.test(new URL(url).protocol))
    throw new LoadError("ERR_DISALLOWED_URL_SCHEME");
  return url;
}
