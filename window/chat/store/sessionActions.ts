import type { ChatMessage } from "../../../contract";

/** Which chats the window holds, which one is active and where each belongs. */
export interface SessionActions {
  /** the chat's recorded project, else the one that the window shows */
  getSessionProject(sessionId: string | null | undefined): string | null;
  /** as `getSessionProject`, but a chat that isn't active must have a recorded project */
  getOwnedSessionProject(sessionId: string | null | undefined): string | null;
  setSessionProject(sessionId: string, projectPath: string): void;
  setCurrentPath(path: string | null): void;
  setActiveSession(sessionId: string): void;
  /** gives the chat an empty list and a default state without making it active */
  ensureSessionInitialized(sessionId: string): void;
  ensureSessionHydrated(sessionId: string): Promise<void>;
  /** drops chats that aren't open; with a project, only those that may belong to it */
  ensureSessionsSynced(
    openIds: ReadonlySet<string>,
    restoreIds: ReadonlySet<string>,
    projectPath?: string | null,
  ): void;
  setMessages(sessionId: string, messages: ChatMessage[]): void;
  appendMessage(sessionId: string, message: ChatMessage): void;
  dropSessionMessages(sessionId: string): void;
  purgeSession(sessionId: string): void;
}
