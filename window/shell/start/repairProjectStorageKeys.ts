import {
  getPathSeparator,
  PROJECT_STORAGE_PREFIX,
  parseProjectStorageKey,
  projectStorageKey,
} from "../../core";

/** If two spellings of a path have a value of the same name, the value that isn't used is kept under this prefix. */
const ORPHAN_PREFIX = "project-orphan:";

/**
 * On Windows, the path of a folder can be written in several ways. Moves values stored under other spellings to the
 * project's own key, and returns how many were moved.
 */
export function repairProjectStorageKeys(storage: Storage = localStorage): number {
  if (getPathSeparator() !== "\\") return 0;
  let moved = 0;
  try {
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
    for (const key of keys) if (key.startsWith(PROJECT_STORAGE_PREFIX) && repairKey(storage, key)) moved++;
  } catch {
    // Values that couldn't be moved keep their old key.
  }
  return moved;
}

function repairKey(storage: Storage, key: string): boolean {
  const rest = key.slice(PROJECT_STORAGE_PREFIX.length);
  const parsed = parseProjectStorageKey(rest);
  const canonical = parsed && projectStorageKey(parsed.projectPath, parsed.key);
  if (!canonical || canonical === key) return false;
  const old = storage.getItem(key);
  const current = storage.getItem(canonical);
  const isMoved = old !== null && current === null;
  if (isMoved) storage.setItem(canonical, old);
  else if (old !== null && old !== current && storage.getItem(ORPHAN_PREFIX + rest) === null)
    storage.setItem(ORPHAN_PREFIX + rest, old);
  storage.removeItem(key);
  return isMoved;
}
