import type { McpServer, Skill } from "../../contract";
import { createNeeds } from "../core";

/** Speech that is being written into a chat's text. */
export interface DictationState {
  ownerChatSessionId: string | null;
  isListening: boolean;
  isProcessing: boolean;
  isTranscribing: boolean;
  voiceFeedback: string | null;
  feedbackChatSessionId: string | null;
}

export interface DictationController {
  toggle(request: { chatSessionId: string; vantreApiKey: string }): unknown;
  releaseAndDiscardPending(): unknown;
  getFrequencyData(): Uint8Array | null | undefined;
}

export interface ComposerNeeds {
  /** From the settings of extensions: all skills, also those that are switched off. */
  useSkills(): readonly Skill[];
  getSkills(): readonly Skill[];
  /** reads the skills and follows them from now on */
  startSkills(): void;
  /** There are so many skills that the model searches them. */
  isSkillSearchMode(): boolean;
  useMcpServers(): Readonly<Record<string, McpServer>>;
  fetchMcpServers(): unknown;
  /** From the voice room; without it, nothing offers to take speech down. */
  hasDictation: boolean;
  useDictation(): DictationState;
  getDictation(): DictationState;
  dictationController: DictationController;
  /** From the shell: the built-in documentation. */
  openDocs(): void;
  /** From the task graphs: whether the chat works on one, or has. */
  useHasTaskGraph(chatId: string): boolean;
  /** From the studio. */
  useStudioProjects(): readonly { path: string; name: string }[];
}

export const { needs, connect: connectComposer } = createNeeds<ComposerNeeds>("composer");
