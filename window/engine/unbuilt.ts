import type { ComponentType, ReactNode } from "react";
import type { AssistantMessageData, ResponseContentItem, ToolEventContent } from "../../contract";
import type { StreamBlock, Tab } from "../chat";
import type { Agent, AgentContext } from "./agents/types";
import type { OrchestrationService } from "./orchestration/types";
import type { WorkflowEventName, WorkflowEvents } from "./workflow/events";

/** Stand-ins until the real ones are in place. */
const notBuilt = (name: string) =>
  (() => {
    throw new Error(`${name} isn't built yet`);
  }) as never;

export const orchestrationService: OrchestrationService = {
  handleUserMessage: notBuilt("handleUserMessage"),
  continueWorkflow: notBuilt("continueWorkflow"),
  requestStopOfPreparingTurn: () => false,
  cancelWorkflowSync: () => false,
  cancelWorkflow: async () => {},
  watchForStop: () => () => false,
  updatePermissionModeForSession: () => {},
  autoResumeFromNotifications: async () => 0,
  kickDagResolution: async () => false,
  getActiveWorkflowId: () => null,
  hasActiveWorkflow: () => false,
  getWorkflowSessionId: () => null,
  getWorkflowMode: () => null,
  estimateContextTokens: () => 0,
  on: () => {},
  off: () => {},
};

/** The workflow engine, as other rooms see it. */
export interface WorkflowRuns {
  on<Name extends WorkflowEventName>(event: Name, listener: (payload: WorkflowEvents[Name]) => void): void;
  off<Name extends WorkflowEventName>(event: Name, listener: (payload: WorkflowEvents[Name]) => void): void;
  hasActiveWorkflow(runId: string): boolean;
  getActiveWorkflowIds(): string[];
}
export const orchestratorEngine: WorkflowRuns = {
  on: () => {},
  off: () => {},
  hasActiveWorkflow: () => false,
  getActiveWorkflowIds: () => [],
};

/** "CodingAgent", "TitleGenerationAgent" and "GroupNameGenerationAgent" */
export const agentRegistry: { get(name: string): Agent | undefined } = { get: () => undefined };
/** Once, while the window starts. */
export const registerAgents: () => void = () => {};

/** A prompt without tools or recovery, which the benchmarks run directly. */
export const executeMainPrompt: (request: {
  sessionId: string;
  userText: string;
  images?: string[];
  useAutoFileSelect?: boolean;
  currentPath: string;
  appDescription?: string;
}) => Promise<void> = notBuilt("executeMainPrompt");

/** Sends a text into a chat from outside the composer; a busy chat takes it after its turn. */
export const deliverUserMessage: (chatId: string, text: string) => Promise<void> =
  notBuilt("deliverUserMessage");

export type PromptContext = Partial<
  Pick<AgentContext, "sessionId" | "projectPath" | "settings" | "additionalContext">
>;
export const buildAgenticSystemPrompt: (context: PromptContext) => Promise<string> =
  notBuilt("buildAgenticSystemPrompt");
export const systemPromptKeyFor: (context: PromptContext) => string = () => "coding_agent";
/** Turns with such a key run without task graphs. */
export const isStudioPromptKey: (key: string) => boolean = () => false;

/** Once for each window; later calls do nothing. */
export const subscribeRemoteSessionMirror: () => void = () => {};
/** Shows turns that another device drives, for as long as a view shows the chat. */
export const watchRemoteSession: (chatId: string) => () => void = () => () => {};
export const RemoteTurnPanel: ComponentType<{ sessionId: string }> = () => null;
export const PhoneChatOfferBanner: ComponentType = () => null;

/** The button that a plan's tab has in its header; nothing for any other tab. */
export const planTabHeaderAction: (props: { tab: Tab }) => ReactNode = () => null;
export const getFileViewMode: (path: string | null | undefined) => "edit" | "preview" = () => "edit";
export const setFileViewMode: (path: string, mode: "edit" | "preview") => void = () => {};

/** Cuts a reply that was stored as plain text into blocks. */
export const parseResponseText: (text: string) => StreamBlock[] = notBuilt("parseResponseText");
/** Puts the answer of a tool call into the chat's last reply, in memory only. */
export const applyToolOutputToMessage: (
  chatId: string,
  toolCallId: string,
  toolName: string,
  toolInput: Record<string, unknown>,
  output: unknown,
  isError: boolean,
) => boolean = notBuilt("applyToolOutputToMessage");

export type SegmentFolding = "reasoning" | "foldable" | "output";
export const classifySegmentFolding: (
  segments: readonly ResponseContentItem[],
  options?: { foldInterimOutput?: boolean },
) => SegmentFolding[] = notBuilt("classifySegmentFolding");
export const isFoldBoundaryTool: (content: Pick<ToolEventContent, "toolName">) => boolean =
  notBuilt("isFoldBoundaryTool");
export const toolCallIdOf: (content: Partial<ToolEventContent>) => string | undefined =
  notBuilt("toolCallIdOf");
export const toolEventKey: (content: Partial<ToolEventContent>, index: number) => string =
  notBuilt("toolEventKey");
export const askUserAnswersJson: (
  answer: string,
  answers: readonly { question: string; answer: string }[] | undefined,
) => string = notBuilt("askUserAnswersJson");
export const stripThinkTags: (text: string) => string = notBuilt("stripThinkTags");
export const subagentAssistantId: (sessionId: string) => string = (id) => `${id}::subagent-assistant`;
export const buildResponseContent: (
  segments: ResponseContentItem[],
  reasoning?: string,
) => Pick<AssistantMessageData, "processingTime" | "responseContent" | "reasoningData"> =
  notBuilt("buildResponseContent");

/** A sample of the window's memory, in the log when it is worth a line. */
export const logHeapUsage: (label: string, fields?: Record<string, unknown>) => void = () => {};
