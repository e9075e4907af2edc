import type { ComponentType } from "react";
import { createNeeds } from "../core";

export interface ImageCarouselProps {
  images: readonly string[];
  startIndex: number;
  /** answers Escape and the arrow keys */
  isActive: boolean;
  onClose(): void;
}

/** Why a task of a plan needs the user, as a message carries it. */
export interface EscalationBrief {
  taskId: string;
  title: string;
  isFallback: boolean;
  planContext: { mainTaskSummary: string; dependencies: PlanTaskRef[]; dependents: PlanTaskRef[] };
  task: { description: string; splitGeneration: number; refinementRounds: number };
  issue: { reason: string; diagnosis?: string; whatToLookAt?: string; suggestedChanges?: string };
  evidence: {
    attempts: {
      n: number;
      model: string;
      status: string;
      testResult: { passed: number; total: number } | null;
    }[];
    lastTestOutput: string | null;
    discoveryFindings: { severity: string; detail: string }[];
  };
  actionMenu: { verb: string; guidance: string }[];
}

export interface PlanTaskRef {
  id: string;
  title: string;
}

/** Runs a plan's tasks in chats of their own. */
export interface DagRunner {
  orchestrator: { getAllTrackedTabs(): string[]; onChildTabClosed(tabId: string): void };
}

export interface DagRunners {
  /** the ids of the chats whose plans run, sorted */
  useExecutingSessionIds(): readonly string[];
  isExecuting(sessionId: string): boolean;
  isCancelledOrInterrupted(sessionId: string): boolean;
  cancelDAG(sessionId: string): void;
  /** answers what ends it */
  installDagIpcListeners(): () => void;
  startDagSessionRunner(sessionId: string): DagRunner | null;
  stopDagSessionRunner(runner: DagRunner): void;
  scheduleDagStateSave(sessionId: string, immediate: boolean): void;
}

export interface TranscriptNeeds {
  /** From the composer: the input area below a chat, which reads its chat from `useChatId`. */
  ChatInput: ComponentType;
  /** what a chat without messages shows */
  EmptyChatView: ComponentType;
  ImageCarousel: ComponentType<ImageCarouselProps>;
  abortSessionWorkflow(chatId: string): Promise<void>;
  ResumeBanner: ComponentType;
  FeatureAnnouncementBanner: ComponentType;
  /** From the settings. */
  SettingsModal: ComponentType<{ isOpen: boolean; onClose(): void }>;
  showSettingsTab(tab: string): void;
  /** shows the markdown that a skill tells the model */
  SkillBodyMarkdown: ComponentType<{ children: string }>;
  /** the names by which a message can call for a skill */
  useEnabledSkillNames(): ReadonlySet<string>;
  /** From the task graphs: what a chat that works on a plan shows besides its messages. */
  ParentTaskPill: ComponentType<{ sessionId: string }>;
  MissionControl: ComponentType<{ sessionId: string }>;
  DAGPlanCard: ComponentType<{ sessionId: string }>;
  DAGCompletionSummary: ComponentType<{ sessionId: string }>;
  /** what runs the plans; without it none runs */
  dagRunners: DagRunners | null;
  /** null for a text without one */
  parseEscalationBrief(text: string): EscalationBrief | null;
  /** From the workspace: the chat's tab tells that a turn ended while the chat wasn't shown. */
  hasTabStatus(chatId: string): boolean;
  /** From the voice companion. */
  VoiceContextTracker: ComponentType;
  VantreChatCornerLogo: ComponentType;
}

export const { needs, connect: connectTranscript } = createNeeds<TranscriptNeeds>("transcript");
