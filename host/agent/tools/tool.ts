import type { ContentBlock, PermissionInfo } from "../../../contract";
import type { Actor } from "../actor";
import type { AgentModels } from "../tasks/agentModels";

export interface Tool {
  name: string;
  description: string;
  /** returns the description, if it depends on the models that can be used */
  describe?(models: AgentModels): string;
  parameters: ArgumentSchema;
  /**
   * The tool checks its arguments itself. This is so for the tools of MCP servers, which can have rules that
   * `checkArguments` doesn't know.
   */
  judgesArguments?: boolean;
  /** changes nothing, so several such calls may run at the same time */
  readsOnly?: boolean;
  /** the tool isn't `readsOnly`, but it's also offered in chats that may only read */
  inReadOnlyChats?: boolean;
  /** the tool isn't in the list that the model gets, but if the model calls it anyway, the call is answered */
  isUnlisted?: boolean;
  /** the model gets this text once if it wants to end its reply, but must call this tool first */
  reminder?: string;
  /** instructions on using this tool; tools with the same text share it, and the model reads it once */
  notes?: string;
  /** Checks the arguments and says what the call would do, but changes nothing yet. An error goes to the model. */
  prepare(input: ToolInput, context: ToolContext): PreparedCall | Promise<PreparedCall>;
}

// biome-ignore lint/suspicious/noExplicitAny: the arguments were checked against the tool's schema
export type ToolInput = Record<string, any>;

export interface ArgumentSchema {
  type: "object";
  properties: Record<string, ArgumentType>;
  required?: string[];
}

export interface ArgumentType {
  type?: "string" | "integer" | "number" | "boolean" | "array" | "object";
  description?: string;
  enum?: string[];
  items?: ArgumentType | ArgumentSchema;
  properties?: Record<string, ArgumentType>;
  required?: string[];
  anyOf?: ArgumentType[];
}

export interface PreparedCall {
  /** what the user is asked, if the chat's mode requires it */
  consent?: PermissionInfo;
  /** the absolute path of the file that the call names */
  resolvedPath?: string;
  /** the name of what the call is about, for the user, if the arguments only give an id */
  subject?: string;
  /** the changed part of a file, of which Vantre's window shows the old and the new lines */
  change?: Extract<PermissionInfo, { type: "file_editing" }>;
  /**
   * Makes the call. `isApproved` is true if the user was asked about this very call and approved it. It isn't set if
   * the user allowed all such calls beforehand.
   */
  run(isApproved?: boolean): ToolResult | Promise<ToolResult>;
}

export interface ToolResult {
  /** what the chat shows */
  raw: unknown;
  /** what the model gets, if it differs from `raw` */
  forModel?: string | ContentBlock[];
  /** tells the window which background task the call has started or looked at, and in which file its output is */
  task?: { task_id: string; outputFile?: string };
  /** the run ends after this call, and the model isn't asked again */
  endsRun?: true;
}

/** A failure that the model can act on. Its text says what went wrong and what to do. */
export class ToolError extends Error {
  constructor(
    message: string,
    /** the file with the whole output, when the message holds only a part */
    readonly output?: { outputFile: string; outputLineCount: number },
    /** more data for the window */
    readonly raw?: unknown,
  ) {
    super(message);
  }
}

/** Thrown if a call may not be made. With `endsRun`, the model isn't asked again. */
export class Denied extends Error {
  constructor(
    reason: string,
    readonly endsRun?: boolean,
  ) {
    super(reason);
  }
}

export interface ToolContext extends Actor {
  callId: string;
  signal: AbortSignal;
  /**
   * Aborted when the user has written another message. The model only gets the message after this call, so a tool that
   * just waits for something should return now.
   */
  userWrote?: AbortSignal;
  /** Asks the user before `prepare` reads something that needs their consent. A denial ends the call. */
  askFirst(info: PermissionInfo): Promise<void>;
  showOutput(text: string): void;
}
