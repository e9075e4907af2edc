import type { PermissionInfo } from "../../../contract";
import { isInside } from "../paths/chatPaths";

/**
 * The user has allowed a tool call as described in `asked`. Returns whether the call, as described in `info`, now needs
 * more than that, for example because a link has changed.
 */
export function wantsMore(info: PermissionInfo, asked: PermissionInfo): boolean {
  switch (info.type) {
    case "file_editing":
      return Boolean(
        asked.type !== "file_editing" ||
          (info.isExternal && !asked.isExternal) ||
          (info.startsPrograms && !asked.startsPrograms),
      );
    case "bash":
      return asked.type !== "bash" || asked.fullCommand !== info.fullCommand;
    case "directory":
      return asked.type === "directory"
        ? !isInside(info.directory, asked.directory)
        : !(asked.type === "file_editing" && asked.isExternal);
    case "browser_script":
      return (
        asked.type !== "browser_script" ||
        asked.scriptDescription !== info.scriptDescription ||
        asked.scriptPreview !== info.scriptPreview
      );
    case "mcp_tool":
      return asked.type !== "mcp_tool" || asked.serverId !== info.serverId;
    case "routine":
      return asked.type !== "routine" || asked.description !== info.description;
    default:
      return false;
  }
}
