import type { PermissionInfo } from "./permissions";

/** A call as it is stored: the lines that it changes in a file stand in its arguments, and in the file's diff. */
export function withoutChangedLines<Call extends { permissionInfo?: PermissionInfo }>(call: Call): Call {
  if (call.permissionInfo?.type !== "file_editing") return call;
  const { changed: _, ...permissionInfo } = call.permissionInfo;
  return { ...call, permissionInfo };
}
