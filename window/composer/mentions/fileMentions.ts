import type { FileMentionContext, FileTreeNode } from "../../../contract";
import { createPacer } from "../../context";
import { pathBaseName, pathSep, toRelativePath } from "../../files";
import { createRanking, MAX_MATCHES, scoreMention } from "./ranking";

/** All files and folders that aren't ignored, each folder before its contents. */
function* entriesOf(nodes: readonly FileTreeNode[]): Generator<FileTreeNode> {
  for (const node of nodes) {
    if (node.isIgnored) continue;
    yield node;
    yield* entriesOf(node.children);
  }
}

function filesBelow(folder: FileTreeNode): string[] {
  return Array.from(entriesOf(folder.children)).flatMap((node) => (node.is_directory ? [] : node.path));
}

const toContext = (node: FileTreeNode, projectPath: string): FileMentionContext => ({
  kind: node.is_directory ? "folder" : "file",
  path: node.path,
  displayName: node.name || pathBaseName(node.path),
  relativePath: toRelativePath(node.path, projectPath, pathSep),
  description: node.is_directory ? "Folder" : "File",
});

/** The name that stands for a file in the text. If another mentioned file has that name, it's the path. */
export function nameAmong(file: FileMentionContext, mentioned: readonly FileMentionContext[]): string {
  if (!mentioned.some(({ path }) => pathBaseName(path) === file.displayName)) return file.displayName;
  const path = file.relativePath.replaceAll(pathSep, "/");
  return path.includes("/") ? path : `./${path}`;
}

/** Adds the paths of all files in it to a mentioned folder. */
export const toMentionedFile = (
  context: FileMentionContext,
  tree: readonly FileTreeNode[],
): FileMentionContext => {
  if (context.kind === "file") return context;
  for (const node of entriesOf(tree))
    if (node.path === context.path) return { ...context, expandedPaths: filesBelow(node) };
  return context;
};

/** Finds files and folders. The search pauses now and then, since a project can have 100,000 entries. */
export async function findFileMentions(
  tree: readonly FileTreeNode[],
  projectPath: string,
  query: string,
): Promise<FileMentionContext[]> {
  const wanted = query.toLowerCase();
  // Unicode has two forms for letters with accents. File names on macOS often use the one that nobody types.
  const spellings = [...new Set([wanted.normalize("NFC"), wanted.normalize("NFD")])];
  const pause = createPacer();
  const ranking = createRanking<FileTreeNode>();
  let found = 0;
  for (const node of entriesOf(tree)) {
    const rest = pause();
    if (rest) await rest;
    ranking.add(node, wanted ? scoreNode(spellings, node, projectPath) : 1);
    // Without a query, all entries match equally well, and the first are shown.
    if (!wanted && ++found === MAX_MATCHES) break;
  }
  return ranking.entries().map((node) => toContext(node, projectPath));
}

function scoreNode(spellings: readonly string[], node: FileTreeNode, projectPath: string): number {
  const path = node.path.toLowerCase();
  const name = (node.name || pathBaseName(node.path)).toLowerCase();
  const place = path.slice(projectPath.length + 1);
  return Math.max(...spellings.map((query) => scoreMention(query, name, place, [path])));
}
