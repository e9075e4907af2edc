/** Error codes for changes of stored messages. Callers and logs identify errors by these texts. */
export const HistoryError = {
  /** the change doesn't match the stored messages */
  Conflict: "CHAT_HISTORY_MUTATION_CONFLICT",
  /** only adding or deleting messages may change the message tree */
  Structural: "CHAT_HISTORY_STRUCTURAL_MUTATION_REQUIRED",
  AppendMissing: "CHAT_HISTORY_APPEND_MISSING",
  /** the chat hasn't been loaded yet */
  NotHydrated: "CHAT_HISTORY_NOT_HYDRATED",
} as const;
