/*
 * Answers a window's requests to read and change what a chat's agent may do. Each request is tied
 * to a project by `inProject`, and changes go through `OpenChats`, which stores them and tells its
 * listeners. Commands and other grants are stored apart, but are joined into one list here, with
 * commands under the kind "bash".
 */
import { allowsFileWrites, isValidPermissionMode, PermissionMode } from "../../contract";
import { inProject } from "../channels/inProject";
import { staysInside } from "../disk/followLinks";
import type { KnownProjects } from "../storage/knownProjects";
import type { OpenChats } from "./openChats";

export function permissionChannels(chats: OpenChats, known: KnownProjects) {
  return inProject(known, {
    "chat:loadPermissions": async (_caller, project, chatId) => {
      const record = await chats.record(project, chatId);
      const newChatPermissionMode = chats.newChatMode();
      // A chat without a record gets the mode for new chats, and `chatRecordMissing` tells the
      // caller so.
      const permissionMode = record?.permissionMode ?? newChatPermissionMode;
      return {
        permissionMode,
        fileEditingAllowed: allowsFileWrites(permissionMode),
        chatRecordMissing: record === null,
        newChatPermissionMode,
        granted: {
          title: record?.title ?? "",
          grants: [
            ...(record?.allowedCommands ?? []).map((value) => ({ kind: "bash", value })),
            ...(record?.grants ?? []).map(({ kind, value }) => ({ kind, value: String(value) })),
          ],
        },
      };
    },
    "chat:updatePermissionMode": async (caller, project, chatId, mode) =>
      isValidPermissionMode(mode) && (await chats.setPermissionMode(project, chatId, mode, caller)) !== null,
    "chat:updateFileEditingPermission": async (caller, project, chatId, allowed) => {
      const record = await chats.record(project, chatId);
      // Stops if the mode already gives the wanted answer, so a different mode that also allows
      // writes isn't replaced by `EditFreely`, and listeners aren't told needlessly.
      if (!record || allowsFileWrites(record.permissionMode) === allowed) return;
      const mode = allowed ? PermissionMode.EditFreely : PermissionMode.AskBeforeEdits;
      await chats.setPermissionMode(project, chatId, mode, caller);
    },
    "chat:staysInProject": (_caller, project, path) => staysInside(path, project.folder),
    "chat:grantPermission": (_caller, project, chatId, kind, value) =>
      chats.grant(project, chatId, kind, value),
    "chat:removePermission": (_caller, project, chatId, kind, value) =>
      chats.withdrawGrant(project, chatId, kind, value),
  });
}
