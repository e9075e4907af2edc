import type {
  ChatMessage,
  ContentBlock,
  FileTreeNode,
  IntraTurnSummary,
  MessageSummary,
  ModelPreset,
  ModelProvider,
  ProjectGitStatus,
  ProviderMessage,
  QueuedMessage,
  UserMessageVariant,
} from "../../contract";
import type { MediaCapabilities } from "../models/catalogue";
import type { PendingInjection } from "./client/steering/types";
import type {
  CompactableRangeAnswer,
  CompactRequest,
  CompactResult,
  CompactTarget,
  HousekeepingOutcome,
  HousekeepingRun,
  InterTurnOutcome,
  InterTurnRun,
  IntraTurnOutcome,
  IntraTurnRequest,
  IntraTurnResult,
  IntraTurnRun,
  OnProgress,
  PromptEstimateOptions,
} from "./compaction/types";
import type { AttachmentInput } from "./prompt/attachments/types";
import type { BranchSelections, HistoryOptions } from "./prompt/types";

/** Stand-ins until the real ones are in place. */
const notBuilt = (name: string) =>
  (() => {
    throw new Error(`${name} isn't built yet`);
  }) as never;

export interface ReclaimEstimate {
  sessionId: string;
  projectPath?: string;
  label: string;
  branchSelections?: BranchSelections;
  logContext?: string;
  activeAssistantMessageId?: string;
}
export interface ManualTurn {
  currentPath: string | null | undefined;
  appDescription?: string;
  chatId: string;
  prompt: string;
  images?: string[];
  files?: AttachmentInput[];
  chatHistory: ChatMessage[];
  branchSelections?: BranchSelections;
  selectedPaths?: string[];
  mediaCapabilities?: MediaCapabilities;
}
export interface EstimationOptions {
  activeAssistantMessageId?: string;
  isLastAssistant?: boolean;
  mostRecentAssistantMessageId?: string;
  treatReadsAsEvicted?: boolean;
  chatId?: string;
}

// request

// admission

// errors

// steering
export const steerQueuedIntoTurn: (chatId: string, queueIds: string[]) => Promise<string[]> =
  notBuilt("steerQueuedIntoTurn");
export const sendQueuedNow: (chatId: string, queueIds: string[]) => Promise<boolean> =
  notBuilt("sendQueuedNow");
export const sendAllQueuedNow: (chatId: string) => Promise<boolean> = notBuilt("sendAllQueuedNow");
export const releaseUnappliedSteers: (entries: PendingInjection[]) => void =
  notBuilt("releaseUnappliedSteers");
export const resteerRetractedSurvivors: (chatId: string, queueIds: string[]) => Promise<void> =
  notBuilt("resteerRetractedSurvivors");
export const withdrawConsumedReservations: (entries: PendingInjection[]) => void = notBuilt(
  "withdrawConsumedReservations",
);
export const takeAppliedInjections: (requestId: string, appliedIds?: string[]) => PendingInjection[] =
  notBuilt("takeAppliedInjections");
export const retractInjection: (chatId: string, queueIds: string[]) => void = notBuilt("retractInjection");
export const withdrawQueuedMessage: (chatId: string, queueId: string) => Promise<boolean> =
  notBuilt("withdrawQueuedMessage");
export const reclaimQueuedIntoComposer: (chatId: string, entries: QueuedMessage[]) => Promise<boolean> =
  notBuilt("reclaimQueuedIntoComposer");
export const getQueuedMessages: (chatId: string | null | undefined) => QueuedMessage[] =
  notBuilt("getQueuedMessages");
export const isQueuedMessageInFlight: (chatId: string, queueId: string) => boolean =
  notBuilt("isQueuedMessageInFlight");
export const findSteerableRequestId: (chatId: string) => string | undefined =
  notBuilt("findSteerableRequestId");

// budget

// tools

// prompts
export const attachmentToContentBlocks: (
  attachment: AttachmentInput,
  projectPath?: string | null,
  chatId?: string | null,
  options?: { mediaCapabilities?: MediaCapabilities },
) => Promise<ContentBlock[]> = notBuilt("attachmentToContentBlocks");
export const extractedAttachmentText: (
  attachment: AttachmentInput,
  reader: { chatId: string; supportsNativePdf: boolean; supportsImage: boolean },
) => string[] = notBuilt("extractedAttachmentText");
export const imageDataUrlToBlock: (text: string) => ContentBlock = notBuilt("imageDataUrlToBlock");
export const attachedFileRefTag: (
  name: string,
  path: string,
  size: number | string,
  sourcePath?: string,
) => string = notBuilt("attachedFileRefTag");
export const inlineAttachedFileText: (name: string, text: string) => string =
  notBuilt("inlineAttachedFileText");
export const maxUploadBytesForType: (mime: string | null | undefined, supportsNativePdf?: boolean) => number =
  notBuilt("maxUploadBytesForType");
export const imageExtForMime: (mime: string | null | undefined) => string = notBuilt("imageExtForMime");
export const videoExtForMime: (mime: string | null | undefined) => string = notBuilt("videoExtForMime");
export const supportedImageMime: (mime: string | null | undefined) => string | undefined =
  notBuilt("supportedImageMime");
export const buildAsciiFolderTree: (tree: FileTreeNode[]) => string = notBuilt("buildAsciiFolderTree");
export const buildGitStatusSection: (
  status: ProjectGitStatus | null,
  projectName: string,
  autoCommitEnabled: boolean,
) => string = notBuilt("buildGitStatusSection");
export const buildDocsIndexSection: (docs: {
  docsDirPath?: string;
  docsIndexContent?: string;
  featureFlags: object;
}) => string = notBuilt("buildDocsIndexSection");
export const projectSkillsDir: (projectPath: string | null | undefined, separator: string) => string =
  notBuilt("projectSkillsDir");
export const projectFolderName: (path: string | null | undefined) => string = notBuilt("projectFolderName");

// compaction
export const chooseCompactionModel: (
  helper: ModelPreset | null | undefined,
  main: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
) => ModelPreset | null = notBuilt("chooseCompactionModel");
export const resolveCompactionModelPreset: (chatId: string) => ModelPreset | null = notBuilt(
  "resolveCompactionModelPreset",
);
export const resolveTranscriptCharBudget: (primary: unknown, fallback?: unknown) => number = notBuilt(
  "resolveTranscriptCharBudget",
);
export const cloneIntraTurnSummary: (summary: IntraTurnSummary) => IntraTurnSummary =
  notBuilt("cloneIntraTurnSummary");
export const runInterTurnCompaction: (run: InterTurnRun) => Promise<InterTurnOutcome> =
  notBuilt("runInterTurnCompaction");
export const runIntraTurnCompaction: (run: IntraTurnRun) => Promise<IntraTurnOutcome> =
  notBuilt("runIntraTurnCompaction");
export const runHousekeepingCompaction: (run: HousekeepingRun) => Promise<HousekeepingOutcome> =
  notBuilt("runHousekeepingCompaction");
export const estimateHistoryTokensForReclaim: (estimate: ReclaimEstimate) => Promise<number | null> =
  notBuilt("estimateHistoryTokensForReclaim");
export const estimatePromptTokensCalibrated: (
  chatId: string,
  projectPath: string | null | undefined,
  options?: PromptEstimateOptions,
) => Promise<number | null> = notBuilt("estimatePromptTokensCalibrated");
export const modelLabelForPreset: (
  preset: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
) => string | undefined = notBuilt("modelLabelForPreset");
export const modelLabelForSession: (chatId: string) => string | undefined = notBuilt("modelLabelForSession");

export interface PromptBuilderMembers {
  /** Give it the store's own messages: what hasn't changed since the last call is then not made anew. */
  buildChatHistory(
    messages: readonly ChatMessage[],
    branchSelections?: BranchSelections | null,
    projectPath?: string | null,
    chatId?: string | null,
    mediaCapabilities?: MediaCapabilities | null,
    options?: HistoryOptions,
  ): Promise<ProviderMessage[]>;
  isLastAssistantTurnLive(messages: readonly ChatMessage[]): boolean;
  buildMessagesArray(turn: ManualTurn): Promise<ProviderMessage[]>;
  buildSystemPrompt(project: { currentPath: string | null | undefined; appDescription?: string }): string;
  buildUserPrompt(turn: ManualTurn): Promise<ContentBlock[]>;
  getCheckedFilesContents(paths: Iterable<string>, projectPath: string | null | undefined): Promise<string>;
  buildChatTitleMessages(chat: {
    currentPath: string;
    sessionId: string;
    prompt: string;
  }): Promise<ProviderMessage[] | undefined>;
  buildGroupNameMessages(tabTitles: string[]): ProviderMessage[] | undefined;
  buildMermaidFixMessages(failure: { originalCode: string; errorText: string }): ProviderMessage[];
  buildFileSelectionMessages(
    turn: Omit<ManualTurn, "images" | "files" | "selectedPaths">,
  ): Promise<ProviderMessage[]>;
  buildFileSelectionSystemMessage(project: {
    currentPath: string | null | undefined;
    appDescription?: string;
  }): Promise<string>;
  getEffectiveChatHistoryForTokenCounting(
    messages: readonly ChatMessage[] | null | undefined,
    branchSelections?: BranchSelections | null,
  ): ChatMessage[];
  getChatTextContentForTokenEstimation(
    message: ChatMessage,
    branchSelections?: BranchSelections | null,
    options?: EstimationOptions,
  ): string;
  _selectUserVariant(
    message: ChatMessage,
    branchSelections?: BranchSelections | null,
  ): UserMessageVariant | undefined;
  _getChatTextContent(message: ChatMessage, branchSelections?: BranchSelections | null): string;
}
export const PromptBuilder: PromptBuilderMembers = {
  buildChatHistory: notBuilt("buildChatHistory"),
  isLastAssistantTurnLive: notBuilt("isLastAssistantTurnLive"),
  buildMessagesArray: notBuilt("buildMessagesArray"),
  buildSystemPrompt: notBuilt("buildSystemPrompt"),
  buildUserPrompt: notBuilt("buildUserPrompt"),
  getCheckedFilesContents: notBuilt("getCheckedFilesContents"),
  buildChatTitleMessages: notBuilt("buildChatTitleMessages"),
  buildGroupNameMessages: notBuilt("buildGroupNameMessages"),
  buildMermaidFixMessages: notBuilt("buildMermaidFixMessages"),
  buildFileSelectionMessages: notBuilt("buildFileSelectionMessages"),
  buildFileSelectionSystemMessage: notBuilt("buildFileSelectionSystemMessage"),
  getEffectiveChatHistoryForTokenCounting: notBuilt("getEffectiveChatHistoryForTokenCounting"),
  getChatTextContentForTokenEstimation: notBuilt("getChatTextContentForTokenEstimation"),
  _selectUserVariant: notBuilt("_selectUserVariant"),
  _getChatTextContent: notBuilt("_getChatTextContent"),
};

export interface CompactionServiceMembers {
  getCompactableRangeDetailed(
    messages: readonly ChatMessage[],
    branchSelections: BranchSelections,
    options?: { preserveTailTurns?: number },
  ): CompactableRangeAnswer;
  isJustCompacted(messages: readonly ChatMessage[], branchSelections: BranchSelections): boolean;
  resolveCompactTarget(
    messages: readonly ChatMessage[],
    branchSelections: BranchSelections,
    options?: { preserveTailTurns?: number },
  ): CompactTarget;
  compact(request: CompactRequest): Promise<CompactResult>;
  buildMechanicalCompact(request: Pick<CompactRequest, "messages" | "branchSelections">): CompactResult;
  compactIntraTurn(request: IntraTurnRequest): Promise<IntraTurnResult>;
}
export const CompactionService: CompactionServiceMembers = {
  getCompactableRangeDetailed: notBuilt("getCompactableRangeDetailed"),
  isJustCompacted: notBuilt("isJustCompacted"),
  resolveCompactTarget: notBuilt("resolveCompactTarget"),
  compact: notBuilt("compact"),
  buildMechanicalCompact: notBuilt("buildMechanicalCompact"),
  compactIntraTurn: notBuilt("compactIntraTurn"),
};

export interface MessageSummaryRequest {
  message: ChatMessage;
  modelPreset: ModelPreset;
  branchSelections?: BranchSelections;
  onProgress?: OnProgress;
}
export const MessageSummarizer: {
  summarizeMessage(
    request: MessageSummaryRequest,
  ): Promise<{ success: boolean; summary: MessageSummary; error?: string }>;
  /** starts no work */
  summarizeInBackground(request: unknown): void;
} = { summarizeMessage: notBuilt("summarizeMessage"), summarizeInBackground: () => {} };

/** Marks a request in the stream registry as one that takes messages while it runs. */
export const STEERABLE_STREAM_META = { acceptsUserInjections: true };
/** A document beyond this size is attached without taking its text out. */
export const EXTRACTION_SKIP_BYTES = 26_214_400;
/** Longer text that is typed or pasted becomes an attachment. */
export const LARGE_TEXT_ATTACHMENT_CHARS = 50_000;
