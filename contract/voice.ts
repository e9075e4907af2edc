import type { CompanionConfig } from "./companionConfig";
import type { ModelPreset } from "./models";
import type {
  FilledSlots,
  OnboardingFacts,
  ProbeLane,
  ProbeProgress,
  ProbeSnapshot,
  ProfileFact,
  WorkStyle,
  WorkStyleAxis,
} from "./profile";
import type { WorkspaceMode } from "./workspaceMode";

/** The companion and the spoken onboarding. Audio is base64 of 16-bit PCM at 24 kHz. */

type In<Fields = unknown> = { conversationId: string } & Fields;

interface Answer<Data = never> {
  ok: boolean;
  data?: Data;
  error?: string;
  code?: string;
}

export type ActionTier = "tier-1" | "tier-2" | "tier-3";
export type ActionResult =
  { ok: true; summary: string } | { ok: false; code: string; message?: string; details?: unknown };

export interface CompanionMessage {
  id: string;
  role: "user" | "assistant" | "system";
  text: string;
  createdAt: number;
  isComplete: boolean;
  via: "text" | "speech";
}

/** What is stored of the companion's conversations about a project. */
export interface CompanionHistory {
  messages: CompanionMessage[];
  recap: string;
  tourOfferedAt?: number;
}

export interface CompanionProjectContext {
  projectRoot: string;
  stack?: string[];
  branch?: string | null;
  manifests?: string[];
  recentActivity?: string[];
}

export interface ProjectFindings {
  stack: string[];
  branch: string | null;
  /** by file name: what each file says about the stack */
  manifests: Record<string, string[]>;
  recentActivity: string[];
}

export interface CompanionTool {
  id: string;
  name: string;
  summary: string;
  tier: ActionTier;
  /** the values that an argument can have in this window */
  choices?: Record<string, string[]>;
}

export type WindowPart = "tabs" | "chat";

export interface TourOffer {
  targetIds: string[];
  narration: string;
}

/** The window's models, without keys. */
export interface ConversationModels {
  mainPreset: ModelPreset | null;
  helperPreset?: ModelPreset | null;
}

export interface CompanionStart extends ConversationModels {
  projectRoot: string;
  mode: "voice";
  projectContext: CompanionProjectContext;
  priorTranscript: CompanionMessage[];
  recap: string;
  onboardingFacts?: OnboardingFacts;
  tourOffer?: TourOffer;
  tools: CompanionTool[];
  /** what the companion can point at */
  targets: { id: string; summary: string }[];
  /** what the companion says first if there are no earlier messages */
  greeting?: string;
  /** "I'm done" in the user's language */
  closeWords?: string;
}

export interface CompanionNudge {
  id: string;
  triggerKey: string;
  suggestionText: string;
  ts: number;
  suggestedActionId?: string;
}

export interface TurnEnd {
  chatId: string;
  /** identifies the turn, since every window that has the chat reports it */
  replyId: string;
  hasFailed: boolean;
  /** what a nudge would say, in the user's language */
  suggestionText: string;
}

export type ConversationPhase = "transcribing" | "thinking" | "speaking" | "ready";

interface DestructiveOutcome {
  status: "T3_CONFIRMED" | "T3_DECLINED" | "T3_FAILED";
  actionId: string;
  errorMessage?: string;
  observedAt: number;
}

export interface ActionReport {
  kind: "registry-invoke" | "registry-invoke-undo";
  actionId: string;
  tier: ActionTier;
  status: "done" | "run-error" | "rejected" | "awaiting";
  errorCode?: string;
  source: "companion";
  observedAt: number;
}

export interface OnboardingStart extends ConversationModels {
  mode: "voice" | "text";
  requiredSlots: string[];
  optionalSlots: string[];
  voice: string;
  probeInFlight: boolean;
  freshStart: boolean;
  /** the interface's language, since the agent speaks before the user has said a word */
  language: string;
  /** the question that is asked if the model can't use tools; its first option means yes */
  workspaceOffer: OnboardingQuestion;
}

export interface OnboardingQuestion {
  question: string;
  options: { label: string; description?: string }[];
}

export interface WorkspaceSetup extends Answer {
  /** the new project, and the kind of window that suits the work */
  decision?: { projectPath: string; workspaceMode: WorkspaceMode };
  setupChat?: { chatId: string; firstPrompt: string };
}

export interface CompanionModel {
  providerId: string;
  modelId: string;
  name: string;
}

type Note = In<{ note: string; speak: boolean }>;
type ToolResult = In<{ callId: string; output: unknown }>;
type Started = Answer & { conversationId?: string };

export interface VoiceRequests {
  "companion:start"(options: CompanionStart): Started;
  "companion:append-audio"(input: In<{ audio: string }>): Answer;
  "companion:submit-text"(input: In<{ text: string }>): Answer;
  "companion:inject-status"(input: Note): Answer;
  "companion:tool-result"(input: ToolResult): Answer;
  "companion:force-commit"(conversation: In): Answer;
  "companion:speculate"(conversation: In): Answer;
  "companion:cancel-speculation"(conversation: In): Answer;
  "companion:realtime-cancel-response"(conversation: In): Answer;
  "companion:request-recap"(conversation: In): Answer<{ recap: string }>;
  "companion:wake-up"(conversation: In): Answer;
  "companion:end"(conversation: In): Answer;
  "companion:cancel-response"(conversation: In): Answer;
  "companion:read-history"(project: { projectRoot: string }): CompanionHistory;
  /** adds messages to those of other windows, and replaces the other fields */
  "companion:add-to-history"(news: { projectRoot: string } & Partial<CompanionHistory>): Answer;
  "companion:clear-history"(project: { projectRoot: string }): Answer;
  "companion:get-project-context"(query: { projectRoot: string }): Answer<ProjectFindings>;
  /** no data for a path that leads out of the project, even through a link */
  "companion:locate-file"(query: {
    projectRoot: string;
    path: string;
  }): Answer<{ path: string; name: string }>;
  "companion:generate-entry-greeting"(
    query: ConversationModels & {
      projectRoot: string;
      facts: OnboardingFacts;
      projectContext: CompanionProjectContext;
      activeProviderIsLocal: boolean;
    },
  ): Answer<{ text: string }>;
  "companion:always-allow:list"(): Answer<string[]>;
  "companion:always-allow:add"(actionId: string): Answer;
  "companion:always-allow:remove"(actionId: string): Answer;
  "companion:config:merge"(patch: Partial<CompanionConfig>): Answer;
  "companion:registry-invoke"(report: ActionReport): Answer;
  "companion:t3-status"(report: DestructiveOutcome): Answer;
  "companion:list-models"(): Answer<CompanionModel[]>;
  "companion:nudge-acknowledged"(nudgeId: string): Answer;
  "companion:get-active-nudge"(): Answer<{ nudge: CompanionNudge | null }>;
  /** a turn of a chat has ended */
  "companion:observe-event"(event: TurnEnd): Answer;
  "companion:get-state"(): Answer;
  "companion:list-features"(): Answer;
  "companion:lookup-feature"(): Answer;
  "companion:list-slash-commands"(): Answer;
  "companion:list-mcp-servers"(): Answer;
  "companion:push-renderer-state"(): Answer;
  "companion:push-models"(): Answer;
  "companion:build-system-prompt"(): Answer;
  "companion:record-suggestion"(): Answer;
  "companion:get-context-block"(): Answer;
  "companion:get-recent-outcomes"(): Answer;

  "profile:getCardInputs"(): ProfileFact[];
  "profile:clear"(): Answer;
  "profile:deleteDatabase"(): Answer;
  "profile:forgetAllFacts"(): Answer & { deleted: number; attempted: number };
  "profile:clearOnboardingFacts"(): Answer;
  "profile:getFactsByKey"(key: string): ProfileFact[];
  "profile:runProbe"(): Answer;
  /** whether a probe (a search for facts about the user) would use the web */
  "profile:describeProbe"(): { searchesWeb: boolean };
  "profile:setupWorkspace"(request: { modelPreset: ModelPreset | null; q1Answer: string }): WorkspaceSetup;
  "profile:getWorkStyle"(query?: { projectRoot?: string; scopedOnly?: boolean }): WorkStyle;
  "profile:setWorkStyleAxis"(change: { axis: WorkStyleAxis; value: string; projectRoot?: string }): Answer;
  "profile:clearWorkStyleScope"(scope: { axis: WorkStyleAxis; projectRoot: string }): Answer;
  "profile:skipLane"(lane: { lane: ProbeLane }): Answer;
  "profile:pauseLane"(lane: { lane: ProbeLane }): Answer;
  "profile:resumeLane"(lane: { lane: ProbeLane }): Answer;
  "profile:realtime-onboarding-start"(options: OnboardingStart): Started & { resumed?: boolean };
  "profile:realtime-onboarding-append-audio"(input: In<{ audio: string }>): Answer;
  "profile:realtime-onboarding-inject-status"(input: Note): Answer;
  "profile:realtime-onboarding-force-commit"(conversation: In): Answer;
  "profile:realtime-onboarding-cancel-response"(conversation: In): Answer;
  "profile:realtime-onboarding-clear-probe-facts"(conversation: In): Answer;
  "profile:realtime-onboarding-speculate"(conversation: In): Answer;
  "profile:realtime-onboarding-cancel-speculation"(conversation: In): Answer;
  "profile:realtime-onboarding-end"(conversation: In): Answer;
  "profile:realtime-onboarding-wake-up"(conversation: In): Answer;
  "profile:realtime-onboarding-submit-text"(input: In<{ text: string }>): Answer;
  "profile:realtime-onboarding-set-output-mode"(input: In<{ mode: "hear" | "read" }>): Answer;
  "profile:realtime-onboarding-tool-result"(result: ToolResult): Answer;
  "profile:realtime-onboarding-deliver-probe-findings"(
    findings: In<{ lane: ProbeLane; snapshot: ProbeSnapshot }>,
  ): Answer;
}

type Audio = In<{ audio: string; responseId: string }>;
type Failure = In<{ message: string; code?: string }>;

export interface VoiceEvents {
  "companion:audio"(payload: Audio): void;
  "companion:audio-done"(payload: In): void;
  "companion:user-transcript"(payload: In<{ text: string }>): void;
  "companion:user-transcript-delta"(payload: In<{ text: string }>): void;
  "companion:agent-transcript-delta"(payload: In<{ delta: string }>): void;
  "companion:speech-started"(payload: In): void;
  "companion:speech-stopped"(payload: In): void;
  "companion:action-requested"(payload: In<{ callId: string; actionId: string; args: unknown }>): void;
  /**
   * Requests what the user sees in this part of the window. `isLocal`: the companion's model runs on this machine. Only
   * then may it read a chat with a local model.
   */
  "companion:view-requested"(payload: In<{ callId: string; part: WindowPart; isLocal: boolean }>): void;
  "companion:guide-requested"(
    payload: In<{ targetIds: string[]; text: string; explanations: string[] }>,
  ): void;
  "companion:ask-heavy-requested"(payload: In<{ question: string }>): void;
  "companion:close-requested"(payload: In): void;
  "companion:error"(payload: Failure): void;
  "companion:user-transcript-dropped"(payload: In): void;
  "companion:phase"(payload: In<{ phase: ConversationPhase }>): void;
  "companion:proactive-nudge"(
    payload:
      | { kind: "raise"; nudge: CompanionNudge }
      /** sent to only one window, or the user would hear it several times */
      | { kind: "speak"; nudgeId: string }
      | { kind: "withdraw"; nudgeId: string },
  ): void;

  /** tells every window to delete its copies of the user's profile */
  "profile:forgotten"(): void;
  "profile:probeProgress"(payload: ProbeProgress): void;
  "profile:realtime-onboarding-audio"(payload: Audio): void;
  "profile:realtime-onboarding-audio-done"(payload: In): void;
  "profile:realtime-onboarding-user-transcript"(payload: In<{ text: string }>): void;
  "profile:realtime-onboarding-user-transcript-delta"(payload: In<{ partial: string }>): void;
  "profile:realtime-onboarding-agent-transcript-delta"(
    payload: In<{ delta: string; responseId: string }>,
  ): void;
  "profile:realtime-onboarding-fact-recorded"(payload: In<{ fact: { slot: string; value: unknown } }>): void;
  "profile:realtime-onboarding-complete"(payload: In<{ state: { filledSlots: FilledSlots } }>): void;
  "profile:realtime-onboarding-error"(payload: Failure): void;
  "profile:realtime-onboarding-speech-started"(payload: In): void;
  "profile:realtime-onboarding-speech-stopped"(payload: In): void;
  "profile:realtime-onboarding-workspace-request"(
    payload: In<{ callId: string; args: { description: string } }>,
  ): void;
  "profile:realtime-onboarding-question-request"(
    payload: In<{ callId: string; args: { questions: OnboardingQuestion[] } }>,
  ): void;
  "profile:realtime-onboarding-skip-probe"(payload: In): void;
}
