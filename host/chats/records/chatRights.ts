import { isValidPermissionMode, type PermissionMode } from "../../../contract";
import type { Seal } from "../../storage/seals";
import type { ChatRecord } from "../chats";

/**
 * A chat's file may come from somebody else, for example with a copied project. So Vantre adds a seal when it stores a
 * chat's permission mode and grants. They only count if the seal proves that the user's own Vantre stored them.
 */
export interface ChatRights {
  newChatMode(): PermissionMode;
  sealed(record: ChatRecord): ChatRecord;
  /** lowers a record's rights to those of a new chat if its seal doesn't fit */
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
      // A mode that allows less is harmless, and may be the user's own choice from before the project was copied.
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
