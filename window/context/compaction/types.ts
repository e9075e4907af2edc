import type { ChatMessage, CondensedTranscriptEntry, ModelPreset } from "../../../contract";
import type { CompactMessage } from "../../chat";
import type { BranchSelections } from "../prompt/types";

interface CompactableRange {
  fromMessageId: string;
  toMessageId: string;
  /** in the branch's order */
  messages: ChatMessage[];
  /** the newest summary in the whole branch */
  previousCompact: ChatMessage | null;
  estimatedTokens: number;
}

export type CompactableRangeAnswer =
  { status: "ok"; range: CompactableRange } | { status: "none" | "nothing-new"; range?: undefined };

export interface CompactionMetrics {
  originalTokens: number;
  compactTokens: number;
  tokensSaved: number;
  compressionRatio: number;
}

export type CompactResult =
  | { success: true; compactMessage: CompactMessage; metrics: CompactionMetrics }
  | { success: false; error: string };

export type OnProgress = (text: string) => void;

export interface CompactRequest {
  sessionId?: string;
  projectPath?: string;
  messages: ChatMessage[];
  branchSelections: BranchSelections;
  compactionModelPreset: ModelPreset;
  mainModelPreset?: ModelPreset | null;
  onProgress?: OnProgress;
  signal?: AbortSignal;
}

/** What a summary of one reply begins with. The "prior" fields come from the reply's previous summary. */
export interface IntraTurnStart {
  message: ChatMessage;
  priorSummaryText?: string;
  priorCondensedTranscript?: CondensedTranscriptEntry[];
  priorCutSegmentIndex?: number;
  /** the chat's rules, for a reply's first summary */
  seedWorkingRulesText?: string;
  projectPath?: string;
  protectedToolCallIds?: ReadonlySet<string>;
  /** how much of the content without a summary to cover; 0.8 by default */
  coverFraction?: number;
}

export interface IntraTurnRequest extends IntraTurnStart {
  compactionModelPreset: ModelPreset;
  mainModelPreset?: ModelPreset | null;
  sessionId?: string;
  onProgress?: OnProgress;
  signal?: AbortSignal;
}

export interface IntraTurnSummaryText {
  success: true;
  text: string;
  coveredToolCallIds: string[];
  cutSegmentIndex: number;
  cutTextSegmentCount: number;
  condensedTranscript: CondensedTranscriptEntry[];
}

export type IntraTurnResult = IntraTurnSummaryText | { success: false; error: string };

export type IntraTurnGateStatus = "no-tool-content" | "nothing-new" | "trivial" | "below-cost-floor" | "ok";

export interface IntraTurnGateVerdict {
  status: IntraTurnGateStatus;
  covered: string[];
  coveredSize: number;
  newlyCoveredCount: number;
  newlyCoveredSize: number;
  sizeToJudge: number;
  cutSegmentIndex: number;
  /** the size of the summary itself, in tokens; it must save more than this */
  summaryCostFloor: number;
}

/** What the "summarise" command would shorten now. */
export type CompactTarget =
  | { kind: "inter-turn"; range: CompactableRange }
  | { kind: "intra-turn"; messageId: string; covered: string[] }
  | { kind: "nothing-new" }
  | { kind: "none" };

export type InterTurnOutcome =
  | { kind: "applied"; coveredCount: number; tokensSaved: number; compressionRatio: number }
  | { kind: "skipped"; reason: string; status: "none" | "nothing-new" }
  | { kind: "failed"; reason: string };

type IntraTurnSkip = Exclude<IntraTurnGateStatus, "ok"> | "no-assistant-data" | "net-negative";

export type IntraTurnOutcome =
  | {
      kind: "applied";
      coveredCount: number;
      tokensSaved: number;
      compressionRatio: number;
      coveredSize: number;
      beforeTokens: number | null;
      afterTokens: number | null;
    }
  | { kind: "skipped"; reason: string; gateStatus: IntraTurnSkip; coveredCount?: number }
  | { kind: "failed"; reason: string; coveredCount: number };

export interface InterTurnRun {
  sessionId: string;
  projectPath?: string;
  branchSelections?: BranchSelections;
  compactionPreset: ModelPreset;
  preserveTailTurns?: number;
  reasonPrefix?: string;
}

/** How full the model's context window was. The fuller it was, the more a summary covers. */
export interface PromptPressure {
  lastRoundPromptTokens?: number | null;
  usableWindow?: number;
}

export interface IntraTurnRun extends PromptPressure {
  sessionId: string;
  projectPath?: string;
  /** the beginning of each log line */
  label: string;
  targetMessageId: string;
  branchSelections?: BranchSelections;
  compactionPreset: ModelPreset;
  reasonPrefix?: string;
  logContext?: string;
}

export interface HousekeepingRun extends PromptPressure {
  sessionId: string;
  projectPath?: string;
  label: string;
  reason: string;
  preserveTailTurns?: number;
  targetMessageId: string;
}

export interface HousekeepingOutcome {
  applied: boolean;
  /** why the reply's older part wasn't summarised */
  gateStatus?: IntraTurnSkip;
}
