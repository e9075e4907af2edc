import type { TouchedPath } from "../../tools/touchedPaths";

/** The files that a chat has written, each once, by the path under which it was seen first. */
export type RegistryEntry = TouchedPath;

const withSlashes = (path: string): string => path.replaceAll("\\", "/").replace(/^\.\//, "");

/** Relative to the project where the file lies in it. */
export function toRegistryPath(path: string, projectRoot?: string | null): string {
  const plain = withSlashes(path);
  if (!projectRoot) return plain;
  const root = withSlashes(projectRoot).replace(/\/$/, "");
  if (plain === root) return "";
  return plain.startsWith(`${root}/`) ? plain.slice(root.length + 1) : plain;
}

/** Letter case doesn't tell files apart here. */
const registryPathKey = (path: string, projectRoot?: string | null): string =>
  toRegistryPath(path, projectRoot).toLowerCase();

/** Collects written files. One that the chat created counts as created, whatever happened to it later. */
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
