export interface RestoreActions {
  /** one load at a time for each chat; rejects when the host can't answer */
  _restoreChatMessages(sessionId: string): Promise<void>;
  /** never rejects */
  _restoreChatState(sessionId: string): Promise<void>;
}
