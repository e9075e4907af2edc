/** Error texts of the history protocol. Callers and logs know them by these words. */
export const HistoryError = {
  /** the change doesn't fit what is stored */
  Conflict: "CHAT_HISTORY_MUTATION_CONFLICT",
  /** only an append or a delete may change a message's place in the tree */
  Structural: "CHAT_HISTORY_STRUCTURAL_MUTATION_REQUIRED",
  /** a host that keeps revisions takes no whole lists */
  MutationRequired: "CHAT_HISTORY_MUTATION_REQUIRED",
  Unavailable: "CHAT_HISTORY_MUTATION_API_UNAVAILABLE",
  AppendMissing: "CHAT_HISTORY_APPEND_MISSING",
  /** the chat hasn't been loaded yet */
  NotHydrated: "CHAT_HISTORY_NOT_HYDRATED",
} as const;
