import { open, stat } from "node:fs/promises";
import { dirname } from "node:path";
import { isInside } from "../disk/followLinks";
import { isBinary } from "../disk/textEncoding";
import { writtenPath } from "../disk/writtenPath";
import type { Project } from "../storage/knownProjects";
import { isInOwnFolder } from "../storage/usersProjects";

export type EditorTarget =
  | { success: true; filePath: string }
  | {
      success: false;
      code?: "FILE_NOT_FOUND" | "NOT_A_FILE" | "NOT_TEXT";
      reason?: "no_project" | "outside_project";
    };

/**
 * Returns the full path of a file that a text names. If it was moved since the text was written, `presentPath` tells its new
 * path.
 */
export async function findNamedFile(
  folder: string,
  written: string,
  presentPath: (path: string) => Promise<string>,
): Promise<string> {
  const path = writtenPath(folder, written);
  return (await stat(path).catch(() => null)) ? path : presentPath(path);
}

/**
 * Finds the file to open in the editor when the user clicks a link in a chat. `known` holds all the user's projects.
 */
export async function findEditorFile(
  project: string | null,
  path: string,
  known: readonly Project[],
  presentPath: (path: string) => Promise<string>,
): Promise<EditorTarget> {
  if (!project) return { success: false, reason: "no_project" };
  const filePath = await findNamedFile(project, path, presentPath);
  // The file may lie in another project or worktree: a routine (a task that an agent does at set times) may have worked
  // there, and its report links to the files.
  const isInProject = [project, ...known.map(({ folder }) => folder)].some((folder) =>
    isInside(filePath, folder),
  );
  if (!isInProject && !isInOwnFolder(dirname(filePath))) return { success: false, reason: "outside_project" };
  const found = await stat(filePath).catch(() => null);
  if (!found) return { success: false, code: "FILE_NOT_FOUND" };
  if (!found.isFile()) return { success: false, code: "NOT_A_FILE" };
  if (await holdsNoText(filePath)) return { success: false, code: "NOT_TEXT" };
  return { success: true, filePath };
}

async function holdsNoText(filePath: string): Promise<boolean> {
  const file = await open(filePath).catch(() => null);
  if (!file) return false;
  const { buffer, bytesRead } = await file.read(Buffer.alloc(8000), 0, 8000, 0).finally(() => file.close());
  return isBinary(buffer.subarray(0, bytesRead));
}
