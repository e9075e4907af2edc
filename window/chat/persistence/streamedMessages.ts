/*
 * Keeps the latest version of each streamed message by chat until a timer or a caller flushes
 * them, then appends them one by one. All functions work on one map, in which an entry lives from
 * the first collected message until it is flushed or dropped. Removing an entry also stops its
 * timers.
 */
import type { ChatMessage } from "../../../contract";
import { createStreamTimers, type StreamTimers } from "./streamTimers";

interface PendingMessages {
  projectPath: string;
  messages: Map<string, ChatMessage>;
  timers: StreamTimers;
}

/** Collects the updates of a streamed reply, for a host that receives whole messages. */
export function createStreamedMessages(
  append: (projectPath: string, chatId: string, message: ChatMessage) => Promise<void>,
) {
  const pending = new Map<string, PendingMessages>();

  function collect(projectPath: string, chatId: string, message: ChatMessage): void {
    const entry = pending.get(chatId);
    if (entry) {
      entry.projectPath = projectPath;
      entry.timers.restartIdle();
    }
    const { messages } = entry ?? start(projectPath, chatId);
    // A later version replaces the earlier one but keeps its place, so messages are appended in
    // the order in which they first arrived.
    messages.set(message.id, message);
  }

  function start(projectPath: string, chatId: string): PendingMessages {
    const entry = { projectPath, messages: new Map(), timers: createStreamTimers(() => flush(chatId)) };
    pending.set(chatId, entry);
    return entry;
  }

  function take(chatId: string): PendingMessages | undefined {
    const entry = pending.get(chatId);
    entry?.timers.clear();
    pending.delete(chatId);
    return entry;
  }

  function flush(chatId: string): void {
    const entry = take(chatId);
    for (const message of entry?.messages.values() ?? [])
      append(entry?.projectPath ?? "", chatId, message).catch(() => {});
  }

  /** Removes one collected message, or all, because the next write already contains them. */
  function drop(chatId: string, messageId?: string): void {
    const messages = pending.get(chatId)?.messages;
    if (messageId !== undefined) messages?.delete(messageId);
    // Once the last message is gone, the entry must go too, or `hasPending` would still return
    // true.
    if (messageId === undefined || messages?.size === 0) take(chatId);
  }

  return { collect, flush, drop, hasPending: (chatId: string): boolean => pending.has(chatId) };
}
