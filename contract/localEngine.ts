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
}

export interface LocalCatalogEntry {
  id: string;
  displayName: string;
  primaryFile: string;
  contextSize?: number;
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
}

export interface LocalEngineRequests {
  "local-llm:get-state"(): { installed?: InstalledLocalModel[] };
  "local-llm:get-engine-state"(): LocalEngineState;
  "local-llm:get-profile"(): unknown;
  "local-llm:get-catalog"(): { candidates?: { entry: LocalCatalogEntry }[] };
  "local-llm:install"(modelId: string | null): unknown;
  "local-llm:cancel"(): void;
  "local-llm:uninstall"(modelId: string): void;
  "local-llm:stop-engine"(): void;
  "local-llm:rewarm"(): unknown;
  "local-llm:set-warm-prompt"(prompt: unknown): void;
}

export interface LocalEngineMessages {
  "local-llm:yield-engine"(): void;
}

export interface LocalEngineEvents {
  "local-llm:progress"(progress: LocalInstallProgress): void;
  "local-llm:engine-state"(state: LocalEngineState): void;
  "local-llm:prewarm-state"(state: unknown): void;
}
