import type { LLMRequestPayload } from "./agent";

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
  /** the folder of the model's file */
  directory: string;
  /** the path of the model's file; the engine lists the model under this name */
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
  /** why the model can't run on this machine */
  reason?:
    | { kind: "memory"; requiredBytes: number; availableBytes: number }
    | { kind: "platform" | "arch" | "gpu"; required: string[] };
  totalBytes: number;
  alreadyPresentBytes: number;
  /** why the model can't be downloaded yet */
  installBlocked?: { reason: string };
}

/** The models that can be installed. */
export interface LocalModelSelection {
  recommended: { id: string; displayName: string; quant: string };
  candidates: LocalModelCandidate[];
  isBelowRequirements: boolean;
  warning?: string;
}

export interface LocalHardwareProfile {
  summary: string;
  /** the memory that a model can use */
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
  /** another try continues the download */
  resumable?: boolean;
}

/** Whether the engine has already read the beginning that all requests share. */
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

/** How the first request of the next new chat will begin. */
export interface WarmPrompt {
  prompt: string;
  projectPath: string | null;
  reason: string;
  /** the fields that determine the tools and their descriptions, without API keys */
  toolInputs?: Omit<LLMRequestPayload, "id" | "messages">;
}

export interface LocalEngineRequests {
  "local-llm:get-state"(): LocalEngineSnapshot;
  "local-llm:get-engine-state"(): LocalEngineState;
  "local-llm:get-profile"(): LocalHardwareProfile;
  "local-llm:get-catalog"(): LocalModelSelection;
  /** the titles of the chats whose work would be interrupted if the engine stopped */
  "local-llm:working-chats"(): string[];
  /**
   * Downloads what is missing and starts the model; null means the recommended one. Returns the outcome. Every request
   * that would take the engine from working chats is refused unless `isAgreed` says that the user agreed.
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

/** The free space that a download needs: a tenth more than its size, so that it never fills the disk. */
export const spaceNeededFor = (bytes: number): number => Math.ceil(1.1 * bytes);
