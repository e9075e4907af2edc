import type { FileTreeNode } from "../../../../contract";

export const namesIn = (path: string): string[] => path.split("/").filter(Boolean);
const parentOf = (path: string): string => namesIn(path).slice(0, -1).join("/");
const below = (parent: FileTreeNode, name: string): string => `${parent.path.replace(/\/$/, "")}/${name}`;

/** Folders and texts in memory. Paths use "/". */
export class InMemoryFileTree {
  private readonly root: FileTreeNode = { name: "", path: "/", is_directory: true, children: [] };
  /** by entry, so that a renamed file keeps its text */
  private readonly texts = new WeakMap<FileTreeNode, string>();

  getNode(path: string): FileTreeNode | undefined {
    let node: FileTreeNode | undefined = this.root;
    for (const name of namesIn(path)) node = node?.children.find((child) => child.name === name);
    return node;
  }

  readFile(path: string): string {
    const node = this.getNode(path);
    return (node && this.texts.get(node)) ?? "";
  }

  writeFile(path: string, text: string): void {
    this.texts.set(this.make(path, false), text);
  }

  createDirectory(path: string): void {
    this.make(path, true);
  }

  /** Deletes a file or a folder, but only if the entry is of that kind. */
  delete(path: string, isDirectory: boolean): void {
    const [node, parent] = [this.getNode(path), this.getNode(parentOf(path))];
    if (parent && node?.is_directory === isDirectory)
      parent.children = parent.children.filter((one) => one !== node);
  }

  /** Returns false and changes nothing if the entry doesn't exist or the new path isn't available. */
  renameNode(oldPath: string, newPath: string): boolean {
    const [node, parent] = [this.getNode(oldPath), this.getNode(parentOf(newPath))];
    if (!node || !parent?.is_directory || this.getNode(newPath)) return false;
    if (`${parent.path}/`.startsWith(below(node, ""))) return false;
    this.delete(oldPath, node.is_directory);
    node.name = namesIn(newPath).at(-1) ?? "";
    parent.children.push(node);
    const move = (entry: FileTreeNode, into: FileTreeNode) => {
      entry.path = below(into, entry.name);
      for (const child of entry.children) move(child, entry);
    };
    move(node, parent);
    return true;
  }

  *filesBelow(node: FileTreeNode | undefined): Generator<{ path: string; text: string }> {
    if (node && !node.is_directory) yield { path: node.path, text: this.texts.get(node) ?? "" };
    for (const child of node?.children ?? []) yield* this.filesBelow(child);
  }

  private make(path: string, isDirectory: boolean): FileTreeNode {
    return namesIn(path).reduce((parent, name, at, all) => {
      const is_directory = isDirectory || at < all.length - 1;
      const found = parent.children.find((child) => child.name === name);
      if (found && found.is_directory !== is_directory) throw new Error(`${found.path} is in the way.`);
      const node = found ?? { name, path: below(parent, name), is_directory, children: [] };
      if (!found) parent.children.push(node);
      return node;
    }, this.root);
  }
}
