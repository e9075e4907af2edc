import { isWorkingFile, type PermissionInfo, workingScriptOf } from "../../../contract";
import { isDangerous, isOutsideProject } from "./PermissionWarnings";

/** Files that can be judged by reading their text. */
const IS_PLAIN_TEXT = /\.(md|txt|csv)$/i;

/**
 * The purpose that the agent gave for a script that makes a document, or in the studio for editing any file that
 * isn't plain text. It's shown in place of the code, which is folded. It's empty for an edit without a purpose,
 * and undefined if the code must be shown.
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
