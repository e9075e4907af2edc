import { type PermissionInfo, PermissionMode } from "../../../contract";

/**
 * Tells whether an agent may do something at once, must ask the user first, or may not do it at all. This depends on
 * the permission mode that the user has chosen for the chat.
 */
export function ruleFor(mode: PermissionMode, info: PermissionInfo): "allowed" | "ask" | "refused" {
  if (info.type === "question") return "ask";
  // True if the user has already allowed what this request is about: the script that a command runs, or the web page on
  // which a browser tool works.
  const isCovered = "isCovered" in info && info.isCovered === true;
  switch (mode) {
    case PermissionMode.EverythingYes:
      return "allowed";
    case PermissionMode.ReadOnly:
      return info.type === "read_only" ? "allowed" : "refused";
    case PermissionMode.ConfirmAll:
      return "ask";
    case PermissionMode.AskBeforeEdits:
      return info.type === "read_only" || isCovered ? "allowed" : "ask";
    case PermissionMode.EditFreely:
      return info.type === "read_only" ||
        isCovered ||
        (info.type === "file_editing" && !info.isExternal && !info.startsPrograms)
        ? "allowed"
        : "ask";
  }
}
