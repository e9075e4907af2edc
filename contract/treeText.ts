import type { FileTreeNode } from "./files";

/**
 * The form in which a project's tree is sent: only the names, in order, with an empty name at the end of every folder.
 * This needs a fifth of the space of the whole entries, and a window reads a large tree five times as fast. No name
 * contains a slash, so slashes in front of a name mark folders and ignored entries.
 */

const SEPARATOR = "\0";
const END_OF_FOLDER = "";
const FOLDER = "/";
const IGNORED_FOLDER = "//";
const IGNORED_FILE = "///";

/** All files share this empty list. Separate lists for a hundred thousand files would waste memory. */
const NO_ENTRIES = Object.freeze([]) as unknown as FileTreeNode[];

/** Writes the tree below a folder. After a folder's `entry` come the entries in it, and then `endFolder`. */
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

/** All lists of entries that were read here. They contain no duplicates and no cycles, so nobody has to check them. */
const readLists = new WeakSet<object>();
export const isFromTreeText = (entries: object): boolean => readLists.has(entries);

/** Reads the tree folder by folder, so that a window can do other work in between. */
export function* readTreeSteps(bytes: Uint8Array): Generator<void, FileTreeNode[]> {
  const parts = new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes).split(SEPARATOR);
  const [top, pathSeparator] = parts as [string, string];
  const tree: FileTreeNode[] = [];
  const above: { entries: FileTreeNode[]; folder: string }[] = [];
  let entries = tree;
  let folder = top;
  readLists.add(tree);

  for (let at = 2; at < parts.length; at++) {
    const part = parts[at];
    if (part === END_OF_FOLDER) {
      const outer = above.pop();
      if (!outer) break;
      ({ entries, folder } = outer);
      yield;
    } else if (!part.startsWith(FOLDER)) {
      entries.push({ path: folder + part, name: part, is_directory: false, children: NO_ENTRIES });
    } else {
      const name = part.replace(/^\/+/, "");
      const path = folder + name;
      const is_directory = !part.startsWith(IGNORED_FILE);
      const node: FileTreeNode = { path, name, is_directory, children: is_directory ? [] : NO_ENTRIES };
      if (part.startsWith(IGNORED_FOLDER)) node.isIgnored = true;
      entries.push(node);
      if (!is_directory) continue;
      above.push({ entries, folder });
      entries = node.children;
      folder = path + pathSeparator;
      readLists.add(entries);
    }
  }
  return tree;
}

export function readTreeText(bytes: Uint8Array): FileTreeNode[] {
  const steps = readTreeSteps(bytes);
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}
