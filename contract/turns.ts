import type { CacheMetrics, FileAttachment, MessageCost, MessageUsage } from "./chatMessages";
import type { ConversationSnapshot } from "./chats";
import type { PermissionRequest, PermissionResponse, QuestionAnswer } from "./permissions";

/** Turns: in each turn, the model answers a message. A chat has one turn at a time; further messages wait. */

export interface TurnReservation {
  chatId: string;
  /** the UUID that identifies this turn in every later call */
  token: string;
  /** the user's text, shown while the turn waits */
  prompt: string;
  /** the names of the attachments, shown if there is no text */
  files?: string[];
  /** the chat's project folder */
  cwd: string;
  /** the user sent the prompt, and not the program, so the user's hooks for prompts run */
  sentByUser?: boolean;
}

export interface QueuedMessage {
  /** the `token` of the `TurnReservation` that waits */
  queueId: string;
  /** the message's text, or the names of its files if it has no text */
  prompt: string;
  /** "sending" once it can't be taken back any more */
  status: "queued" | "sending";
  /** the running turn gets the message at its next step */
  isEntering?: boolean;
  /** the user has stopped the chat, so the message waits until they send it */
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
  | { kind: "permission-request"; data: PermissionRequest }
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
        answers?: QuestionAnswer[];
      };
    };

export interface SessionEventRecord {
  chatId: string;
  /** rises with every event of a chat, even after the host restarts; windows ignore events older than the last */
  seq: number;
  /** windows apply this event whatever its number, and don't remember that number */
  resync?: boolean;
  event: SessionEvent;
}

/** The whole content of a message in a composer. */
export interface MessageDraft {
  text: string;
  [part: string]: unknown;
}

/** A message that isn't in its chat yet. */
export interface UnsentMessage {
  id: string;
  /** null if nothing is left of the message */
  draft: MessageDraft | null;
  /** in milliseconds; the later of two copies counts */
  modifiedAt: number;
  /** ids of other messages, which returned to the composer and are part of this one now */
  includes?: string[];
  /** set while this is an unchanged copy of a draft in another window */
  copyOf?: { id: string; modifiedAt: number };
}

/** The browser's copy of a message that the host didn't confirm. */
export interface BrowserCopy extends UnsentMessage {
  windowId: string;
}

interface FoundDrafts {
  /** drafts of closed pages, oldest first; they belong to this page now */
  left: UnsentMessage[];
  /** The draft that another window is writing. */
  elsewhere: UnsentMessage | null;
}

export interface TurnRequests {
  /** resolves when the turn may begin; if it's withdrawn, this rejects with "AbortError" in the message */
  "chat:prepare-turn"(reservation: TurnReservation): ConversationSnapshot;
  "chat:release-turn"(chatId: string, token: string, finalWriteFailed?: boolean): void;
  /** Stores the message that is in this page's composer. */
  "unsent:write"(chatId: string, message: UnsentMessage): void;
  /** The user has sent the message, and this page delivers it. */
  "unsent:send"(chatId: string, message: UnsentMessage): void;
  "unsent:find-drafts"(project: string, chatId: string, copies: BrowserCopy[]): FoundDrafts;
  /** Moves a message from the chat's queue into this page's composer. Returns null if it no longer waits. */
  "unsent:take-back"(chatId: string, id: string): MessageDraft | null;
  /** whether any composer of the chat has a draft, or one is left for the next composer */
  "unsent:has-draft"(chatId: string): boolean;
  "chat:is-generating"(chatId: string): boolean;
  "remote-session:cancel-queued"(chatId: string, queueId: string): boolean;
  /** `rest` are further waiting messages that the user sends with this one */
  "remote-session:send-queued-now"(chatId: string, queueId: string, rest?: string[]): boolean;
  "remote-session:move-queued-next"(chatId: string, queueId: string, turnToken: string): boolean;
  /** Waiting messages no longer start by themselves. */
  "remote-session:hold-queued"(chatId: string): void;
  "workflow:cancelled"(chatId: string, options?: { keepBackgroundTasks?: boolean }): void;
}

export interface TurnMessages {
  "remote-session:watch"(chatId: string): void;
  "remote-session:unwatch"(chatId: string): void;
  "remote-session:permission-response"(answer: PermissionResponse): void;
}

export interface TurnOutcome {
  chatId: string;
  messageId: string;
  usage?: MessageUsage;
  cost?: MessageCost;
  cacheMetrics?: CacheMetrics;
}

/** A request to show a chat that was started on the phone. */
export interface PhoneChatOpenRequest {
  chatId: string;
  projectPath: string;
  title?: string;
  reason: string;
}

export interface TurnEvents {
  "chat:generating-changed"(change: { chatId: string; isGenerating: boolean }): void;
  /** tells the page that runs the chat's turn that the chat was stopped elsewhere */
  "chat:stopped"(stop: { chatId: string; keepBackgroundTasks: boolean }): void;
  /** These messages were sent, so they are no drafts any more in any window. */
  "unsent:sent"(change: { chatId: string; ids: string[] }): void;
  "chat:removed"(change: { projectPath: string; chatId: string; why: "deleted" | "moved" | "unsent" }): void;
  "chat:turn-outcome-committed"(outcome: TurnOutcome): void;
  "remote-session:event"(record: SessionEventRecord): void;
  "remote-session:sessions-changed"(change: { projectPath: string }): void;
  "remote-session:open-chat"(request: PhoneChatOpenRequest): void;
}
