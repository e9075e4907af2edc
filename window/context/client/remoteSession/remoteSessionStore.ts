import { create } from "zustand";
import type { SessionEventRecord } from "../../../../contract";
import { DEFAULT_REMOTE_SESSION, foldEvent } from "./foldEvent";
import type { PermissionAnswerOptions, RemoteSessionState } from "./types";

export interface RemoteSessionStore {
  /** by chat id; each change creates a new record */
  bySession: Readonly<Record<string, RemoteSessionState>>;
  applyEnvelope(envelope: SessionEventRecord): void;
  /** removes a message that was moved back into its composer, since the host may have ended and can't report it */
  dropQueued(chatId: string, queueId: string): void;
  noteBranchMoved(chatId: string): void;
  clearSession(chatId: string): void;
  /** does nothing unless a question or permission request is open */
  answerPermission(chatId: string, approved: boolean, options?: PermissionAnswerOptions): void;
}

/** The number of the last event that was applied to each chat. */
const lastNumbers = new Map<string, number>();

/** The queues of chats, and the turns that other windows or devices run, as the host reports them. */
export const useRemoteSessionStore = create<RemoteSessionStore>()((set, get) => {
  function change(chatId: string, next: (state: RemoteSessionState) => RemoteSessionState): void {
    const state = get().bySession[chatId] ?? DEFAULT_REMOTE_SESSION;
    const changed = next(state);
    if (changed !== state) set(({ bySession }) => ({ bySession: { ...bySession, [chatId]: changed } }));
  }

  return {
    bySession: {},

    applyEnvelope: ({ chatId, seq, resync, event }) => {
      if (!chatId) return;
      if (!resync) {
        if (seq <= (lastNumbers.get(chatId) ?? 0)) return;
        lastNumbers.set(chatId, seq);
      }
      change(chatId, (state) => foldEvent(state, event));
    },

    dropQueued: (chatId, queueId) =>
      change(chatId, (state) =>
        state.queued.some((one) => one.queueId === queueId)
          ? { ...state, queued: state.queued.filter((one) => one.queueId !== queueId) }
          : state,
      ),

    noteBranchMoved: (chatId) => change(chatId, (state) => ({ ...state, branchMovedAt: Date.now() })),

    clearSession: (chatId) => {
      lastNumbers.delete(chatId);
      if (!(chatId in get().bySession)) return;
      const { [chatId]: _, ...bySession } = get().bySession;
      set({ bySession });
    },

    answerPermission: (chatId, approved, { saveToChat = false, denialReason, userAnswers } = {}) => {
      const permission = get().bySession[chatId]?.permission;
      if (!permission) return;
      window.hostAPI.remoteSession.respondPermission({
        requestId: permission.requestId,
        approved,
        saveToChat,
        ...(denialReason !== undefined && { denialReason }),
        ...(userAnswers !== undefined && { userAnswers }),
      });
      change(chatId, (state) => ({ ...state, permission: null }));
    },
  };
});
