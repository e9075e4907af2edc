import type { CacheMetrics, FileAttachment, MessageCost, MessageUsage } from "./chatMessages";
import type { ConversationSnapshot } from "./chats";

/** One turn at a time for each chat: admission, release, the waiting queue, and turns seen from other windows. */

export interface TurnReservation {
  chatId: string;
  /** the UUID that names this turn in every later call */
  token: string;
  /** the user's text, shown while the turn waits */
  prompt: string;
  /** the names of what is attached, shown where there is no text */
  files?: string[];
  /** the chat's project folder */
  cwd: string;
  /** a user sent the prompt, so the hooks for prompts see it; the program's hidden turns have prompts too */
  sentByUser?: boolean;
}

export interface QueuedMessage {
  /** the token of the waiting reservation */
  queueId: string;
  /** or the names of the files, where the message is nothing else */
  prompt: string;
  /** "sending" once it can't be taken back any more */
  status: "queued" | "sending";
  /** the running turn gets it at its next step */
  isEntering?: boolean;
  /** the user has stopped the chat, so it waits until they send it */
  isHeld?: boolean;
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

/** All that a composer holds of a message. */
export interface MessageDraft {
  text: string;
  [part: string]: unknown;
}

/** A message that isn't in its chat yet. */
export interface UnsentMessage {
  id: string;
  /** null when nothing is left of it */
  draft: MessageDraft | null;
  /** in milliseconds; of two copies the later one counts */
  modifiedAt: number;
  /** other messages, which came back into the composer and are part of this one now */
  includes?: string[];
  /** the draft of another window that this one shows, and hasn't changed */
  copyOf?: { id: string; modifiedAt: number };
}

/** What a browser has kept of a message that the host didn't confirm. */
export interface BrowserCopy extends UnsentMessage {
  windowId: string;
}

interface FoundDrafts {
  /** of pages that have gone, oldest first; this page has them now */
  left: UnsentMessage[];
  /** Another window is writing this. */
  elsewhere: UnsentMessage | null;
}

export interface TurnRequests {
  /** stays pending until the turn is admitted; a withdrawn reservation rejects with "AbortError" in the message */
  "chat:prepare-turn"(reservation: TurnReservation): ConversationSnapshot;
  "chat:release-turn"(chatId: string, token: string, finalWriteFailed?: boolean): void;
  /** The message stands in this page's composer. */
  "unsent:write"(chatId: string, message: UnsentMessage): void;
  /** The user has sent the message, and this page sees to it. */
  "unsent:send"(chatId: string, message: UnsentMessage): void;
  "unsent:find-drafts"(project: string, chatId: string, copies: BrowserCopy[]): FoundDrafts;
  /** Takes a message out of the chat's queue and into this page's composer; null when it no longer waits there. */
  "unsent:take-back"(chatId: string, id: string): MessageDraft | null;
  /** whether a draft stands in any composer of the chat, or is left for the next one */
  "unsent:has-draft"(chatId: string): boolean;
  "chat:is-generating"(chatId: string): boolean;
  "remote-session:cancel-queued"(chatId: string, queueId: string): boolean;
  /** `rest` are messages that the user sends with it */
  "remote-session:send-queued-now"(chatId: string, queueId: string, rest?: string[]): boolean;
  "remote-session:move-queued-next"(chatId: string, queueId: string, turnToken: string): boolean;
  /** What waits doesn't begin by itself any more. */
  "remote-session:hold-queued"(chatId: string): void;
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
  /** These messages aren't drafts any more, in whatever window they stand. */
  "unsent:sent"(change: { chatId: string; ids: string[] }): void;
  /** the chat isn't in this project any more */
  "chat:removed"(change: { projectPath: string; chatId: string; why: "deleted" | "moved" | "unsent" }): void;
  "chat:turn-outcome-committed"(outcome: TurnOutcome): void;
  "remote-session:event"(record: SessionEventRecord): void;
  "remote-session:sessions-changed"(change: { projectPath: string }): void;
  "remote-session:open-chat"(request: PhoneChatOpenRequest): void;
}
