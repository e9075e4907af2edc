import type { PermissionRequest, QuestionAnswer, QueuedMessage } from "../../../../contract";

export interface RemoteTool {
  id: string;
  name: string;
  status: "running" | "done" | "error";
  input?: unknown;
}

export type RemoteSegment = { kind: "text"; text: string } | { kind: "tool"; tool: RemoteTool };

/** How the last question or permission request was settled. */
export interface RemoteSettlement {
  requestId: string;
  /** "timeout" and "cancelled" among others */
  resolvedBy: string;
  allowed?: boolean;
  resolvedByDevice?: string;
  answers?: QuestionAnswer[];
}

/** What the host tells of a chat that is shown: its queue, and a turn that another window or device runs. */
export interface RemoteSessionState {
  /** a turn from elsewhere is running */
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
  /** this window shows the turn from its own request */
  isOwnTurn: boolean;
  /** when the branch on the screen left the one that is mirrored, in milliseconds */
  branchMovedAt: number | null;
}

export interface PermissionAnswerOptions {
  saveToChat?: boolean;
  denialReason?: string;
  userAnswers?: QuestionAnswer[];
}
