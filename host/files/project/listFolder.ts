import { readdirSync } from "node:fs";
import { join } from "node:path";
import { statsOf } from "../../disk/statsOf";
import { isShown } from "./ignoreRules";

/** "link" is a link to a folder. Its content isn't read, since a link can lead back to a folder that contains it. */
export type EntryKind = "file" | "folder" | "link";

export function listFolder(path: string): Map<string, EntryKind> | null {
  try {
    const entries = new Map<string, EntryKind>();
    for (const entry of readdirSync(path, { withFileTypes: true })) {
      if (!isShown(entry.name)) continue;
      const isLink = entry.isSymbolicLink() && statsOf(join(path, entry.name))?.isDirectory();
      entries.set(entry.name, entry.isDirectory() ? "folder" : isLink ? "link" : "file");
    }
    return entries;
  } catch {
    return null;
  }
}
