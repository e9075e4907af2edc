import type { FileTreeNode } from "./files";

/**
 * A project's tree as it travels: the names alone in reading order, with an empty name at the end of every
 * folder. It takes a fifth of the room that the entries would take, and a window reads a large project's
 * tree five times as fast. Slashes, which no name holds, tell what isn't a plain file.
 */

const SEPARATOR = "\0";
const END_OF_FOLDER = "";
const FOLDER = "/";
const IGNORED_FOLDER = "//";
const IGNORED_FILE = "///";

/** All files share it: an empty list for each of a hundred thousand would only fill the memory. */
const NO_ENTRIES = Object.freeze([]) as unknown as FileTreeNode[];

/** Writes the tree below a folder. Each folder's entry is followed by its entries and `endFolder`. */
export function createTreeText(folder: string, pathSeparator: string) {
  const parts = [folder.endsWith(pathSeparator) ? folder : folder + pathSeparator, pathSeparator];
  return {
    entry: (name: string, isDirectory: boolean, isIgnored: boolean): void => {
      if (isDirectory) parts.push((isIgnored ? IGNORED_FOLDER : FOLDER) + name);
      else parts.push(isIgnored ? IGNORED_FILE + name : name);
    },
    endFolder: (): void => void parts.push(END_OF_FOLDER),
    toBytes: (): Uint8Array<ArrayBuffer> => new TextEncoder().encode(parts.join(SEPARATOR)),
  };
}

export function readTreeText(bytes: Uint8Array): FileTreeNode[] {
  const parts = new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes).split(SEPARATOR);
  const [top, pathSeparator] = parts as [string, string];
  let at = 2;

  function readFolder(folder: string): FileTreeNode[] {
    const entries: FileTreeNode[] = [];
    while (at < parts.length) {
      const part = parts[at++];
      if (part === END_OF_FOLDER) break;
      entries.push(
        part.startsWith(FOLDER)
          ? readMarked(part, folder)
          : { path: folder + part, name: part, is_directory: false, children: NO_ENTRIES },
      );
    }
    return entries;
  }

  function readMarked(part: string, folder: string): FileTreeNode {
    const name = part.replace(/^\/+/, "");
    const path = folder + name;
    if (part.startsWith(IGNORED_FILE))
      return { path, name, is_directory: false, children: NO_ENTRIES, isIgnored: true };
    const node: FileTreeNode = { path, name, is_directory: true, children: readFolder(path + pathSeparator) };
    return part.startsWith(IGNORED_FOLDER) ? { ...node, isIgnored: true } : node;
  }
  return readFolder(top);
}
