import type { CacheMetrics, FileAttachment, MessageCost, MessageUsage } from "./chatMessages";
import type { ConversationSnapshot } from "./chats";

/** One turn at a time for each chat: admission, release, the waiting queue, and turns seen from other windows. */

export interface TurnReservation {
  chatId: string;
  /** the UUID that names this turn in every later call */
  token: string;
  /** the user's text, shown while the turn waits */
  prompt: string;
  /** the chat's project folder */
  cwd: string;
  /** a user sent the prompt, so the hooks for prompts see it; the program's hidden turns have prompts too */
  sentByUser?: boolean;
}

export interface QueuedMessage {
  /** the token of the waiting reservation */
  queueId: string;
  prompt: string;
  /** "sending" once it can't be taken back any more */
  status: "queued" | "sending";
}

export type SessionEvent =
  | { kind: "queue"; data: { messages: QueuedMessage[] } }
  | {
      kind: "turn-start";
      data: {
        source: string;
        turnId: string;
        prompt?: string;
        userMessageId?: string;
        attachments?: FileAttachment[];
        assistantMessageId?: string;
      };
    }
  | { kind: "turn-end"; data: { status: string; error?: string; finalText?: string } }
  | { kind: "error"; data: { message: string } }
  | { kind: "meta"; data: { title?: string; historyRevision?: number } }
  | { kind: "delta"; data: { type: string; text: string } }
  | { kind: "tool-call"; data: { id: string; name: string; input?: Record<string, unknown> } }
  | { kind: "tool-result"; data: { toolCallId: string; name?: string; isError: boolean } }
  | { kind: "permission-request"; data: import("./permissions").PermissionRequest }
  | {
      kind: "permission-resolved";
      data: { requestId: string; resolvedBy: string; allowed: boolean; resolvedByDevice?: string };
    }
  | {
      kind: "question-resolved";
      data: {
        questionId: string;
        resolvedBy: string;
        resolvedByDevice?: string;
        answers?: import("./permissions").QuestionAnswer[];
      };
    };

export interface SessionEventRecord {
  chatId: string;
  /** above 0 and rising for each chat, over host restarts too; windows drop lower ones */
  seq: number;
  /** always applied, and doesn't reset the mark */
  resync?: boolean;
  event: SessionEvent;
}

/** A message as its user sent it, with all that a composer needs to show it again. */
export interface SentDraft {
  text: string;
  [part: string]: unknown;
}

interface LeftMessages {
  /** the browser's stored draft is only a copy of what is in the chat, or on its way there */
  isSent: boolean;
  /** what pages that are gone had sent, and what never got into the chat; oldest first, and only once */
  drafts: { id: string; draft: SentDraft }[];
}

export interface TurnRequests {
  /** stays pending until the turn is admitted; a withdrawn reservation rejects with "AbortError" in the message */
  "chat:prepare-turn"(reservation: TurnReservation): ConversationSnapshot;
  "chat:release-turn"(chatId: string, token: string, finalWriteFailed?: boolean): void;
  /** resolves when the host has the message, which it then keeps until it's in the chat or dropped */
  "chat:keep-sent"(project: string, chatId: string, id: string, draft: SentDraft): void;
  /** answers what it was */
  "chat:drop-sent"(project: string, chatId: string, id: string): SentDraft | null;
  /** what it answers has to be dropped once it's stored in the composer's draft */
  "chat:take-sent"(project: string, chatId: string, stored: { ids: string[]; text: string }): LeftMessages;
  "chat:is-generating"(chatId: string): boolean;
  /** over all windows and routines */
  "chat:count-generating"(): number;
  "remote-session:cancel-queued"(chatId: string, queueId: string): boolean;
  "remote-session:send-queued-now"(chatId: string, queueId: string): boolean;
  "remote-session:move-queued-next"(chatId: string, queueId: string, turnToken: string): boolean;
  "workflow:cancelled"(chatId: string, options?: { keepBackgroundTasks?: boolean }): void;
}

export interface TurnMessages {
  "remote-session:watch"(chatId: string): void;
  "remote-session:unwatch"(chatId: string): void;
  "remote-session:permission-response"(answer: import("./permissions").PermissionResponse): void;
}

export interface TurnOutcome {
  chatId: string;
  messageId: string;
  usage?: MessageUsage;
  cost?: MessageCost;
  cacheMetrics?: CacheMetrics;
}

/** The phone has started a chat that a window can show. */
export interface PhoneChatOpenRequest {
  chatId: string;
  projectPath: string;
  title?: string;
  reason: string;
}

export interface TurnEvents {
  "chat:generating-changed"(change: { chatId: string; isGenerating: boolean }): void;
  /** for the page that runs the chat's turn, when somebody else has stopped the chat */
  "chat:stopped"(stop: { chatId: string; keepBackgroundTasks: boolean }): void;
  /** the chat isn't in this project any more */
  "chat:removed"(change: { projectPath: string; chatId: string; why: "deleted" | "moved" | "unsent" }): void;
  "chat:turn-outcome-committed"(outcome: TurnOutcome): void;
  "remote-session:event"(record: SessionEventRecord): void;
  "remote-session:sessions-changed"(change: { projectPath: string }): void;
  "remote-session:open-chat"(request: PhoneChatOpenRequest): void;
}
