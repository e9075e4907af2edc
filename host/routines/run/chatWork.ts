import { setTimeout as sleep } from "node:timers/promises";
import { type AssistantMessageData, ROUTINE_FAILURE_MESSAGES } from "../../../contract";
import type { Agent } from "../../agent/openAgent";
import type { Chats } from "../../chats/chats";
import type { OpenTurns } from "../../turns/openTurns";

const POLL_MS = 50;
/** Between a task's end, its notification and the turn that takes it up, a chat seems to rest. */
const REST_MS = 1500;
/** A page holds a notification back for up to a minute; one that waits longer wakes nobody. */
const UNREAD_MS = 75_000;
const LAST_WRITES_MS = 5000;

/** What goes on in a run's chat. */
export interface ChatWork {
  /** resolves when no turn, no agent and no notification is left, or with the signal */
  rests(chatId: string, signal: AbortSignal): Promise<void>;
  /** the note for a last reply that failed, else null */
  lastFailure(project: string, chatId: string): Promise<string | null>;
  hasAnswer(project: string, chatId: string): Promise<boolean>;
  /** ends its commands and agents, and gives its page a moment to store the reply */
  end(chatId: string): Promise<void>;
  close: Chats["close"];
}

export function createChatWork(
  turns: Pick<OpenTurns, "running" | "stop">,
  { tasks, notifications }: Pick<Agent, "tasks" | "notifications">,
  chats: Pick<Chats, "history" | "close">,
): ChatWork {
  const isAtWork = (chatId: string) =>
    turns.running(chatId) !== null ||
    tasks.list(chatId).some(({ type, status }) => type === "agent" && status === "running");

  function restNeeded(chatId: string): number {
    if (notifications.peek(chatId).length > 0) return UNREAD_MS;
    return tasks.list(chatId).length > 0 ? REST_MS : 0;
  }

  return {
    async rests(chatId, signal) {
      let workedAt = performance.now();
      while (!signal.aborted) {
        if (isAtWork(chatId)) workedAt = performance.now();
        else if (performance.now() - workedAt >= restNeeded(chatId)) return;
        await sleep(POLL_MS);
      }
    },
    async lastFailure(project, chatId) {
      const { messages } = await chats.history(project, chatId);
      const reply = messages.findLast(({ isUser, isCompact }) => !isUser && !isCompact);
      const { stopReason, errorMessage } = (reply?.messageData ?? {}) as Partial<AssistantMessageData>;
      if (stopReason === "timeout") return errorMessage || ROUTINE_FAILURE_MESSAGES.modelQuiet;
      return stopReason === "error" ? errorMessage || ROUTINE_FAILURE_MESSAGES.endedWithError : null;
    },
    async hasAnswer(project, chatId) {
      const { messages } = await chats.history(project, chatId);
      return messages.some(
        ({ isUser, messageData }) =>
          !isUser && (messageData as Partial<AssistantMessageData>).responseContent?.length,
      );
    },
    async end(chatId) {
      await turns.stop(chatId, { keepBackgroundTasks: false });
      const limit = performance.now() + LAST_WRITES_MS;
      while (turns.running(chatId) && performance.now() < limit) await sleep(POLL_MS);
    },
    close: (project, chatId) => chats.close(project, chatId),
  };
}
