import { type PermissionInfo, PermissionMode } from "../../../contract";

export function ruleFor(mode: PermissionMode, info: PermissionInfo): "allowed" | "ask" | "refused" {
  if (info.type === "question") return "ask";
  // Whether the user has already allowed the script that a command runs, or the page on which a tool works.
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
