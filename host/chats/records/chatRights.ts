import { isValidPermissionMode, type PermissionMode } from "../../../contract";
import type { Seal } from "../../storage/seals";
import type { ChatRecord } from "../chats";

/**
 * Protects a chat's permission mode and grants with a seal. They lie in the project's folder, where others could have
 * written them.
 */
export interface ChatRights {
  newChatMode(): PermissionMode;
  /** adds the seal to a record that is about to be stored */
  sealed(record: ChatRecord): ChatRecord;
  /** removes the grants from a record whose seal doesn't fit, and lowers its mode to at most that of a new chat */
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
      // A lower mode is kept: it's harmless, and may be the user's own choice from before the project was moved.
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
