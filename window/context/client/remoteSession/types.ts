import type { PermissionRequest, QuestionAnswer, QueuedMessage } from "../../../../contract";

export interface RemoteTool {
  id: string;
  name: string;
  status: "running" | "done" | "error";
  input?: unknown;
}

export type RemoteSegment = { kind: "text"; text: string } | { kind: "tool"; tool: RemoteTool };

/** How the last question or permission request was answered. */
export interface RemoteSettlement {
  requestId: string;
  /** for example "timeout" or "cancelled" */
  resolvedBy: string;
  allowed?: boolean;
  resolvedByDevice?: string;
  answers?: QuestionAnswer[];
}

/** What the host reports about a chat: its queue, and a turn that another window or device runs. */
export interface RemoteSessionState {
  /** whether a turn is running that none of Vantre's windows began */
  isActive: boolean;
  source: string | null;
  turnId: string | null;
  assistantMessageId?: string;
  text: string;
  reasoning: string;
  tools: RemoteTool[];
  segments: RemoteSegment[];
  permission: PermissionRequest | null;
  settlement: RemoteSettlement | null;
  queued: QueuedMessage[];
  lastStatus: string | null;
  lastError: unknown;
  /** whether one of Vantre's windows began the turn; that window shows it from its own request */
  isOwnTurn: boolean;
  /** when another window or device switched the chat to another branch, in epoch milliseconds */
  branchMovedAt: number | null;
}

export interface PermissionAnswerOptions {
  saveToChat?: boolean;
  denialReason?: string;
  userAnswers?: QuestionAnswer[];
}
