import { isWorkingFile, type PermissionInfo, workingScriptOf } from "../../../contract";
import { isDangerous, isOutsideProject } from "./PermissionWarnings";

/** They say what they say without being drawn first, so that their text answers the question. */
const IS_PLAIN_TEXT = /\.(md|txt|csv)$/i;

/**
 * What code is for that makes a document or, in the studio, is one. Who asked for a letter can judge that, and may look
 * at the code. It's empty where the agent didn't say it, and missing where all is to be shown.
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
