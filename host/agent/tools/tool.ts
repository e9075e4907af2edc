import type { ContentBlock, PermissionInfo } from "../../../contract";
import type { Actor } from "../actor";
import type { AgentModels } from "../tasks/agentModels";

/**
 * One thing the model can do. Whatever is special about a tool stands here, since the loop that runs tools treats all
 * alike.
 */
export interface Tool {
  name: string;
  /** tells the model what the tool does and when to use it */
  description: string;
  /** gives the description when it depends on the models that can be used */
  describe?(models: AgentModels): string;
  parameters: ArgumentSchema;
  /** checks its arguments itself, since its schema may hold rules that the usual check doesn't know */
  judgesArguments?: boolean;
  /** changes nothing, so it may run beside others of its kind */
  readsOnly?: boolean;
  /** offered in chats that may only read, though it isn't `readsOnly` */
  inReadOnlyChats?: boolean;
  /** told once to a model that wants to end though this tool must still be called */
  reminder?: string;
  /** instructions on using this tool; tools with the same text share it, and the model reads it once */
  notes?: string;
  /**
   * Checks the arguments and says what the call would do, but changes nothing yet. When it throws, the model gets the
   * error and the user isn't asked.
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
  /** `isAnswered`: the user said yes to this very call, not to all such calls beforehand */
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
  /** Asks the user before `prepare` reads something that needs their consent. A no ends the call. */
  askFirst(info: PermissionInfo): Promise<void>;
  /** shows what a command prints while it runs */
  showOutput(text: string): void;
}
