/*
 * Walks a project's folders, keeps the source files that the ignore rules let through, and
 * compares each with its stored facts to tell which must be read again.
 */
import { lstatSync, type Stats } from "node:fs";
import { join } from "node:path";
import { type IgnoreRules, isIgnored, rulesBelow, rulesOfProject } from "../../files/project/ignoreRules";
import { listFolder } from "../../files/project/listFolder";
import type { FileFacts } from "./facts";
import { isSourceName } from "./isSource";
import { readAllFacts } from "./storedFacts";

const MOST_BYTES = 1_000_000;

/**
 * A missing file has no size to compare, so it never counts as read.
 */
export const isAsRead = (facts: FileFacts, now: Stats | undefined): boolean =>
  facts.size === now?.size && facts.modifiedAt === now.mtimeMs;

/**
 * Lists a project's source files for the code map. `unread` are the files that must be read again: those that have
 * changed, and those that were last read before the time `since`.
 */
export async function findSources(root: string, store: string, since: number) {
  const { facts } = await readAllFacts(store);
  const files: string[] = [];
  const unread: string[] = [];

  function walk(folder: string, above: IgnoreRules | null): void {
    const entries = listFolder(join(root, folder));
    // Only the root is walked without rules from above. If it can't be read, an empty list would
    // look as if all files were deleted, so this throws; an unreadable subfolder is skipped.
    if (!entries && !above) throw new Error(`${root} can't be read.`);
    if (!entries) return;
    const rules = above
      ? rulesBelow(above, join(root, folder), entries.has(".gitignore"))
      : rulesOfProject(root);
    for (const [name, kind] of entries) {
      const path = folder ? `${folder}/${name}` : name;
      if (kind === "folder" && !isIgnored(rules, name, true)) walk(path, rules);
      if (kind !== "file" || !isSourceName(name) || isIgnored(rules, name, false)) continue;
      const found = lstatSync(join(root, path), { throwIfNoEntry: false });
      if (!found?.isFile() || found.size > MOST_BYTES) continue;
      files.push(path);
      const known = facts.get(path);
      if (!known || known.readAt < since || !isAsRead(known, found)) unread.push(path);
    }
  }

  walk("", null);
  // A deleted file adds nothing to `unread`, so the counts are compared too: 10 stored facts and 9
  // files found mean a change.
  return { files: files.sort(), unread, hasChanged: unread.length > 0 || files.length !== facts.size };
}
