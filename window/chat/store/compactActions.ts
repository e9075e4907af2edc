/*
 * Adds summary messages to a chat and sets or removes the summary inside a reply. Both change what
 * the next prompt contains, so both also clear the sizes measured before. A new summary message
 * clears them only after it was appended, while a change inside a reply shows in the window before
 * the host has stored it.
 */
import type { ChatMessage, IntraTurnSummary } from "../../../contract";
import { attemptStep } from "../attempt";
import { appendNode } from "./appendNode";
import type { StoreParts } from "./parts";

export interface CompactActions {
  addCompactMessage(chatId: string, node: ChatMessage, expectedRevision?: number): Promise<void>;
  setIntraTurnSummary(chatId: string, messageId: string, summary: IntraTurnSummary | null): Promise<void>;
}

/** sizes measured before a summary are no longer valid */
const UNMEASURED = { liveLastRoundPromptTokens: null, lastApiPromptTokens: null };

export function createCompactActions({ chats, history }: StoreParts): CompactActions {
  /** Changes fields of a message's data. The window keeps the change even if the host can't store it. */
  async function patchData(chatId: string, messageId: string, patch: object): Promise<boolean> {
    const change = history.beginChange(chatId, [messageId]);
    const message = chats.findMessage(chatId, messageId);
    if (!message) return false;
    const changed = { ...message, messageData: { ...message.messageData, ...patch } };
    chats.replaceMessage(chatId, changed);
    // Starts the save without waiting for it, so the outdated sizes are cleared right away and not
    // after the host's answer.
    const saving = attemptStep(() => change.save([changed]));
    // Tests for the key and not its value: removing a summary passes `undefined` under this key,
    // and that makes the measured sizes invalid too.
    if ("intraTurnSummary" in patch) chats.get().updateChatState(UNMEASURED, chatId);
    await saving;
    return true;
  }

  return {
    addCompactMessage: async (chatId, node, expectedRevision) => {
      const { turnToken, historyRevision } = chats.stateOf(chatId) ?? {};
      await appendNode(chats, {
        chatId,
        token: turnToken ?? undefined,
        message: node,
        expectedRevision: expectedRevision ?? historyRevision,
      });
      chats.get().updateChatState(UNMEASURED, chatId);
    },

    setIntraTurnSummary: async (chatId, messageId, summary) => {
      await patchData(chatId, messageId, { intraTurnSummary: summary ?? undefined });
    },
  };
}
