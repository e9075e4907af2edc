import { setTimeout as sleep } from "node:timers/promises";
import {
  type AssistantMessageData,
  type PermissionInfo,
  type PermissionMode,
  ROUTINE_FAILURE_MESSAGES,
} from "../../../contract";
import type { Agent } from "../../agent/openAgent";
import { ruleFor } from "../../agent/permissions/modeRules";
import type { OpenChats } from "../../chats/openChats";
import type { Project } from "../../storage/knownProjects";
import type { OpenTurns } from "../../turns/openTurns";
import { hadToAsk, lacked, type Outcome } from "./outcome";

const POLL_MS = 50;
/**
 * When a background task of the chat has ended, the model begins another reply after a moment, to use the result. So a
 * chat that had such tasks only counts as done when nothing has happened in it for this long.
 */
const REST_MS = 1500;
/**
 * A chat can have notifications that the model hasn't read yet, such as the result of a background task. The chat then
 * counts as done only after this time, since the window that runs it can take up to a minute to give them to the model.
 */
const UNREAD_MS = 75_000;
const LAST_WRITES_MS = 5000;

/**
 * A routine is a task that an agent does at set times, in a new chat for each run. No user is there to answer its
 * questions. This makes the chat of a run, and finds out when its work is done.
 */
export interface ChatWork {
  /** Makes the chat. `end` is called if the agent can't go on without an answer or a permission from the user. */
  begin(
    project: Project,
    chat: { id: string; title: string; permissionMode: PermissionMode },
    end: (outcome: Outcome) => void,
  ): Promise<void>;
  /**
   * Resolves when the chat's work is done: no reply is being written, no agent that the chat has started is working,
   * and no notification is left to read. Also resolves when `signal` aborts.
   */
  rests(chatId: string, signal: AbortSignal): Promise<void>;
  lastFailure(project: Project, chatId: string): Promise<string | null>;
  hasAnswer(project: Project, chatId: string): Promise<boolean>;
  /** Ends everything that still runs in the chat. Removes the chat if it has no messages. */
  end(project: Project, chatId: string): Promise<void>;
}

export function createChatWork(
  turns: Pick<OpenTurns, "running" | "stop">,
  { tasks, notifications, requests }: Pick<Agent, "tasks" | "notifications" | "requests">,
  chats: Pick<OpenChats, "history" | "create" | "remove">,
): ChatWork {
  /**
   * During a run, all questions to the user are denied. For each chat's id, this holds the function that allows them
   * again.
   */
  const allowQuestions = new Map<string, () => void>();
  const isAtWork = (chatId: string) =>
    turns.running(chatId) !== null ||
    tasks.list(chatId).some(({ type, status }) => type === "agent" && status === "running");

  function restNeeded(chatId: string): number {
    if (notifications.peek(chatId).length > 0) return UNREAD_MS;
    return tasks.list(chatId).length > 0 ? REST_MS : 0;
  }

  return {
    async begin(project, chat, end) {
      const stopAsking = requests.leaveAlone(chat.id, ({ permissionInfo: info, mode }) =>
        end(ruleFor(mode(), info) === "refused" ? lacked(wishOf(info), mode()) : hadToAsk(wishOf(info))),
      );
      allowQuestions.set(chat.id, stopAsking);
      await chats.create(project, { ...chat, sessionType: "routine" });
    },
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
      return stopReason === "error" ? errorMessage || ROUTINE_FAILURE_MESSAGES.endedWithError : null;
    },
    async hasAnswer(project, chatId) {
      const { messages } = await chats.history(project, chatId);
      return messages.some(
        ({ isUser, messageData }) =>
          !isUser && (messageData as Partial<AssistantMessageData>).responseContent?.length,
      );
    },
    async end(project, chatId) {
      await turns.stop(chatId, { keepBackgroundTasks: false });
      const limit = performance.now() + LAST_WRITES_MS;
      while (turns.running(chatId) && performance.now() < limit) await sleep(POLL_MS);
      allowQuestions.get(chatId)?.();
      allowQuestions.delete(chatId);
      const { messages } = await chats.history(project, chatId);
      if (messages.length === 0) await chats.remove(project, chatId);
    },
  };
}

/** Describes what a tool call would do. For a question to the user, returns the question. */
function wishOf(info: PermissionInfo): string {
  switch (info.type) {
    case "question":
      return info.questions?.[0]?.question ?? info.question ?? "";
    case "bash":
      return info.fullCommand;
    case "file_editing":
      return info.filepath;
    case "directory":
      return info.directory;
    case "mcp_tool":
      return `${info.serverName}: ${info.toolName}`;
    case "browser_script":
      return `${info.scriptDescription} ${info.scriptPreview}`;
    default:
      return info.description;
  }
}
