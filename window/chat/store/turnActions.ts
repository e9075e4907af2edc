import type { ChatSessionState } from "./chatState";

export interface TurnActions {
  /** marks the chat as generating; answers the turn's token, a fresh one unless one was reserved */
  beginTurn(sessionId: string, extra?: Partial<ChatSessionState>, reservedToken?: string): string;
  /**
   * Ends the turn and releases it with the host once everything is written. False when another turn
   * has taken the chat over; null ends whatever runs, without a release.
   */
  endTurn(sessionId: string, token: string | null, extra?: Partial<ChatSessionState>): boolean;
}
