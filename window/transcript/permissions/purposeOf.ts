import { isWorkingFile, type PermissionInfo, workingScriptOf } from "../../../contract";
import { isDangerous, isOutsideProject } from "./PermissionWarnings";

/** Files whose text can be judged as it stands, without being drawn first. */
const IS_PLAIN_TEXT = /\.(md|txt|csv)$/i;

/**
 * What code is for that makes a document or, in the studio, is one. The user can judge that without reading the
 * code, which stays at hand. It's empty if the agent didn't say it, and undefined if everything must be shown.
 */
export function purposeOf(info: PermissionInfo, args: unknown, isStudio: boolean): string | undefined {
  if (isDangerous(info) || isOutsideProject(info)) return undefined;
  if (info.type === "file_editing") {
    const isCode = isWorkingFile(info.filepath) || (isStudio && !IS_PLAIN_TEXT.test(info.filepath));
    return isCode ? (info.editWhat ?? "") : undefined;
  }
  if (info.type !== "bash" || !workingScriptOf(info.fullCommand)) return undefined;
  const { description } = (args ?? {}) as { description?: unknown };
  return description ? String(description) : undefined;
}
