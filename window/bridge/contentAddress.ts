let contentServer = "";

/** The host writes its address into the page. */
export function setContentServer(address: string): void {
  contentServer = address;
}

/**
 * Where a file of the user's machine can be shown from. Messages and tabs name such files as
 * "vantre-media://…", "vantre-file://local…" or "file://…", which a browser doesn't load; every other
 * address stays as it is. A path that counts from a project's folder needs that project.
 */
export function contentAddress(url: string, project?: string | null): string {
  const [, path] = url.match(/^(?:vantre-media:\/\/|vantre-file:\/\/local|file:\/\/)(.*)$/is) ?? [];
  if (path === undefined) return url;
  const encoded = decodePath(path).replaceAll("\\", "/").split("/").map(encodeURIComponent).join("/");
  const query = project ? `?project=${encodeURIComponent(project)}` : "";
  return `${contentServer}${encoded.startsWith("/") ? "" : "/"}${encoded}${query}`;
}

/** Some of these addresses are percent-encoded and some aren't. */
function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
