import type { ChatMessage } from "../../../contract";
import { LogCategory, logger } from "../../core";
import {
  type EvictionChoice,
  listEvictionCandidates,
  markEvicted,
  selectToolCallsToEvict,
} from "../messages/eviction";
import { isAssistantMessage } from "../messages/messageKinds";
import { replaceMessages } from "../messages/messageList";
import { needs } from "../needs";
import type { StoreParts } from "./parts";

interface EvictionReport {
  count: number;
  toolCallIds: string[];
  totalEligible: number;
  retained: number;
  totalCandidates: number;
  previouslyEvicted: number;
  protectedCount: number;
}

interface EvictionSweep {
  count: number;
  toolCallIds: string[];
  messagesProcessed: number;
  eligible: number;
  evicted: number;
  readsEligible: number;
  readsEvicted: number;
}

/** Marks tool results whose content prompts replace by a short stub. Marks are never taken back. */
export interface EvictionActions {
  evictOldestToolResults(
    chatId: string,
    messageId: string,
    options: EvictionChoice & { tailFloor?: { budgetTokens: number } },
  ): Promise<EvictionReport>;
  /** the message id only serves the log: every reply is searched */
  markToolResultsEvicted(
    chatId: string,
    hintMessageId: string,
    toolCallIds: string[],
  ): Promise<{ matched: number; unmatched: string[] }>;
  /** marks the results of all replies except the spared one; the reply that `keep` names keeps its last few */
  evictAllPriorCompletedToolResults(
    chatId: string,
    spareMessageId: string,
    keep?: { messageId: string; keepLast: number },
  ): Promise<EvictionSweep>;
}

const LOGGED_IDS = 8;

export function createEvictionActions({ chats, history }: StoreParts): EvictionActions {
  const replies = (chatId: string) => (chats.messagesOf(chatId) ?? []).filter(isAssistantMessage);

  async function store(
    chatId: string,
    changed: ChatMessage[],
    builder: ReturnType<typeof history.mutationBuilder>,
  ): Promise<void> {
    if (changed.length === 0) return;
    chats.install(chatId, { messages: replaceMessages(chats.messagesOf(chatId) ?? [], ...changed) });
    await history.saveMessages(chatId, changed, builder, { immediate: true });
  }

  return {
    evictOldestToolResults: async (chatId, messageId, { tailFloor, ...choice }) => {
      const builder = history.mutationBuilder(chatId);
      const reply = chats.findMessage(chatId, messageId);
      if (!reply || !isAssistantMessage(reply))
        return {
          count: 0,
          toolCallIds: [],
          totalEligible: 0,
          retained: 0,
          totalCandidates: 0,
          previouslyEvicted: 0,
          protectedCount: 0,
        };
      const { nonEvicted, evictedCount } = listEvictionCandidates(reply.messageData);
      const latest = needs.selectTailFloorToolCallIds(reply.messageData, tailFloor);
      const eligible = nonEvicted.filter(({ toolCallId }) => !latest.has(toolCallId));
      const toolCallIds = selectToolCallsToEvict(eligible, choice);
      if (toolCallIds.length > 0) {
        const { data: messageData } = markEvicted(reply.messageData, toolCallIds);
        await store(chatId, [{ ...reply, messageData }], builder);
      }
      return {
        count: toolCallIds.length,
        toolCallIds,
        totalEligible: eligible.length,
        retained: eligible.length - toolCallIds.length,
        totalCandidates: nonEvicted.length + evictedCount,
        previouslyEvicted: evictedCount,
        protectedCount: nonEvicted.length - eligible.length,
      };
    },

    markToolResultsEvicted: async (chatId, hintMessageId, toolCallIds) => {
      const builder = history.mutationBuilder(chatId);
      const remaining = new Set(toolCallIds);
      const wanted = remaining.size;
      const changed: ChatMessage[] = [];
      for (const reply of wanted > 0 ? replies(chatId) : []) {
        const marked = markEvicted(reply.messageData, remaining);
        for (const id of marked.matchedIds) remaining.delete(id);
        if (marked.changed) changed.push({ ...reply, messageData: marked.data });
        if (remaining.size === 0) break;
      }
      const unmatched = [...remaining];
      if (unmatched.length > 0)
        logger.warn(
          LogCategory.CHAT,
          `[ChatStore] markToolResultsEvicted: ${unmatched.length} id(s) matched no message in session ${chatId} (hint messageId=${hintMessageId}): ${unmatched.slice(0, LOGGED_IDS).join(",")}`,
        );
      await store(chatId, changed, builder);
      return { matched: wanted - unmatched.length, unmatched };
    },

    evictAllPriorCompletedToolResults: async (chatId, spareMessageId, keep) => {
      const builder = history.mutationBuilder(chatId);
      const changed: ChatMessage[] = [];
      const toolCallIds: string[] = [];
      let eligible = 0;
      for (const reply of replies(chatId)) {
        if (reply.id === spareMessageId) continue;
        const { nonEvicted } = listEvictionCandidates(reply.messageData);
        const kept = reply.id === keep?.messageId ? Math.max(0, keep.keepLast) : 0;
        const chosen = nonEvicted.slice(0, Math.max(0, nonEvicted.length - kept));
        if (chosen.length === 0) continue;
        const ids = chosen.map(({ toolCallId }) => toolCallId);
        changed.push({ ...reply, messageData: markEvicted(reply.messageData, ids).data });
        toolCallIds.push(...ids);
        eligible += nonEvicted.length;
      }
      await store(chatId, changed, builder);
      const count = toolCallIds.length;
      return {
        count,
        toolCallIds,
        messagesProcessed: changed.length,
        eligible,
        evicted: count,
        readsEligible: eligible,
        readsEvicted: count,
      };
    },
  };
}
