import type { ToolPayload } from "./chatMessages";
import type { PermissionMode } from "./permissionModes";

/** Questions to the user while an agent's tools run. */

export interface PermissionRequest {
  requestId: string;
  chatId: string;
  projectPath: string;
  permissionInfo: PermissionInfo;
  toolCall?: { id: string; name: string; args: Record<string, unknown> };
  /** describes the content of the file that the call would change, so that a later answer notices if it has changed */
  fileState?: string;
  /** whether a turn in the host still waits for the answer; only set when a window reads the request later */
  isLive?: boolean;
  subagentChatId?: string;
  parentSessionId?: string;
  subagentName?: string;
}

export type PermissionInfo =
  | {
      type: "file_editing";
      filepath: string;
      action: "create" | "overwrite" | "edit";
      isExternal?: boolean;
      /** the file can make programs run, so writing it counts as a command */
      startsPrograms?: boolean;
      /** the part from the first to the last changed line; `line` is the number of the first, counted from 1 */
      changed?: { line: number; before: string; after: string };
      editWhat?: string;
      editWhy?: string;
      /** if the user agrees, the agent may also open or run this file */
      starts?: true;
    }
  | {
      type: "bash";
      fullCommand: string;
      /** if there are none, the answer "always" allows only exactly this command */
      programs?: AllowableProgram[];
      command?: string;
      dangerous?: boolean;
      dangerReason?: string;
      /** epoch milliseconds */
      autoDenyDeadline?: number;
      /** The user has already allowed the script, so only a chat that confirms everything asks. */
      isCovered?: true;
    }
  | { type: "read_only"; toolName: string; description: string; filepath?: string }
  | {
      type: "question";
      questions?: QuestionItem[];
      question?: string;
      prompt?: string;
      context?: string;
      /** epoch milliseconds; the question is then answered automatically, unless the user cancels that */
      autoAnswerDeadline?: number;
      isAutoAnswerCancelled?: boolean;
    }
  | { type: "directory"; directory: string; operation: "read" | "write"; isExternal?: boolean }
  | {
      type: "mcp_tool";
      serverName: string;
      toolName: string;
      /** identifies the server, since another one may get the same name */
      serverId: string;
    }
  | { type: "screenshot"; description: string }
  | { type: "routine"; description: string; destructive?: boolean }
  | {
      type: "browser_script";
      scriptDescription: string;
      scriptPreview: string;
      /** `scriptPreview` is a script or a page's source, not an address or a text to type. */
      isCode?: true;
      /** the origin whose pages the user can allow for the rest of the chat */
      site?: string;
      /** The request includes clicks and scripts on these pages, not only reading them. */
      acts?: true;
      /** The user has already allowed the page, so only a chat that confirms everything asks. */
      isCovered?: true;
    };

/** A program in a command. Its first words can be allowed for later commands, whatever follows them. */
export interface AllowableProgram {
  words: string[];
  /**
   * how many first words "always" allows by default; if this is 0 for any program, "always" allows only the whole
   * command
   */
  length: number;
}

export interface QuestionItem {
  question: string;
  header?: string;
  options?: { label: string; description?: string }[];
  multiSelect?: boolean;
}

export interface QuestionAnswer {
  question: string;
  answer: string;
}

export interface PermissionResponse {
  requestId: string;
  approved: boolean;
  /** the permission holds for the rest of the chat */
  saveToChat?: boolean;
  denialReason?: string;
  /** the scope of a saved permission: the `length` that the user chose for each program of a command */
  commandScope?: number[];
  userAnswer?: string;
  userAnswers?: QuestionAnswer[];
  /** the agent doesn't go on after this answer, since the user's next message has a turn of its own */
  endsTurn?: boolean;
  /** the window has settled the call itself; this text is its result */
  customResult?: string;
}

/** What the user allowed for the rest of a chat. */
export interface GrantedInChat {
  title: string;
  grants: { kind: string; value: string }[];
}

interface ChatPermissions {
  granted: GrantedInChat;
  permissionMode: PermissionMode;
  fileEditingAllowed: boolean;
  /** the chat has no stored record yet; it will start in `newChatPermissionMode` */
  chatRecordMissing: boolean;
  newChatPermissionMode: PermissionMode;
}

export interface ProjectPermissions {
  allowedCommands: string[];
  allowedDirectories: string[];
  fileEditingAllowed: boolean;
  screenshotAllowed: boolean;
}

export interface ResumedPermission {
  success: boolean;
  approved?: boolean;
  error?: string;
  pendingPermission?: { toolCall?: PermissionRequest["toolCall"] };
  toolResult?: { success: boolean; output?: unknown; error?: string } & Pick<
    ToolPayload,
    "ending" | "printed" | "told"
  >;
}

/** The calls of a chat's last turn, as the host recorded them while they ran. */
export interface RecordedCalls {
  /** the reply with which the turn began */
  replyId?: string;
  calls: RecordedCall[];
  /** the call whose question can still be answered */
  askingCallId?: string;
}

export interface RecordedCall {
  call: ToolPayload;
  startedAt: number;
  printed: string;
  result?: ToolPayload;
}

export interface PermissionRequests {
  "chat:loadPermissions"(project: string, chatId: string): ChatPermissions;
  /** whether a path that a model gave lies in the project, after links are followed */
  "chat:staysInProject"(project: string, path: string): boolean;
  /** returns false if the host refuses the change */
  "chat:updatePermissionMode"(project: string, chatId: string, mode: PermissionMode): boolean;
  "chat:updateFileEditingPermission"(
    project: string,
    chatId: string,
    allowed: boolean,
    external?: boolean,
  ): void;
  "chat:grantPermission"(project: string, chatId: string, kind: string, value: string): void;
  "chat:removePermission"(project: string, chatId: string, kind: string, value: string): void;
  "chat:get-pending-permission"(project: string, chatId: string): PermissionRequest | null;
  "chat:get-recorded-calls"(project: string, chatId: string): RecordedCalls;
  "chat:clear-pending-permission"(project: string, chatId: string): void;
  "chat:resume-from-permission"(
    project: string,
    chatId: string,
    answer: PermissionResponse,
  ): ResumedPermission;
  "project:loadPermissions"(project: string): ProjectPermissions;
  "project:grantPermission"(project: string, kind: "bash" | "directory", value: string): void;
  "project:removePermission"(project: string, kind: "bash" | "directory", value: string): void;
}

export interface PermissionMessages {
  "llm:permission-response"(response: PermissionResponse): void;
  /** stops the countdown of a question, which stays open */
  "llm:cancel-auto-answer"(requestId: string): void;
}

export interface PermissionEvents {
  "llm:permission-request"(request: PermissionRequest): void;
  "llm:permission-auto-resolved"(settled: { requestId: string }): void;
  /** The request can still be answered, but no turn waits for the answer any more. */
  "llm:permission-turn-gone"(request: { requestId: string }): void;
  "llm:question-auto-answer-cancelled"(question: { requestId: string }): void;
  /** The countdown of a question has ended after its turn was gone. `userAnswers` are the automatic answers. */
  "llm:question-auto-answer-due"(question: { requestId: string; userAnswers: QuestionAnswer[] }): void;
  "llm:permission-mode-updated"(change: { chatId: string; permissionMode: PermissionMode }): void;
  "llm:file-editing-permission-updated"(change: {
    chatId: string;
    fileEditingAllowed?: boolean;
    externalFileEditingAllowed?: boolean;
  }): void;
}
