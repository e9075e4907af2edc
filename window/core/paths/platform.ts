/** The operating system as the host reports it: "linux", "darwin" or "win32". */
export function resolvePlatform(): string {
  return globalThis.window?.hostAPI?.platform || globalThis.process?.platform || "darwin";
}

export function getPathSeparator(): string {
  return globalThis.window?.hostAPI?.pathSep || (resolvePlatform() === "win32" ? "\\" : "/");
}
