import { isValidPermissionMode, type PermissionMode } from "../../../contract";
import type { Seal } from "../../storage/seals";
import type { ChatRecord } from "../chats";

/**
 * Protects a chat's permission mode and grants with a seal. They are stored in the project's folder, which may come
 * from somebody else.
 */
export interface ChatRights {
  newChatMode(): PermissionMode;
  /** adds the seal to a record that is about to be stored */
  sealed(record: ChatRecord): ChatRecord;
  /** removes the grants from a record whose seal doesn't fit, and lowers its mode to at most that of a new chat */
  checked(record: ChatRecord): ChatRecord;
}

/** Rights that are neither sealed nor checked, for programs that only read chats. */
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
      // The seal is missing or doesn't fit. That is so in every copy of a project, since its chats have new ids. A
      // lower mode is kept all the same: it's harmless, and the user may have chosen it before the project was copied.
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
