/*
 * Gives callers typed functions for steering queued messages, compaction and message summaries
 * that throw an error with their own name when they are called. `notBuilt` makes them, so loading
 * the module and passing the functions around works, and the error appears at the call. Two things
 * behave otherwise: `MessageSummarizer.summarizeInBackground` returns without doing anything, and
 * `STEERABLE_STREAM_META` is plain data.
 */
import type {
  ChatMessage,
  IntraTurnSummary,
  MessageSummary,
  ModelPreset,
  ModelProvider,
  QueuedMessage,
} from "../../contract";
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
import type { BranchSelections } from "./prompt/types";

/** Stand-ins until the real ones are in place. */
const notBuilt = (name: string) =>
  (() => {
    // Runs at the call: `notBuilt("compact")` just returns a function, and calling that one throws
    // "compact isn't built yet". The throw is synchronous even where the declared type is a
    // promise, so `await` inside `try` catches it, but a `.catch()` chained to the call is not
    // reached. The cast to `never` fits any type, so the annotation of each constant alone sets
    // what callers may pass, and the compiler doesn't compare it with the name given here.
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

// request

// admission

// errors

// steering
export const steerQueuedIntoTurn: (chatId: string, queueIds: string[]) => Promise<string[]> =
  notBuilt("steerQueuedIntoTurn");
export const sendQueuedNow: (chatId: string, queueIds: string[]) => Promise<boolean> =
  notBuilt("sendQueuedNow");
export const sendAllQueuedNow: (chatId: string) => Promise<boolean> = notBuilt("sendAllQueuedNow");
/**
 * The `void` result doesn't make this a no-op: it throws too, and the steps after the call don't
 * run.
 */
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

// compaction
export const chooseCompactionModel: (
  helper: ModelPreset | null | undefined,
  main: ModelPreset | null | undefined,
  providers: readonly ModelProvider[],
) => ModelPreset | null = notBuilt("chooseCompactionModel");
export const resolveCompactionModelPreset: (chatId: string) => ModelPreset | null = notBuilt(
  "resolveCompactionModelPreset",
);
export const cloneIntraTurnSummary: (summary: IntraTurnSummary) => IntraTurnSummary =
  notBuilt("cloneIntraTurnSummary");
export const runInterTurnCompaction: (run: InterTurnRun) => Promise<InterTurnOutcome> =
  notBuilt("runInterTurnCompaction");
export const runIntraTurnCompaction: (run: IntraTurnRun) => Promise<IntraTurnOutcome> =
  notBuilt("runIntraTurnCompaction");
export const runHousekeepingCompaction: (run: HousekeepingRun) => Promise<HousekeepingOutcome> =
  notBuilt("runHousekeepingCompaction");
/**
 * Null is an answer of its own beside a number, so test for null rather than for a falsy value,
 * which would also match 0.
 */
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
  /**
   * Unlike `compact`, this is typed to answer without a promise, and its request has just the
   * messages and the branch selections, so nothing else of a `CompactRequest` may be relied on.
   */
  buildMechanicalCompact(request: Pick<CompactRequest, "messages" | "branchSelections">): CompactResult;
  compactIntraTurn(request: IntraTurnRequest): Promise<IntraTurnResult>;
}
/**
 * The annotation makes the compiler report a member that is added to the interface but not here.
 */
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
  /**
   * By its type, a failure comes back as `success: false` with an optional `error`, and `summary`
   * is there in either case, so check `success` before using it.
   */
  summarizeMessage(
    request: MessageSummaryRequest,
  ): Promise<{ success: boolean; summary: MessageSummary; error?: string }>;
  /** starts no work */
  summarizeInBackground(request: unknown): void;
} = { summarizeMessage: notBuilt("summarizeMessage"), summarizeInBackground: () => {} };

/** Marks a request in the stream registry as one that takes messages while it runs. */
export const STEERABLE_STREAM_META = { acceptsUserInjections: true };
