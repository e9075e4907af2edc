import { isWorkingFile, type PermissionInfo } from "../../../contract";
import { isDangerous, isOutsideProject } from "./PermissionWarnings";

const RUNS_WORKING_SCRIPT = /^(python3?|node) (["']?)([^\s"'`;&|<>$()]+)\2$/;

/**
 * What a script makes that was written to make a document. Who asked for a letter can judge that, and may look at the
 * code.
 */
export function purposeOf(info: PermissionInfo, args: unknown): string | undefined {
  if (info.type === "file_editing" && !isDangerous(info) && !isOutsideProject(info))
    return isWorkingFile(info.filepath) ? info.editWhat : undefined;
  if (info.type !== "bash" || isDangerous(info)) return undefined;
  const script = RUNS_WORKING_SCRIPT.exec(info.fullCommand.trim())?.[3] ?? "";
  const { description } = (args ?? {}) as { description?: unknown };
  return isWorkingFile(script) && !script.includes("..") ? String(description ?? "") : undefined;
}
