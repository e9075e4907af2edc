import type { ChatMessage, IntraTurnSummary } from "../../../contract";
import { attemptStep } from "../attempt";
import { extendPath } from "../messages/branches";
import { chatPersistence } from "../persistence/chatPersistence";
import { appendNode, hostAppendsNodes } from "./appendNode";
import type { StoreParts } from "./parts";

export interface CompactActions {
  addCompactMessage(chatId: string, node: ChatMessage, expectedRevision?: number): Promise<void>;
  setIntraTurnSummary(chatId: string, messageId: string, summary: IntraTurnSummary | null): Promise<void>;
}

/** sizes measured before a summary are no longer valid */
const UNMEASURED = { liveLastRoundPromptTokens: null, lastApiPromptTokens: null };

export function createCompactActions({ chats, history }: StoreParts): CompactActions {
  /** the window adds the summary itself if the chat has no project, or if the host can't add messages */
  async function appendHere(chatId: string, given: ChatMessage): Promise<void> {
    const parentId = chats.get().getVisibleLeafMessageId(chatId) ?? given.parent_id;
    const node = { ...given, parent_id: parentId };
    const parent = chats.findMessage(chatId, parentId);
    if (parent) chats.replaceMessage(chatId, { ...parent, children_id: [...parent.children_id, node.id] });
    chats.get().appendMessage(chatId, node);

    const state = chats.stateOf(chatId);
    if (!parentId) chats.get().updateChatState(UNMEASURED, chatId);
    else if (state) {
      const branchSelections = { ...state.branchSelections, [parentId]: node.id };
      chats.get().updateChatState({ branchSelections, ...UNMEASURED }, chatId);
    }
    if (state) {
      const path = state.activeBranchPath ?? [];
      const extended = path.length > 0 ? extendPath(path, chats.messagesOf(chatId) ?? [], node) : [node.id];
      chats.get().updateActiveBranchPath(chatId, extended);
    }

    const projectPath = chats.get().getSessionProject(chatId);
    if (projectPath)
      await attemptStep(async () => {
        await history.saveMessages(chatId, [], undefined, { immediate: true });
        const selections = chats.stateOf(chatId)?.branchSelections;
        if (selections) await chatPersistence.saveBranchSelectionsForPath(projectPath, chatId, selections);
      });
  }

  /** Changes fields of a message's data. The window keeps the change even if the host can't store it. */
  async function patchData(chatId: string, messageId: string, patch: object): Promise<boolean> {
    const builder = history.mutationBuilder(chatId, [messageId]);
    const message = chats.findMessage(chatId, messageId);
    if (!message) return false;
    const changed = { ...message, messageData: { ...message.messageData, ...patch } };
    chats.replaceMessage(chatId, changed);
    const saving = attemptStep(() => history.saveMessages(chatId, [changed], builder, { immediate: true }));
    if ("intraTurnSummary" in patch) chats.get().updateChatState(UNMEASURED, chatId);
    await saving;
    return true;
  }

  return {
    addCompactMessage: async (chatId, node, expectedRevision) => {
      const projectPath = chats.get().getSessionProject(chatId);
      if (!projectPath || !hostAppendsNodes()) return appendHere(chatId, node);
      const { turnToken, historyRevision } = chats.stateOf(chatId) ?? {};
      await appendNode(chats, {
        projectPath,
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
