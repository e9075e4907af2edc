import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import { resolve, sep } from "node:path";

export type EditorTarget =
  | { success: true; filePath: string }
  | { success: false; code?: "FILE_NOT_FOUND" | "NOT_A_FILE"; reason?: "no_project" | "outside_project" };

/** Finds the file that a link of a chat names, in the project or by its full path. */
export async function findEditorFile(project: string | null, path: string): Promise<EditorTarget> {
  if (!project) return { success: false, reason: "no_project" };
  const filePath = resolve(project, path.replace(/^~(?=$|[/\\])/, homedir()));
  if (!filePath.startsWith(project + sep)) return { success: false, reason: "outside_project" };
  const found = await stat(filePath).catch(() => null);
  if (!found) return { success: false, code: "FILE_NOT_FOUND" };
  return found.isFile() ? { success: true, filePath } : { success: false, code: "NOT_A_FILE" };
}
