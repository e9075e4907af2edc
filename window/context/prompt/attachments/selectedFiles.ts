import { BENCHMARKS_FOLDER, type ContentBlock, type FileTreeNode } from "../../../../contract";
import { attachmentKind, mimeTypeFromFileName } from "../../../catalogue";
import { getPathSeparator } from "../../../core";
import { pathBaseName, readFileContent, toRelativePath, useFileBrowserStore } from "../../../files";
import { toPromptPath } from "./promptPaths";

/** Ignored files, and folders: whoever selects a folder selects its files too. */
const unsentPaths = (tree: readonly FileTreeNode[]): string[] =>
  tree.flatMap(({ path, is_directory, isIgnored, children }) => [
    ...(isIgnored || is_directory ? [path] : []),
    ...unsentPaths(children ?? []),
  ]);

/** Whether the path leads out of the project. A cloned project can contain links to any of the user's files. */
const leadsOut = async (path: string, project: string | null | undefined): Promise<boolean> =>
  !!project &&
  path.startsWith(project + getPathSeparator()) &&
  (await window.hostAPI?.ipc?.invoke("chat:staysInProject", project, path)) === false;

export interface SelectedFiles {
  /** the text of all files, each in its own element */
  text: string;
  pictures: ContentBlock[];
  /** the names of files that can't be sent to the model */
  unread: string[];
}

/**
 * Reads the files that the user selected, in the way in which attached files are read. `mostPictures` is how many
 * pictures the model takes.
 */
export async function readSelectedFiles(
  selectedPaths: Iterable<string>,
  projectPath: string | null | undefined,
  chatId?: string,
  mostPictures = 0,
): Promise<SelectedFiles> {
  const separator = getPathSeparator();
  // A benchmark's chat needs the files in the benchmarks folder, even if git ignores them.
  const tree = useFileBrowserStore.getState().directoryTree.filter(({ name }) => name !== BENCHMARKS_FOLDER);
  const unsent = new Set(unsentPaths(tree));
  const files: SelectedFiles = { text: "", pictures: [], unread: [] };
  const add = (name: string, text: string) => {
    files.text += `<file name="${name}">\n${text && `${text}\n`}</file>\n\n`;
  };
  let picturesLeft = mostPictures;
  for (const path of selectedPaths) {
    if (!path || path.endsWith(separator) || unsent.has(path)) continue;
    const name = toPromptPath(toRelativePath(path, projectPath ?? "", separator));
    if (await leadsOut(path, projectPath)) {
      add(name, "(Not read: this is a link that leads out of the project.)");
      continue;
    }
    try {
      const content = await readFile(path, projectPath, picturesLeft > 0 ? chatId : undefined);
      if (typeof content === "string") add(name, content);
      else if (content) {
        files.pictures.push({ type: "text", text: `The picture "${name}":` }, ...content);
        picturesLeft -= content.length;
      }
    } catch {
      files.unread.push(name);
      add(name, "(Not here: its contents can't be sent.)");
    }
  }
  return files;
}

/** Returns null if the file is gone, and throws if it's neither text nor a picture that can be sent. */
async function readFile(
  path: string,
  projectPath: string | null | undefined,
  chatId: string | undefined,
): Promise<string | ContentBlock[] | null> {
  const name = pathBaseName(path);
  const type = mimeTypeFromFileName(name) ?? "";
  const kind = attachmentKind(type);
  if (kind?.kind === "image" && projectPath && chatId) return readPicture(path, type, projectPath, chatId);
  const isDocument = kind?.kind === "document";
  const read = isDocument && (await window.hostAPI.attachment.extractFromPath(path, kind.document, name));
  const text = read ? read.ok && read.text : await readFileContent(path);
  if (text === false || text?.includes("\0") || (isDocument && !text?.trim()))
    throw new Error(`No text: ${name}`);
  return text ?? null;
}

/** Lets the host turn the picture into one that every model accepts. */
async function readPicture(
  path: string,
  type: string,
  projectPath: string,
  chatId: string,
): Promise<ContentBlock[]> {
  const { media } = window.hostAPI;
  const saved = await media.save(projectPath, chatId, path, pathBaseName(path), type);
  if (typeof saved === "string") throw new Error(saved);
  return Promise.all(
    [saved, ...(saved.further ?? [])].map(async ({ mediaRef, fileType }) => {
      const data = await media.readBase64(projectPath, chatId, mediaRef);
      void media.delete(projectPath, chatId, mediaRef).catch(() => {});
      return { type: "image", source: { type: "base64", media_type: fileType, data } };
    }),
  );
}
