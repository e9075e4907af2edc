/*
 * Sorts the text of a link into a page part, a web page, a file for the browser or the editor, or
 * a blocked target, and opens nothing itself. The tests run from clear forms to doubtful ones:
 * first "#", file addresses and plain local paths, then schemes, and last texts that could be a
 * host or a file name. Their order matters, since a later test would misread some earlier forms.
 * File targets are built in `localTarget`, and `linkTargetUrl` turns a finished target into an
 * address for a browser tab.
 */
import { type AddressInput, classifyAddressInput } from "../../../contract";
import { resolvePlatform } from "../../core";
import { type PlaceInFile, programFor } from "../../files";
import { parseInlineFileReference } from "./inlineFileReference";
import { looksLikeWebAddress } from "./looksLikeWebAddress";
import { NOWHERE, pathsFrom, type TextPlace } from "./textPlace";

/** What a link may open. If a file has several possible paths, the first that exists is opened. */
export type LinkTarget =
  | { kind: "web"; url: string }
  | { kind: "browser-viewable-file"; filePath: string; otherPaths?: string[] }
  | ({ kind: "editor-file"; filePath: string; otherPaths?: string[] } & PlaceInFile)
  | { kind: "page-part"; name: string }
  | { kind: "blocked"; reason: string };

/**
 * Leaves out "//host", which is a web address without its scheme.
 */
const LOCAL_PATH = /^(?:\/(?!\/)|~\/|\.{1,2}\/|~$|[a-z]:[\\/])/i;

/** Decides what a link may open, in chats and in shown files. */
export function classifyMarkdownLink(
  href: string,
  place: TextPlace = NOWHERE,
  platform: string = resolvePlatform(),
): LinkTarget {
  const text = href.trim();
  if (text.startsWith("#") && text.length > 1) return { kind: "page-part", name: decode(text.slice(1)) };
  const path = pathOfFileUrl(text, platform);
  if (path !== undefined) {
    const reference = parseInlineFileReference(path);
    // Such an address is absolute, so it gives a single path and `place` isn't needed.
    return localTarget([reference?.normalizedPath ?? path], { line: reference?.lineNumber });
  }
  if (LOCAL_PATH.test(text)) return fileTarget(text, place);
  if (/^vantre-file:/i.test(text)) return { kind: "blocked", reason: "vantre_file_non_local_authority" };
  const scheme = /^([a-z][a-z\d+-]*):\/\//i.exec(text)?.[1].toLowerCase();
  if (scheme && !/^https?$/.test(scheme)) return { kind: "blocked", reason: `scheme_not_allowed: ${scheme}` };
  const address = classifyAddressInput(text);
  // Without a folder, a relative name can't be resolved, so it's a web address or blocked. With
  // one, "bbc.co.uk" is still a web page, but "README.md" goes on as a file.
  if (address.kind === "blocked" || !place.folder || looksLikeWebAddress(text))
    return addressTarget(address, text);
  return fileTarget(text, place);
}

/** The path and line in a "file:" or "vantre-file://local" address, or nothing for any other text. */
function pathOfFileUrl(text: string, platform: string): string | undefined {
  if (!/^(?:file:|vantre-file:\/\/local(?:\/|$))/i.test(text) || !URL.canParse(text)) return undefined;
  try {
    const { pathname, hash } = new URL(text);
    // The line stays in the text for `parseInlineFileReference`, which only knows a capital L.
    // Other hashes are dropped.
    const path = decodeURIComponent(pathname) + (/^#L\d/i.test(hash) ? hash.toUpperCase() : "");
    return platform === "win32" ? path.replace(/^\/(?=[a-z]:)/i, "") : path;
  } catch {
    return undefined;
  }
}

/** Reads a relative address. Its path is URL-encoded, and ends before "#" or "?". */
export function readFileAddress(text: string): ({ path: string } & PlaceInFile) | null {
  const [address] = text.split(/[?#]/, 1);
  const [hash = ""] = /#.+$/.exec(text) ?? [];
  const isLine = /^#L\d/i.test(hash);
  // Decoded only after the cut, so an encoded "%23" stays in the file name.
  const reference = parseInlineFileReference(decode(address) + (isLine ? hash.toUpperCase() : ""));
  if (!reference) return null;
  const part = isLine ? undefined : decode(hash.slice(1)) || undefined;
  return { path: reference.normalizedPath, line: reference.lineNumber, part };
}

function fileTarget(text: string, place: TextPlace): LinkTarget {
  const reference = readFileAddress(text);
  if (!reference) return { kind: "blocked", reason: "empty" };
  // There can be several candidates, in the order to try: "README.md" in /p/docs gives
  // /p/docs/README.md, then /p/README.md.
  return localTarget(pathsFrom(place, reference.path), reference);
}

/**
 * Needs at least one path. The first alone decides the program, and a target for the browser
 * carries no line or part.
 */
export function localTarget(
  [filePath, ...others]: readonly string[],
  { line, part }: PlaceInFile = {},
): LinkTarget {
  const place = { ...(line && { line }), ...(part && { part }) };
  const otherPaths = others.length > 0 ? { otherPaths: others } : {};
  return programFor(filePath, { isInText: true, ...place }) === "browser"
    ? { kind: "browser-viewable-file", filePath, ...otherPaths }
    : { kind: "editor-file", filePath, ...otherPaths, ...place };
}

function addressTarget(address: AddressInput, text: string): LinkTarget {
  if (address.kind === "url" && looksLikeWebAddress(text)) return { kind: "web", url: address.url };
  return { kind: "blocked", reason: address.kind === "blocked" ? address.reason : "search_not_url" };
}

/**
 * Broken encoding leaves the text as it is, so a name such as "100%.md" can still be found.
 */
function decode(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

/** The address at which a browser tab shows the target, or nothing if a browser can't show it. */
export function linkTargetUrl(target: LinkTarget): string | null {
  if (target.kind === "web") return target.url;
  return target.kind === "browser-viewable-file" ? localFileUrl(target.filePath) : null;
}

function localFileUrl(filePath: string): string {
  const path = filePath.replaceAll("\\", "/");
  // "C:/a.png" needs the extra slash, or its drive would run into the host name.
  return `vantre-file://local${path.startsWith("/") ? "" : "/"}${path}`;
}
