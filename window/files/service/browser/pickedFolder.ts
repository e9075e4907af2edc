import { InMemoryFileTree, namesIn } from "./InMemoryFileTree";

/** A folder on the user's disk that the browser allows this page to read and write. */
export interface PickedFolder {
  path: string;
  tree: InMemoryFileTree;
  /** throws for a path outside the folder, and if it would overwrite a file that isn't in the tree */
  save(path: string, text: string): Promise<void>;
}

/**
 * Turns a line of a .gitignore into a pattern. It's simplified and matches anywhere in a name, so "*.log" also matches
 * "a.log.old".
 */
const toPattern = (line: string): RegExp =>
  new RegExp(line.replaceAll(".", "\\.").replaceAll("*", ".*").replaceAll("?", "."));

export async function importFolder(root: FileSystemDirectoryHandle): Promise<PickedFolder> {
  const rootPath = `/${root.name}`;
  const tree = new InMemoryFileTree();
  const seen = new Set<string>();

  async function read(folder: FileSystemDirectoryHandle, path: string): Promise<void> {
    tree.createDirectory(path);
    const ignoreFile = await folder.getFileHandle(".gitignore").then(textOf, () => "");
    const lines = ignoreFile.split("\n").map((line) => line.trim());
    const patterns = [".git", ...lines.filter((line) => line && !line.startsWith("#"))].map(toPattern);
    for await (const entry of folder.values()) {
      if (patterns.some((pattern) => pattern.test(entry.name))) continue;
      const entryPath = `${path}/${entry.name}`;
      if (entry.kind === "directory") await read(entry, entryPath);
      else {
        tree.writeFile(entryPath, await textOf(entry));
        seen.add(entryPath);
      }
    }
  }

  async function save(path: string, text: string): Promise<void> {
    const names = namesIn(path).filter((name) => name !== ".");
    const [top, ...folders] = names;
    const name = folders.pop();
    if (top !== root.name || !name || names.includes(".."))
      throw new Error(`${path} is outside the project.`);
    let folder = root;
    for (const inner of folders) folder = await folder.getDirectoryHandle(inner, { create: true });
    const key = `/${names.join("/")}`;
    // Ignored files aren't in the tree, so the user can't know that the name is taken.
    if (!seen.has(key) && (await folder.getFileHandle(name).catch(() => null)))
      throw new Error(`${path} exists.`);
    const file = await folder.getFileHandle(name, { create: true });
    seen.add(key);
    const writable = await file.createWritable();
    await writable.write(text);
    await writable.close();
  }

  await read(root, rootPath);
  return { path: rootPath, tree, save };
}

const textOf = async (file: FileSystemFileHandle): Promise<string> => (await file.getFile()).text();
