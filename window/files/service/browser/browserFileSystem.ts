import type { SearchHit } from "../../../../contract";
import { i18n } from "../../../i18n";
import type { FileSystem } from "../fileSystemService";
import { InMemoryFileTree } from "./InMemoryFileTree";
import { importFolder, type PickedFolder } from "./pickedFolder";

/**
 * The file functions for a page without a host. The project is in memory, loaded from a folder that the user picks.
 * Only saving a file changes that folder; creating, renaming and deleting don't.
 */

declare const showDirectoryPicker: (options: { mode: "readwrite" }) => Promise<FileSystemDirectoryHandle>;

const NO_FOLDER = "~/mock/example";

let tree = new InMemoryFileTree();
let picked: PickedFolder | undefined;

async function succeeds(work: () => unknown): Promise<boolean> {
  try {
    await work();
    return true;
  } catch {
    return false;
  }
}

const search = (root: string, matches: (line: string) => boolean): SearchHit[] =>
  [...tree.filesBelow(tree.getNode(root))].flatMap(({ path, text }) =>
    text
      .split("\n")
      .flatMap((content, at) => (matches(content) ? [{ file: path, line: at + 1, content }] : [])),
  );

const searchProjectText: FileSystem["searchProjectText"] = async (root, query, caseSensitive) => {
  const fold = (text: string) => (caseSensitive ? text : text.toLowerCase());
  return search(root, (line) => fold(line).includes(fold(query)));
};

export const browserFileSystem: FileSystem = {
  readFileContent: async (path) => tree.readFile(path),
  readFileAsDataUrl: async () => null,
  getFileLastModified: async (path) => (tree.getNode(path) ? Date.now() : null),
  getFileSize: async (path) => new Blob([tree.readFile(path)]).size || null,
  readDirectory: async (path) => structuredClone(tree.getNode(path)?.children ?? []),
  setProjectDir: async (path) => tree.createDirectory(path),

  writeFileContent: (path, text) =>
    succeeds(async () => {
      if (text === null) return tree.delete(path, false);
      await picked?.save(path, text);
      tree.writeFile(path, text);
    }),
  createFile: (path, text = "") => succeeds(() => tree.writeFile(path, text)),
  createFolder: (path) => succeeds(() => tree.createDirectory(path)),
  deleteFile: (path) => succeeds(() => tree.delete(path, false)),
  deleteFolder: (path) => succeeds(() => tree.delete(path, true)),
  renameNode: async (oldPath, newPath) => tree.renameNode(oldPath, newPath),

  async openFolderDialog() {
    try {
      const folder = await showDirectoryPicker({ mode: "readwrite" });
      if (!folder) return NO_FOLDER;
      picked = await importFolder(folder);
      tree = picked.tree;
      return picked.path;
    } catch {
      alert(i18n.t("fileBrowser:fallback.needsChrome"));
      return NO_FOLDER;
    }
  },

  searchProjectText,
  searchFileNames: searchProjectText,
  searchContentOnly: searchProjectText,
  async searchProjectRegex(root, source, caseSensitive) {
    try {
      const pattern = new RegExp(source, caseSensitive ? "" : "i");
      return search(root, (line) => pattern.test(line));
    } catch {
      return [];
    }
  },

  async validateNodeName(name, isDirectory, parentPath) {
    if (!name.trim()) return i18n.t("fileBrowser:fallback.nameEmpty");
    if (/[<>:"/\\|?*]/.test(name)) return i18n.t("fileBrowser:fallback.nameInvalid");
    if (/^(CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])$/i.test(name))
      return i18n.t("fileBrowser:fallback.nameReserved");
    if (!tree.getNode(`${parentPath}/${name}`)) return null;
    return i18n.t(isDirectory ? "fileBrowser:fallback.folderExists" : "fileBrowser:fallback.fileExists");
  },

  getAllFileSummaries: async () => ({ summaries: { error: "Not implemented in browser" } }),
  onProviderLoad: async () => {},
};
