/** The files chosen as context for a chat. `persist` is true unless it is given as false. */
export interface SelectionActions {
  setSelectedPaths(paths: Iterable<string>): void;
  setSelectedPathsForChat(
    projectPath: string | null,
    sessionId: string,
    paths: Iterable<string>,
    options?: { persist?: boolean },
  ): Promise<void>;
  setSelectedPathsForActiveChat(paths: Iterable<string>, options?: { persist?: boolean }): Promise<void>;
}
