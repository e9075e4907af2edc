import { getPathSeparator } from "./platform";

const WINDOWS_PATH = /^(?:[A-Za-z]:(?:[\\/]|$)|[\\/]{2}[^\\/])/;

/** The normal form of a path, or "" if there is none. Drive and network paths use backslashes on every platform. */
export function normalizePath(path: unknown): string {
  const isWindowsPath = typeof path === "string" && WINDOWS_PATH.test(path.trim());
  return normalizePathForSeparator(path, isWindowsPath ? "\\" : getPathSeparator());
}

export function normalizePathForSeparator(path: unknown, separator: string): string {
  const text = typeof path === "string" ? path.trim() : "";
  if (!text) return "";
  return separator === "\\" ? windowsForm(text) : posixForm(text);
}

function posixForm(text: string): string {
  const absolute = text.startsWith("/");
  return (absolute ? "/" : "") + foldPathSegments(text.split("/"), absolute).join("/");
}

function windowsForm(text: string): string {
  const isNetworkPath = /^[\\/]{2}[^\\/]/.test(text);
  const path = text.replace(/[\\/]+/g, "\\");
  if (/^[A-Za-z]:(?:\\|$)/.test(path))
    return `${path.charAt(0).toUpperCase()}:\\${foldPathSegments(path.slice(2).split("\\"), true).join("\\")}`;
  if (isNetworkPath) {
    const [server, share, ...rest] = path.split("\\").filter(Boolean);
    const root = `\\\\${share === undefined ? server : `${server}\\${share}`}`;
    return [root, ...foldPathSegments(rest, true)].join("\\");
  }
  const absolute = path.startsWith("\\");
  return (absolute ? "\\" : "") + foldPathSegments(path.split("\\"), absolute).join("\\");
}

/** Resolves "." and "..". An absolute path can't go above its root. */
function foldPathSegments(segments: string[], absolute: boolean): string[] {
  const folded: string[] = [];
  for (const segment of segments) {
    if (segment === "" || segment === ".") continue;
    if (segment !== "..") folded.push(segment);
    else if (folded.length > 0 && folded.at(-1) !== "..") folded.pop();
    else if (!absolute) folded.push(segment);
  }
  return folded;
}

/** The last segment of a path. A root is returned whole. */
export function pathBaseName(path: unknown, separator: string): string {
  const normal = normalizePathForSeparator(path, separator);
  if (normal === "/" || /^[A-Z]:\\$/.test(normal)) return normal;
  return normal.split(separator).filter(Boolean).at(-1) ?? "";
}

export const withSlashes = (path: string): string => path.replaceAll("\\", "/");

/** Recognises the absolute paths of all operating systems. */
export const isAbsolutePath = (path: string): boolean => /^([\\/]|[a-z]:[\\/])/i.test(path);

/** Encodes characters such as "#" and "?", which would otherwise end the path. */
export const fileUrlOf = (path: string): string =>
  `file://${path.replaceAll("\\", "/").replace(/^\/?/, "/").split("/").map(encodeURIComponent).join("/")}`;

/** The path in the URL of a local file, or nothing for any other URL. */
export function pathOfFileUrl(address: string): string | undefined {
  const path = /^(?:vantre-file:\/\/local|file:\/\/)(\/[^?#]*)/i.exec(address)?.[1];
  try {
    return path && decodeURIComponent(path).replace(/^\/(?=[a-z]:)/i, "");
  } catch {
    return path;
  }
}
