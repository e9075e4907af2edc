/** Keeps what files were before a chat changed them, so that every change can be reviewed and taken back. */
export interface FileChanges {
  /**
   * Stores the file as it is, durably. Call it before a chat writes a file, and before asking the user
   * whether it may: the user can write the file while the question is open.
   */
  beginWrite(file: ChatFile): Promise<ChatWrite>;
  /** A command of the chat has ended: finds out which of the files under review it changed. */
  checkAfterCommand(chatId: string): Promise<void>;
}

export interface ChatFile {
  chatId: string;
  projectDir?: string;
  /** absolute */
  filePath: string;
}

/** Settle each one, with `finish` once the file is written, else with `cancel`. */
export interface ChatWrite {
  finish(): Promise<void>;
  /** Forgets the snapshot, unless the file was changed meanwhile. */
  cancel(): Promise<void>;
}
