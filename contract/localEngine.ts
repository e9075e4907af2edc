import type { LLMRequestPayload } from "./agent";

/** The local model engine. */

export interface LocalEngineState {
  status: "stopped" | "starting" | "ready" | "stopping" | "restarting" | "crashed";
  modelId?: string | null;
  displayName?: string;
  baseUrl?: string;
  contextSize?: number;
  notice?: string;
  error?: string;
  logTail?: string[];
}

export interface InstalledLocalModel {
  modelId: string;
  displayName: string;
  quant?: string;
  bytesOnDisk?: number;
  /** the folder that holds its file */
  directory: string;
  /** of its file; the engine lists the model under this name */
  path?: string;
}

export interface LocalCatalogEntry {
  id: string;
  displayName: string;
  primaryFile: string;
  contextSize?: number;
}

export interface LocalModelCandidate {
  entry: LocalCatalogEntry & { quant: string; parameterLabel: string };
  eligible: boolean;
  /** why it isn't eligible */
  reason?:
    | { kind: "memory"; requiredBytes: number; availableBytes: number }
    | { kind: "platform" | "arch" | "gpu"; required: string[] };
  totalBytes: number;
  alreadyPresentBytes: number;
  /** it can't be downloaded yet */
  installBlocked?: { reason: string };
}

/** What can be installed. */
export interface LocalModelSelection {
  recommended: { id: string; displayName: string; quant: string };
  candidates: LocalModelCandidate[];
  isBelowRequirements: boolean;
  warning?: string;
}

export interface LocalHardwareProfile {
  summary: string;
  /** what a model can have */
  memoryBytes: number;
}

interface LocalInstallFile {
  fileName: string;
  state: "pending" | "downloading" | "verifying" | "done" | "adopted" | "failed";
  integrity?: "size-only";
}

export interface LocalInstallProgress {
  phase:
    | "idle"
    | "profiling"
    | "selecting"
    | "downloading"
    | "verifying"
    | "repacking"
    | "launching"
    | "ready"
    | "failed";
  modelId?: string;
  /** from 0 to 1 */
  fraction?: number;
  message?: string;
  receivedBytes?: number;
  totalBytes?: number;
  /** null while it's unknown */
  bytesPerSecond?: number | null;
  files: LocalInstallFile[];
  error?: string;
  /** another try goes on where this one broke */
  resumable?: boolean;
}

/** Whether the engine has read the beginning that all requests share. */
export interface LocalPrewarmState {
  status: "idle" | "warming" | "warm" | "skipped" | "failed";
  /** "hosted" for a cache that was made elsewhere */
  tier?: "hosted" | "local";
  promptTokens?: number;
  durationMs?: number;
  detail?: string;
  error?: string;
}

export interface LocalEngineSnapshot {
  profile?: LocalHardwareProfile;
  disk?: { freeBytes: number };
  install: LocalInstallProgress;
  engine: LocalEngineState;
  prewarm?: LocalPrewarmState;
  selection?: LocalModelSelection;
  installed?: InstalledLocalModel[];
  engineBinaryAvailable?: boolean;
  /** where the engine's program is, or is expected */
  engineBinaryPath?: string;
}

/** How the next request of a new chat will begin. */
export interface WarmPrompt {
  prompt: string;
  projectPath: string | null;
  reason: string;
  /** what decides about the tools and their descriptions; it holds no keys */
  toolInputs?: Omit<LLMRequestPayload, "id" | "messages">;
}

export interface LocalEngineRequests {
  "local-llm:get-state"(): LocalEngineSnapshot;
  "local-llm:get-engine-state"(): LocalEngineState;
  "local-llm:get-profile"(): LocalHardwareProfile;
  "local-llm:get-catalog"(): LocalModelSelection;
  /** the titles of the chats whose work would end with the engine */
  "local-llm:working-chats"(): string[];
  /**
   * Downloads what is missing and starts the model; null means the recommended one. Answers how that ended.
   * This and whatever else takes the engine from working chats is refused unless the user has agreed to it.
   */
  "local-llm:install"(modelId: string | null, isAgreed?: boolean): LocalInstallProgress;
  /** Starts a model that is installed, and never downloads one. */
  "local-llm:start"(modelId: string, isAgreed?: boolean): LocalInstallProgress;
  "local-llm:cancel"(): void;
  "local-llm:uninstall"(modelId: string, isAgreed?: boolean): void;
  "local-llm:stop-engine"(isAgreed?: boolean): void;
  "local-llm:rewarm"(): LocalPrewarmState;
  "local-llm:set-warm-prompt"(prompt: WarmPrompt): void;
}

export interface LocalEngineMessages {
  "local-llm:yield-engine"(): void;
}

export interface LocalEngineEvents {
  "local-llm:progress"(progress: LocalInstallProgress): void;
  "local-llm:engine-state"(state: LocalEngineState): void;
  "local-llm:prewarm-state"(state: LocalPrewarmState): void;
}

/** The free space that a download of so many bytes asks for: a tenth more, so that it never fills the disk. */
export const spaceNeededFor = (bytes: number): number => Math.ceil(1.1 * bytes);
