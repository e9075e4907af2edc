import { LogCategory, logger } from "../../core";
import type { ChatSessionState } from "./chatState";
import type { StoreParts } from "./parts";
import { releaseTurnAfterWrites } from "./turnRelease";

export interface TurnActions {
  /** marks the chat as generating, and returns the turn's token, which is new unless one was reserved */
  beginTurn(sessionId: string, extra?: Partial<ChatSessionState>, reservedToken?: string): string;
  /**
   * Ends the turn, and informs the host once everything is stored. Returns false if it isn't the chat's current turn.
   * null as the token ends any turn without informing the host.
   */
  endTurn(sessionId: string, token: string | null, extra?: Partial<ChatSessionState>): boolean;
}

export function createTurnActions({ chats }: StoreParts): TurnActions {
  return {
    beginTurn: (sessionId, extra, reservedToken) => {
      const turnToken = reservedToken ?? crypto.randomUUID();
      chats.get().updateChatState({ ...extra, isGenerating: true, turnToken, hasError: false }, sessionId);
      return turnToken;
    },

    endTurn: (sessionId, token, extra) => {
      const { updateChatState, resetContextCompacting } = chats.get();
      if (token !== null) {
        const isCurrent = chats.stateOf(sessionId)?.turnToken === token;
        void releaseTurnAfterWrites(sessionId, token, () => {
          const isIdle = chats.stateOf(sessionId)?.turnToken === null;
          if (isCurrent && isIdle) updateChatState({ hasError: true }, sessionId);
        });
        if (!isCurrent) return false;
      }
      const compacting = chats.stateOf(sessionId)?.contextCompactingCount ?? 0;
      if (compacting > 0) {
        logger.warn(
          LogCategory.CHAT,
          `[ChatStore] endTurn: resetting non-zero contextCompactingCount=${compacting} for session ${sessionId.slice(0, 8)} (stale compacting counter)`,
        );
        resetContextCompacting(sessionId);
      }
      updateChatState({ ...extra, isGenerating: false, turnToken: null, pendingUserTurn: null }, sessionId);
      return true;
    },
  };
}
