import { isWorkingFile, type PermissionInfo } from "../../../contract";
import { isDangerous, isOutsideProject } from "./PermissionWarnings";

const RUNS_SCRIPT = /^(?:python3?|node) (?:"([^"`$\n]+)"|'([^'\n]+)'|((?:[^\s"'`;&|<>$()\\]|\\ )+))$/;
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
  if (info.type !== "bash") return undefined;
  const script = RUNS_SCRIPT.exec(info.fullCommand.trim())?.slice(1).find(Boolean) ?? "";
  const { description } = (args ?? {}) as { description?: unknown };
  return isWorkingFile(script) && !script.includes("..") && description ? String(description) : undefined;
}
