/*
 * Searches a chat's replies for tool results by call id, marks them as evicted and stores the
 * changed replies in one save. The set of remaining ids drives the search: it shrinks with each
 * match, ends the loop when it is empty, and what is left at the end is logged and returned as
 * unmatched.
 */
import type { ChatMessage } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { markEvicted } from "../messages/eviction";
import { isAssistantMessage } from "../messages/messageKinds";
import { replaceMessages } from "../messages/messageList";
import type { StoreParts } from "./parts";

/** Marks tool results that prompts replace with a short text. Marks are never removed. */
export interface EvictionActions {
  /** `hintMessageId` is only used for the log, since every reply is searched */
  markToolResultsEvicted(
    chatId: string,
    hintMessageId: string,
    toolCallIds: string[],
  ): Promise<{ matched: number; unmatched: string[] }>;
}

const LOGGED_IDS = 8;

export function createEvictionActions({ chats, history }: StoreParts): EvictionActions {
  return {
    markToolResultsEvicted: async (chatId, hintMessageId, toolCallIds) => {
      const change = history.beginChange(chatId);
      const messages = chats.messagesOf(chatId) ?? [];
      const remaining = new Set(toolCallIds);
      // Counted from the set, so a repeated id counts once: for ["a", "a", "x"] with only "a"
      // found, `matched` is 2 - 1 = 1.
      const wanted = remaining.size;
      const changed: ChatMessage[] = [];
      for (const reply of messages.filter(isAssistantMessage)) {
        if (remaining.size === 0) break;
        const marked = markEvicted(reply.messageData, remaining);
        // A match counts even if the reply needed no change, so matched ids and changed replies
        // are tracked apart.
        for (const id of marked.matchedIds) remaining.delete(id);
        if (marked.changed) changed.push({ ...reply, messageData: marked.data });
      }
      const unmatched = [...remaining];
      if (unmatched.length > 0)
        logger.warn(
          LogCategory.CHAT,
          `[ChatStore] markToolResultsEvicted: ${unmatched.length} id(s) matched no message in session ${chatId} (hint messageId=${hintMessageId}): ${unmatched.slice(0, LOGGED_IDS).join(",")}`,
        );
      if (changed.length > 0) {
        chats.install(chatId, { messages: replaceMessages(messages, ...changed) });
        await change.save(changed);
      }
      return { matched: wanted - unmatched.length, unmatched };
    },
  };
}
