/** How much a chat's agent may do without asking. The numbers are stored with chats and settings. */
export const PermissionMode = {
  ReadOnly: 0,
  ConfirmAll: 1,
  AskBeforeEdits: 2,
  EditFreely: 3,
  EverythingYes: 4,
} as const;
export type PermissionMode = (typeof PermissionMode)[keyof typeof PermissionMode];

/** The order in which a user steps through the modes. */
export const PERMISSION_MODE_ORDER: readonly PermissionMode[] = [0, 1, 2, 3, 4];

export const PERMISSION_MODE_LABELS: Record<PermissionMode, string> = {
  0: "Chat",
  1: "Confirm all",
  2: "Confirm writes",
  3: "Automatic writes",
  4: "Vantre take the wheel",
};

export const isValidPermissionMode = (value: unknown): value is PermissionMode =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) <= 4;

export const allowsFileWrites = (mode: PermissionMode): boolean => mode >= PermissionMode.EditFreely;

/** The permission mode of a stored record. Old records only say whether files may be edited. */
export function resolvePermissionMode(record: {
  permissionMode?: unknown;
  fileEditingAllowed?: unknown;
}): PermissionMode {
  if (isValidPermissionMode(record.permissionMode)) return record.permissionMode;
  return record.fileEditingAllowed === true ? PermissionMode.EditFreely : PermissionMode.AskBeforeEdits;
}
