import { isValidPermissionMode, type PermissionMode } from "../../../contract";
import type { Seal } from "../../storage/seals";
import type { ChatRecord } from "../chats";

/** A chat's mode and grants lie in the project's folder, so they count only under the user's seal. */
export interface ChatRights {
  newChatMode(): PermissionMode;
  /** for a record that is about to be stored */
  sealed(record: ChatRecord): ChatRecord;
  /** for a record that was read: without a seal that fits, it has no grants and no more than a new chat's mode */
  checked(record: ChatRecord): ChatRecord;
}

export function createChatRights(seal: Seal, newChatMode: () => PermissionMode): ChatRights {
  const sealOf = ({ id, permissionMode, allowedCommands, grants }: ChatRecord) =>
    seal("chat", JSON.stringify([id, permissionMode, allowedCommands, grants]));
  return {
    newChatMode,
    sealed: (record) => ({ ...record, seal: sealOf(record) }),
    checked(record) {
      if (record.seal && record.seal === sealOf(record)) return record;
      const present = newChatMode();
      const { permissionMode } = record;
      // A lower mode gives nothing, and may be the user's own choice in a project that was moved.
      const isLower = isValidPermissionMode(permissionMode) && permissionMode < present;
      if (
        (isLower || permissionMode === present) &&
        !record.allowedCommands &&
        !record.grants &&
        !record.seal
      )
        return record;
      const { allowedCommands: _commands, grants: _grants, seal: _seal, ...rest } = record;
      return { ...rest, permissionMode: isLower ? permissionMode : present };
    },
  };
}
