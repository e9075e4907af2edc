/**
 * Names the outcomes of a file edit as constants, with a type of their values.
 */
export const FileEditOutcome = {
  NO_EDITS: "no_edits",
  MERGE_FAIL: "merge_fail",
  EARLY_EXIT: "early_exit",
  SAVE_CONFLICT: "save_conflict",
  NO_USER_CHANGES: "no_user_changes",
  HAS_USER_CHANGES: "has_user_changes",
} as const;
export type FileEditOutcome = (typeof FileEditOutcome)[keyof typeof FileEditOutcome];
