import type { PermissionInfo } from "./permissions";

/**
 * Removes the changed lines from a call before it's stored, since its arguments and the file's diff hold them already.
 */
export function withoutChangedLines<Call extends { permissionInfo?: PermissionInfo }>(call: Call): Call {
  if (call.permissionInfo?.type !== "file_editing") return call;
  const { changed: _, ...permissionInfo } = call.permissionInfo;
  return { ...call, permissionInfo };
}
