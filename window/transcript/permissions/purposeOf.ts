import { isWorkingFile, type PermissionInfo, workingScriptOf } from "../../../contract";
import { isDangerous, isOutsideProject } from "./PermissionWarnings";

/** Files that can be judged by reading their text. */
const IS_PLAIN_TEXT = /\.(md|txt|csv)$/i;

/** What a command does, as the agent says. */
export function descriptionOf(args: unknown): string | undefined {
  const { description } = (args ?? {}) as { description?: unknown };
  return description ? String(description) : undefined;
}

/**
 * The purpose that the agent gave for an edit or a command, if it's shown in place of the code, which is then
 * folded. That is so for scripts that make a document, and in the studio for all files but plain text. It's
 * empty for an edit without a purpose, and undefined if the code must be shown.
 */
export function purposeOf(info: PermissionInfo, args: unknown, isStudio: boolean): string | undefined {
  if (isDangerous(info) || isOutsideProject(info)) return undefined;
  if (info.type === "file_editing") {
    const isCode = isWorkingFile(info.filepath) || (isStudio && !IS_PLAIN_TEXT.test(info.filepath));
    return isCode ? (info.editWhat ?? "") : undefined;
  }
  return info.type === "bash" && workingScriptOf(info.fullCommand) ? descriptionOf(args) : undefined;
}
