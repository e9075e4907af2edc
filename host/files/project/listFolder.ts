import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { isShown } from "./ignoreRules";

/** A link to a folder is shown as one but never entered: it may lead round in a circle. */
export type EntryKind = "file" | "folder" | "link";

/** The entries of a folder by name; null when it can't be read. */
export function listFolder(path: string): Map<string, EntryKind> | null {
  try {
    const entries = new Map<string, EntryKind>();
    for (const entry of readdirSync(path, { withFileTypes: true })) {
      if (!isShown(entry.name)) continue;
      const isFolder = entry.isDirectory();
      const leadsToFolder =
        entry.isSymbolicLink() &&
        statSync(join(path, entry.name), { throwIfNoEntry: false })?.isDirectory() === true;
      entries.set(entry.name, isFolder ? "folder" : leadsToFolder ? "link" : "file");
    }
    return entries;
  } catch {
    return null;
  }
}
