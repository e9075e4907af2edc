import { type PermissionInfo, PermissionMode } from "../../../contract";

/**
 * What a chat's mode says to something a call wants to do: go on, ask the user, or don't. A chat that
 * may only read asks nothing; what it may not do fails.
 */
export function ruleFor(mode: PermissionMode, info: PermissionInfo): "allowed" | "ask" | "refused" {
  if (info.type === "question") return "ask";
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
