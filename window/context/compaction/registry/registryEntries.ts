import type { TouchedPath } from "../../tools/touchedPaths";

/** A file that the chat has written. Each file has one entry, with the path that was used first. */
export type RegistryEntry = TouchedPath;

const withSlashes = (path: string): string => path.replaceAll("\\", "/").replace(/^\.\//, "");

/** Files inside the project get a path relative to it. */
export function toRegistryPath(path: string, projectRoot?: string | null): string {
  const plain = withSlashes(path);
  if (!projectRoot) return plain;
  const root = withSlashes(projectRoot).replace(/\/$/, "");
  if (plain === root) return "";
  return plain.startsWith(`${root}/`) ? plain.slice(root.length + 1) : plain;
}

/** Paths that differ only in letter case count as the same file. */
const registryPathKey = (path: string, projectRoot?: string | null): string =>
  toRegistryPath(path, projectRoot).toLowerCase();

/** Collects written files. A file that the chat created stays "created" if it's changed later. */
export function createRegistry(projectRoot?: string | null) {
  const entries = new Map<string, RegistryEntry>();
  return {
    add: (entry: RegistryEntry): void => {
      const key = registryPathKey(entry.path, projectRoot);
      if (!key) return;
      const known = entries.get(key);
      if (!known) entries.set(key, entry);
      else if (entry.state === "created" && known.state !== "created")
        entries.set(key, { ...known, state: "created" });
    },
    remove: (path: string): void => void entries.delete(registryPathKey(path, projectRoot)),
    list: (): RegistryEntry[] => [...entries.values()],
  };
}
