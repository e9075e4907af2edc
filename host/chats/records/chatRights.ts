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

/** Rights that are neither sealed nor checked, for programs that only read what was said. */
export const rightsAsStored = (newChatMode: () => PermissionMode): ChatRights => ({
  newChatMode,
  sealed: (record) => record,
  checked: (record) => record,
});

export function createChatRights(seal: Seal, newChatMode: () => PermissionMode): ChatRights {
  const textOf = ({ id, permissionMode, allowedCommands, grants }: ChatRecord) =>
    JSON.stringify([id, permissionMode, allowedCommands, grants]);
  return {
    newChatMode,
    sealed: (record) => ({ ...record, seal: seal.make("chat", textOf(record)) }),
    checked(record) {
      if (record.seal && seal.fits(record.seal, "chat", textOf(record))) return record;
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
