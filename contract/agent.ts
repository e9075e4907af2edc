import type { CacheMetrics, RateLimitSnapshot, ResponseContentItem, ToolPayload } from "./chatMessages";
import type { ApiCompatibility, ModelPreset, ProviderModel } from "./models";
import type { PermissionMode } from "./permissionModes";
import type { ContentBlock, ProviderMessage } from "./providerMessages";
import type { ValueChange } from "./valueChange";

/** Requests to models: the host calls the model, runs the tools that it asks for, and streams its answer back. */

export interface LLMRequestPayload {
  id: string;
  modelPreset: ModelPreset;
  messages: ProviderMessage[];
  projectDir?: string;
  toolContext?: { sessionId: string; workflowPhase: string };
  chatId?: string;
  assistantMsgId?: string;
  /** the `token` of the `TurnReservation` to which the request belongs, if any */
  preparationToken?: string;
  benchmarkMode?: boolean;
  disableTools?: boolean;
  disableDAGTools?: boolean;
  utilityRequest?: boolean;
  fileEditingAllowed?: boolean;
  permissionMode?: PermissionMode;
  studioBrief?: boolean;
  skillSearch?: boolean;
  subagentModelMode?: "helper" | "custom" | "llm";
  subagentModelPreset?: ModelPreset | null;
  helperModelPreset?: ModelPreset | null;
  /** for a small task: the chat's own model, in case the provider no longer has the one in `modelPreset` */
  standInPreset?: ModelPreset | null;
  vantreMediumPreset?: ModelPreset | null;
  availableProviders?: AvailableProvider[];
  subagentMaxTurnsEnabled?: boolean;
  subagentMaxTurns?: number;
}

export interface AvailableProvider {
  id: string;
  name: string;
  apiEndpoint: string;
  apiKey?: string;
  isVantreProvider?: boolean;
  isLocal?: boolean;
  models: ProviderModel[];
}

export interface RequestUsage {
  /** absent for a model without prices */
  cost?: number;
  /** set if the server cut off a long prompt: how many of its tokens were read */
  promptCutAt?: number;
  prompt_tokens?: number;
  completion_tokens?: number;
  finish_reason?: string;
  cacheMetrics?: CacheMetrics;
  usageIsEstimated?: boolean;
  last_round_prompt_tokens?: number;
  last_round_completion_tokens?: number;
}

/**
 * Start of the error text when a provider declined to answer, or to finish its answer. The provider's explanation may
 * follow after a colon.
 */
export const PROVIDER_DECLINED = "The provider declined to answer";
/** Errors of requests that ended normally, but without a complete answer. The window translates these texts. */
export const ANSWER_EMPTY = "Provider round produced no output";
export const ANSWER_CUT = "Output cut off by max_tokens";
export const ANSWER_MISSING = "The model stopped without an answer";
export const GETS_NOWHERE = "The model was stopped: its last tool calls all failed or repeated themselves";
export const WENT_ON_ALONE = "The chat was stopped: it went on by itself for too long";
/** The error of a reply whose window or host closed before the reply was complete. */
export const CLOSED_EARLY = "Vantre was closed before this reply was complete";
/** Whether the model itself caused the failure, and not the connection or the server. */
export const isModelsFailure = (error = ""): boolean =>
  [ANSWER_CUT, ANSWER_MISSING, GETS_NOWHERE, WENT_ON_ALONE].includes(error) ||
  error.startsWith(PROVIDER_DECLINED);
/** The error when something else than a provider answered, such as a network's sign-in page. */
export const ANSWER_IS_PAGE = "A web page came in place of an answer";
export const ANSWER_UNREADABLE = "The server sent nothing that can be read as an answer";
/** Start of the error text when a server redirects requests. The new address follows. */
export const SERVER_MOVED = "The server sends its requests on to ";
/**
 * Start of the error text when a server doesn't answer in the protocol that the user has set. That protocol's name
 * follows.
 */
export const PROTOCOL_REFUSED = "The server doesn't answer in the protocol that is set: ";
/** Start of the error text when a server can't take one of the offered tools. The tool's name follows. */
export const TOOL_REFUSED = "The server can't take the tool ";
/** Start of the error text when a prompt is too long and can't be shortened. A `WindowNeeds` follows as JSON. */
export const WINDOW_TOO_SMALL = "The model's window is too small: ";

/** Compares a prompt with the model's context window. Sizes are in tokens, with the room for the answer. */
export interface WindowNeeds {
  window: number;
  needed: number;
  /** the part that the instructions and tools need */
  fixed: number;
  hasTools: boolean;
  /** the server only said that the prompt doesn't fit; the context window is smaller than `needed` */
  isGuessed?: boolean;
}

export interface TransientRetry {
  attempt: number;
  maxAttempts: number;
  /** "silent": the server hasn't sent anything for a while, but the request isn't repeated yet */
  kind: "overloaded" | "loading" | "serverError" | "timedOut" | "connection" | "silent";
  retryInMs: number;
}

/** Whether a server's error says that it's still loading its model. */
export const tellsOfLoading = (text: string): boolean => /\bloading\b/i.test(text);

const NO_TOOLS = [
  /\bsupport (?:tools?|function calling)\b/i,
  /\b(?:tools?|tool use|(?:tool|function) calling)\b['"`]? (?:is|are) not (?:supported|enabled)/i,
  /\btool choice requires\b/i,
];

/** Whether an error says that a model can't use tools, or that its server was started without them. */
export const tellsOfNoTools = (text: string): boolean => NO_TOOLS.some((pattern) => pattern.test(text));

/** A summary that the model reads in place of the oldest messages, up to `messageId`. */
export interface RunSummary {
  text: string;
  messageId?: string;
  /** the last tool call that the summary covers, if it ends within a reply */
  toolCallId?: string;
}

/** Every event has the request's id. The last one has `done` or `error`. */
export interface LLMResponseEvent {
  id: string;
  delta?: { type: "content" | "reasoning"; text: string };
  /** true: the next text continues the last one, which was cut off; false: it's a new text */
  textGoesOn?: boolean;
  /** a tool call that the model wrote as text; the window removes it from the end of the last text */
  textTakenBack?: string;
  toolCallStart?: ToolPayload;
  toolCallArgUpdate?: { toolCallId: string; argName: string; argValue: unknown };
  toolCall?: ToolPayload;
  toolDelta?: ToolPayload;
  toolResult?: ToolPayload;
  toolCallDiscard?: { toolCallIds: string[] };
  toolResultsEvicted?: { toolCallIds: string[] };
  contextCompacting?: boolean;
  contextSummarised?: RunSummary;
  userInjectionApplied?: true;
  appliedInjectionIds?: string[];
  usageUpdate?: { prompt_tokens: number; completion_tokens: number; current_prompt_tokens: number };
  rateLimitWait?: RateLimitSnapshot;
  rateLimitCountdown?: { remaining: number };
  transientRetry?: TransientRetry;
  modelCompatibilityDetected?: { providerId: string; modelId: string; apiCompatibility: ApiCompatibility };
  error?: string | Record<string, unknown>;
  done?: true;
  usage?: RequestUsage;
}

export interface ToolTokensQuery {
  projectDir?: string;
  chatId?: string;
  disableDAGTools?: boolean;
  skillSearch?: boolean;
  contextWindow?: number;
  modelPreset?: ModelPreset;
}

export interface AgentRequests {
  /** resolves when the host has accepted the request, before its first event */
  "llm:request"(request: LLMRequestPayload): void;
  "llm:abort"(requestId: string): void;
  "llm:update-model-budget"(
    requestId: string,
    budget: { max_tokens?: number; max_completion_tokens?: number },
  ): void;
  "llm:inject-user-message"(
    text: string,
    requestId: string,
    blocks: ContentBlock[],
    injectionId: string,
  ): void;
  "llm:cancel-user-injection"(requestId: string, injectionId?: string): void;
  "llm:flush-user-injection"(requestId: string, injectionIds?: string[]): void;
  "estimate-tokens-for-text"(text: string): number;
  "estimate-tokens-for-text-batch"(texts: string[]): number[];
  "estimate-assembled-tool-tokens"(query: ToolTokensQuery): number;
  "get-env-var"(name: string): string | null;
}

export type TaskStatus = "queued" | "running" | "completed" | "failed" | "cancelled";

/** A command or an agent that the model started. */
export interface BackgroundTask {
  id: string;
  /** the chat to which the task belongs */
  sessionId: string;
  type: "agent" | "process" | (string & {});
  status: TaskStatus;
  toolCallId?: string;
  name?: string;
  background?: boolean;
  createdAt: number;
  completedAt?: number;
  /** set if the task was still running when Vantre ended */
  isBrokenOff?: boolean;
  toolHistory?: { name: string; preview?: string; ts: number }[];
  /** an agent's report, or the end of a command's output */
  result?: string;
  outputFile?: string;
  exitCode?: number;
  /** the id of the agent's chat; this field and those below are set only for agents */
  childSessionId?: string;
  model?: string;
  currentActivity?: string;
  /** why the agent's last request to its model is sent again; undefined while the model answers */
  retry?: TransientRetry;
  turnCount?: number;
  toolUseCount?: number;
  tokenCount?: number;
  cost?: number;
}

export interface TaskRequests {
  "task:list"(): BackgroundTask[];
  "task:get"(taskId: string): BackgroundTask | null;
  /** resolves when the task has really ended */
  "task:kill"(taskId: string): void;
  "task:cleanup-session"(chatId: string): void;
  "task:background"(taskId: string): void;
}

export interface TaskNotification {
  id: string;
  /** the chat that gets the notification */
  sessionId: string;
  taskId: string;
  type: "agent_completed" | "process_completed" | "plan_completed" | "agent_needs_input" | (string & {});
  outcome?: string;
  summary?: string;
  result?: string;
  metadata?: { exitCode?: number; durationMs?: number; tokenCount?: number; toolUseCount?: number };
  createdAt?: number;
}

export interface NotificationRequests {
  /** a quiet notification waits for the chat's next turn and doesn't start one */
  "notification:enqueue"(notification: Omit<TaskNotification, "id"> & { id?: string }, quiet?: boolean): void;
  /** returns the notifications for this turn; they are removed when the chat contains them */
  "notification:drain"(chatId: string, turnToken: string): TaskNotification[];
  "notification:peek"(chatId: string): TaskNotification[];
  "notification:count"(chatId: string): number;
  "notification:clear-session"(chatId: string): void;
}

/** What a running child agent has done so far. */
export interface SubagentSnapshot {
  /** the child's chat */
  sessionId: string;
  status: string;
  startedAt?: number;
  userPrompt?: string;
  segments?: ResponseContentItem[];
  reasoning?: string;
  retry?: TransientRetry;
}

/** Sent to the windows that show the agent's chat. */
export interface SubagentLiveEvent {
  sessionId: string;
  /** the change since the last snapshot; a window that has just opened the chat gets the whole snapshot */
  change: ValueChange;
}

export interface AgentMessages {
  /** the page now listens to this channel, so the host repeats events that the page missed and still needs */
  "page:listens"(channel: string): void;
}

export interface AgentEvents {
  "llm:response"(event: LLMResponseEvent): void;
  "subagent:live-event"(event: SubagentLiveEvent): void;
  "task:registered"(change: { task: BackgroundTask }): void;
  "task:status-changed"(change: { task: BackgroundTask }): void;
  "task:removed"(change: { taskId: string }): void;
  "notification:enqueued"(change: { sessionId: string; notification: TaskNotification }): void;
  "notification:drained"(change: { sessionId: string; drainedIds: string[] }): void;
}
