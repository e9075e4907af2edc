import type { ContentBlock, PermissionInfo } from "../../../contract";
import type { Actor } from "../actor";
import type { AgentModels } from "../tasks/agentModels";

/**
 * One thing the model can do. The loop knows nothing of single tools: it offers the table's entries,
 * asks the user where the call says so, and runs it.
 */
export interface Tool {
  name: string;
  /** tells the model what the tool does and when to use it */
  description: string;
  /** where the description depends on the models that can be used */
  describe?(models: AgentModels): string;
  parameters: ArgumentSchema;
  /** gets the arguments unchecked: its schema comes from elsewhere and may say more than `checkArguments` knows */
  judgesArguments?: boolean;
  /** changes nothing, so it may run beside others of its kind */
  readsOnly?: boolean;
  /** offered in a chat that may only read; by default what reads only */
  inReadOnlyChats?: boolean;
  /** told once to a model that wants to end though this tool must still be called */
  reminder?: string;
  /** instructions on using this tool; tools with the same text share it, and the model reads it once */
  notes?: string;
  /**
   * Checks the arguments and says what the call would do. Nothing has happened when it answers, and what it
   * throws reaches the model without a question.
   */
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
  /** what the user is asked, where the chat's mode wants it */
  consent?: PermissionInfo;
  /** the absolute path of the file that the call names */
  resolvedPath?: string;
  /** the whole text of a file before and after; the window shows the difference */
  change?: Extract<PermissionInfo, { type: "file_editing" }>;
  /** `isAnswered` when the user was asked about this very call, and not allowed it beforehand */
  run(isAnswered?: boolean): ToolResult | Promise<ToolResult>;
}

export interface ToolResult {
  /** what the chat shows, keeps and tells the model in later turns */
  raw: unknown;
  /** what the model reads in this turn, where it's worded differently */
  forModel?: string | ContentBlock[];
  /** the background task that the call started or looked at, and its output file, for the window */
  task?: { task_id: string; outputFile?: string };
  /** the model has nothing more to do */
  endsRun?: true;
}

/** A failure that the model can act on. Its text says what went wrong and what to do. */
export class ToolError extends Error {
  constructor(
    message: string,
    /** the file with the whole output, when the message holds only a part */
    readonly output?: { outputFile: string; outputLineCount: number },
    /** more that the window is told beside the error */
    readonly raw?: unknown,
  ) {
    super(message);
  }
}

export interface ToolContext extends Actor {
  callId: string;
  /** ends the call */
  signal: AbortSignal;
  /** Aborted when a message of the user waits for the call's end. A tool that only waits can end then. */
  userWrote?: AbortSignal;
  /** For a `prepare` that has to look where the chat needs consent to look. Ends the call when that is denied. */
  askFirst(info: PermissionInfo): Promise<void>;
  /** shows what a command prints while it runs */
  showOutput(text: string): void;
}
