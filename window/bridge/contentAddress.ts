let contentServer = "";

/** Sets the host's address for files and media, which the host has written into the page. */
export function setContentServer(address: string): void {
  contentServer = address;
}

/**
 * The URL from which the page can load a file of the user's machine. Messages and tabs refer to such files as
 * "vantre-media://…", "vantre-file://local…" or "file://…", which browsers don't load. Other URLs are
 * returned unchanged. A relative path needs its project.
 */
export function contentAddress(url: string, project?: string | null): string {
  const [, path] = url.match(/^(?:vantre-media:\/\/|vantre-file:\/\/local|file:\/\/)(.*)$/is) ?? [];
  if (path === undefined) return url;
  const encoded = decodePath(path).replaceAll("\\", "/").split("/").map(encodeURIComponent).join("/");
  const query = project ? `?project=${encodeURIComponent(project)}` : "";
  return `${contentServer}${encoded.startsWith("/") ? "" : "/"}${encoded}${query}`;
}

/** Some of these URLs are percent-encoded, others aren't. */
function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
