/** A chat's messages, as the host stores them. They form a tree, since a message can have several answers. */

import type { ApprovedPlan } from "./approvedPlans";
import type { PermissionInfo } from "./permissions";

export interface ChatMessage {
  id: string;
  format_ver: "v2";
  /** null for a root; a chat can have several roots */
  parent_id: string | null;
  children_id: string[];
  isUser: boolean;
  isCompact?: boolean;
  timestamp: Date;
  messageData: UserMessageData | AssistantMessageData | CompactMessageData;
  workflowState?: PersistedWorkflowState;
}

export interface UserMessageData {
  /** "original" holds the user's text as it is now, and each reply's id holds the text that the reply answers */
  variants: Record<string, UserMessageVariant>;
  images: string[];
  fileAttachments?: FileAttachment[];
  isHidden?: boolean;
  toolResultForCallId?: string;
  mcpResourceContext?: McpResourceMention[];
  fileMentionContext?: FileMentionContext[];
  modelLabel?: string;
  messageSummary?: MessageSummary;
  /** the ids that this had when it was sent; messages that waited for the same turn are merged into one */
  sentAs?: string[];
}

export interface UserMessageVariant {
  text: string;
  createdAt: Date | string;
  isDefault?: boolean;
  /** sent to the model in place of `text` */
  llmTextOverride?: string;
  images?: string[];
  fileAttachments?: FileAttachment[];
}

export interface FileAttachment {
  name: string;
  /** where the user has the file; empty for one that was pasted */
  path?: string;
  fileType: string;
  /** bytes */
  fileSize: number;
  /** the content as a data URL or bare base64; only if the host has no copy */
  dataUrl?: string;
  /** the name of the host's copy, which is among the chat's media */
  mediaRef?: string;
  projectRelPath?: string;
  textContent?: string;
  extracted?: ExtractedDocument;
  /** the file was too large to extract its text */
  extractionSkipped?: boolean;
}

export type DocumentKind = "pdf" | "docx" | "doc" | "pptx" | "ppt" | "xlsx" | "xls";

/** What the host extracted from a document when it was attached. The parts are stored among the chat's media. */
export interface ExtractedDocument {
  originalKind: DocumentKind;
  textRef?: string;
  /** the document itself */
  rawMediaRef?: string;
  imageRefs?: ExtractedImageRef[];
  warnings?: string[];
  textChars?: number;
  pageCount?: number;
}

export interface ExtractedImageRef {
  mediaRef: string;
  mime: string;
  index?: number;
  /** "page-3" or "slide-3" */
  source?: string;
}

/** A resource of an MCP server that the user named in a message. */
export interface McpResourceMention {
  serverName: string;
  uri: string;
  name: string;
  /** the contents at the time of the message */
  contents: string;
}

/** A file or folder that the user named in a message. */
export interface FileMentionContext {
  kind: "file" | "folder";
  /** absolute */
  path: string;
  /** as it stands in the message */
  displayName: string;
  relativePath: string;
  description?: string;
  /** all files in the folder that aren't ignored */
  expandedPaths?: string[];
}

export type StopReason = "response_finish" | "error" | "user_stop" | "timeout";

export interface AssistantMessageData {
  processingTime: number;
  responseContent: ResponseContentItem[];
  isStreaming: boolean;
  stopReason?: StopReason;
  errorMessage?: string;
  retryMessage?: string;
  isContinuation?: boolean;
  modelType?: string;
  modelLabel?: string;
  cost?: MessageCost;
  usage?: MessageUsage;
  cacheMetrics?: CacheMetrics;
  explanationCost?: number;
  discardedCost?: number;
  discardedTokens?: { promptTokens: number; completionTokens: number };
  fileSelectData?: FileSelectData;
  reasoningData?: { reasoningText: ReasoningPart[]; reasoningTime: number };
  rawContentBlocks?: RawContentBlock[];
  toolResults?: StoredToolResult[];
  messageSummary?: MessageSummary;
  intraTurnSummary?: IntraTurnSummary;
  rateLimitSnapshot?: RateLimitSnapshot;
}

export interface MessageCost {
  amount: number;
  isEstimation: boolean;
}

export interface MessageUsage {
  promptTokens: number;
  completionTokens: number;
  lastRoundPromptTokens?: number;
  lastRoundCompletionTokens?: number;
  /** set if the server cut off a long prompt: how many of its tokens were read */
  promptCutAt?: number;
}

export interface CacheMetrics {
  totalInputTokens?: number;
  cacheHitRate?: number;
  lastRoundCachedTokens?: number;
  lastRoundTotalInputTokens?: number;
}

interface FileSelectData {
  filesSelected: string[];
  thoughtProcess: ReasoningPart[];
  fileSelectTime: number;
  modelUsed: string;
}

export interface ReasoningPart {
  body: string;
  header?: string;
}

export type RawContentBlock =
  | { type: "text"; text: string; [field: string]: unknown }
  | { type: "tool_use"; id: string; name: string; input: Record<string, unknown>; [field: string]: unknown };

export interface StoredToolResult {
  type: "tool_result";
  tool_use_id: string;
  content: unknown;
  is_error?: boolean;
  evicted?: boolean;
  outputFile?: string;
}

interface ReasoningBlockContent {
  reasoningText: ReasoningPart[];
  reasoningTime: number;
  isStreaming: boolean;
  modelUsed?: string;
  modelType?: string;
}

export interface FileEditContent {
  filepath: string;
  filename: string;
  editDescription: string;
  editContent: string;
  toolCallId?: string;
}

interface ToolGroupEntry {
  type: "tool";
  data: ToolEventContent & { modelType?: string };
  [field: string]: unknown;
}

/** A part of a reply. `commandsRun` lists the commands in the text that the user has run. */
export type ResponseContentItem = { turnStart?: boolean } & (
  | { type: "raw_text"; content: string; commandsRun?: string[] }
  | { type: "reasoning_block"; content: ReasoningBlockContent }
  | { type: "code_block"; content: { language: string; text: string } }
  | { type: "terminal_command"; content: { hasRun: boolean; text: string } }
  | { type: "file_edit"; content: FileEditContent }
  | { type: "tool_event"; content: ToolEventContent }
  | { type: "tool_group"; content: { tools: ToolGroupEntry[]; toolCount: number } }
);

export interface ToolEventContent {
  eventType: "start" | "call" | "delta" | "result";
  toolName: string;
  toolCallId: string;
  payload: ToolPayload;
  timestamp: Date | string;
  /** created by the window, not by the model */
  synthetic?: boolean;
  /** only on results: the content is replaced by a short stub in prompts */
  evicted?: boolean;
}

/** The host's record of one tool call. The fields of later events replace those of earlier ones. */
export interface ToolPayload {
  toolCallId?: string;
  callId?: string;
  name?: string;
  tool_name?: string;
  toolName?: string;
  displayName?: string;
  args?: Record<string, unknown>;
  meta?: { call_id?: string; resolvedPath?: string; subject?: string; [field: string]: unknown };
  permissionInfo?: PermissionInfo;
  permissionRequired?: boolean;
  needsPermission?: boolean;
  raw?: unknown;
  result?: unknown;
  output?: unknown;
  error?: unknown;
  liveOutput?: string;
  /** set beside `error` if the call was denied, stopped or never run, and didn't fail by itself */
  ending?: "denied" | "stopped" | "notRun";
  /** the end of what a stopped call had printed */
  printed?: string;
  /** the result as the model read it, if that differs from the text of `raw` and `error` */
  told?: string;
  /** the id of the first call in the same answer of the model */
  answerId?: string;
  delta?: { type: "partial"; payload: { chunk: string } };
  isPlaceholder?: boolean;
  [field: string]: unknown;
}

interface MessageSummary {
  text: string;
  generatedAt: string;
  modelUsed: string;
  originalTokens: number;
  summaryTokens: number;
  status: "complete" | "failed";
  error?: string;
}

/** `retryIn` and `remaining` are in seconds. */
export interface RateLimitSnapshot {
  retryIn: number;
  remaining: number;
  attempt: number;
  maxAttempts: number;
}

export interface IntraTurnSummary {
  text: string;
  /** the summary also covers everything before the reply, except the user's own messages */
  coversEarlier?: true;
  coveredToolCallIds: string[];
  cutSegmentIndex: number;
  cutTextSegmentCount: number;
  condensedTranscript?: CondensedTranscriptEntry[];
  createdAt: string;
}

export interface CondensedTranscriptEntry {
  toolName: string;
  toolCallId: string;
  args: string;
  result: string;
}

export interface CompactMessageData {
  compactText: string;
  condensedTranscript?: CondensedTranscriptEntry[];
  compactedRange: {
    fromMessageId: string;
    toMessageId: string;
    messageCount: number;
    compactedMessageIds: string[];
  };
  branchContext: { activeBranchPath: string[]; branchSelections: Record<string, string> };
  metrics: {
    originalTokens: number;
    compactTokens: number;
    tokensSaved: number;
    compressionRatio: number;
  };
  modelUsed: string;
  createdAt: string;
}

interface WorkflowSnapshot {
  runId: string;
  workflowType: string;
  status: string;
  currentPhase: string;
  phaseData: Record<string, unknown>;
  completedPhases: string[];
  createdAt: number;
  updatedAt: number;
}

export interface PersistedWorkflowState {
  runId: string;
  phase: string;
  status: string;
  snapshot: WorkflowSnapshot | null;
  workflowMode: "agentic" | "manual";
  lastUpdated?: string;
  approvedPlan?: ApprovedPlan | null;
}
