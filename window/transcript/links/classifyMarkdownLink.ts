import { type AddressInput, classifyAddressInput } from "../../../contract";
import { resolvePlatform } from "../../core";
import { BROWSER_VIEWABLE_EXTENSIONS, extensionOrNull } from "../../files";

/** What a link of a reply may open. */
export type LinkTarget =
  | { kind: "web"; url: string }
  | { kind: "browser-viewable-file"; filePath: string }
  | { kind: "editor-file"; filePath: string }
  | { kind: "blocked"; reason: string };

const LOCAL_PATH = /^(?:\/(?!\/)|~\/|\.{1,2}\/|~$|[a-z]:[\\/])/i;

export function classifyMarkdownLink(href: string, platform: string = resolvePlatform()): LinkTarget {
  const text = href.trim();
  const path = pathOfFileUrl(text, platform) ?? (LOCAL_PATH.test(text) ? text : undefined);
  if (path !== undefined) return localTarget(path);
  if (/^vantre-file:/i.test(text)) return { kind: "blocked", reason: "vantre_file_non_local_authority" };
  const scheme = /^([a-z][a-z\d+-]*):\/\//i.exec(text)?.[1].toLowerCase();
  if (scheme && !/^https?$/.test(scheme)) return { kind: "blocked", reason: `scheme_not_allowed: ${scheme}` };
  return addressTarget(classifyAddressInput(text));
}

/** The path in a "file:" or "vantre-file://local" address; nothing for any other text. */
function pathOfFileUrl(text: string, platform: string): string | undefined {
  if (!/^(?:file:|vantre-file:\/\/local(?:\/|$))/i.test(text) || !URL.canParse(text)) return undefined;
  try {
    const path = decodeURIComponent(new URL(text).pathname);
    return platform === "win32" ? path.replace(/^\/(?=[a-z]:)/i, "") : path;
  } catch {
    return undefined;
  }
}

const localTarget = (filePath: string): LinkTarget => ({
  kind: BROWSER_VIEWABLE_EXTENSIONS.has(extensionOrNull(filePath) ?? "")
    ? "browser-viewable-file"
    : "editor-file",
  filePath,
});

function addressTarget(address: AddressInput): LinkTarget {
  if (address.kind === "url") return { kind: "web", url: address.url };
  return { kind: "blocked", reason: address.kind === "blocked" ? address.reason : "search_not_url" };
}

/** The address under which a browser tab shows the target; nothing for what no browser shows. */
export function linkTargetUrl(target: LinkTarget): string | null {
  if (target.kind === "web") return target.url;
  if (target.kind !== "browser-viewable-file") return null;
  const path = target.filePath.replaceAll("\\", "/");
  return `vantre-file://local${path.startsWith("/") ? "" : "/"}${path}`;
}
