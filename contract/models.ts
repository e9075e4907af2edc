import type { ProviderChanges } from "./providerList";

/** Providers, their models, and a model ready to call. */

export type ReasoningEffort = "max" | "xhigh" | "high" | "medium" | "low" | "none" | "on" | "off";
export type ApiCompatibility = "openai-chat-completions" | "openai-responses" | "anthropic-messages";

export interface ModelProvider {
  id: string;
  name: string;
  apiEndpoint: string;
  /** merged in from the key vault; never stored with the provider */
  apiKey: string;
  isPredefined?: boolean;
  hasFixedEndpoint?: boolean;
  supportsModelFetch?: boolean;
  isVantreProvider?: boolean;
  isLocal?: boolean;
  models: ProviderModel[];
  /** the user's settings for listed models, by model name; they are kept while a model isn't listed */
  modelSettings?: Record<string, (Partial<ProviderModel> & { isRemoved?: boolean }) | undefined>;
  modelsRefreshedAt?: number;
}

export interface ProviderModel {
  id: string;
  /** the identifier sent to the provider */
  name: string;
  displayName?: string;
  apiEndpoint?: string;
  /** the context window */
  max_tokens?: number;
  /** the longest answer; this much of the context window is kept free for it */
  max_completion_tokens?: number;
  /** dollars per million tokens */
  input_cpm?: number;
  output_cpm?: number;
  temperature?: number;
  top_p?: number;
  deferSamplingToGateway?: boolean;
  reasoning_effort?: ReasoningEffort;
  supportsReasoningEffort?: boolean;
  supportsWebSearch?: boolean;
  visionEnabled?: boolean;
  intelligenceRating?: number;
  intelligenceRatingByReasoning?: Partial<Record<ReasoningEffort, number>>;
  costRating?: number;
  featured?: boolean;
  isPredefined?: boolean;
  capabilities?: ModelCapabilities;
  apiCompatibility?: ApiCompatibility;
  apiCompatibilitySource?: "user" | "auto";
  outputModalities?: string[];
  /** false marks a discovered model, which the next discovery replaces */
  isManual?: boolean;
  /** its vendor no longer lists it */
  isRetired?: boolean;
}

export interface ModelCapabilities {
  supportsImage?: boolean;
  supportsPdf?: boolean;
  supportsVideo?: boolean;
  supportsAudio?: boolean;
  supportsReasoning?: boolean;
  reasoningType?: "effort-levels" | "on-off";
  allowedReasoningEfforts?: ReasoningEffort[];
  defaultReasoningEffort?: ReasoningEffort;
  supportsStreaming?: boolean;
  supportsToolUse?: boolean;
  supportsJsonMode?: boolean;
  supportsWebSearch?: boolean;
  supportsCodeExecution?: boolean;
  /** the provider needs its reasoning text back together with the tool calls */
  requiresReasoningContentWithToolCalls?: boolean;
}

export interface ModelSelection {
  provider_id: string;
  model_id: string;
}

/** The provider whose protocol carries videos. */
export const VIDEO_PROVIDER_ID = "03";

export interface ModelPreset extends ModelSelection {
  name: string;
  displayName?: string;
  provider: string;
  /** the name sent to the provider */
  model: string;
  apiEndpoint: string;
  /** in memory only */
  apiKey?: string;
  temperature?: number;
  top_p?: number;
  deferSamplingToGateway?: boolean;
  /** the context window, not the answer limit */
  max_tokens?: number;
  max_completion_tokens?: number;
  input_cpm?: number;
  output_cpm?: number;
  reasoning_effort?: ReasoningEffort;
  supportsReasoningEffort?: boolean;
  supportsWebSearch?: boolean;
  visionEnabled?: boolean;
  useResponsesAPI?: boolean;
  apiCompatibility?: ApiCompatibility;
  apiCompatibilitySource?: "user" | "auto";
  capabilities?: ModelCapabilities;
  isVantreProvider?: boolean;
  enableWebSearch?: boolean;
  enableGraphAugmentation?: boolean;
  /** only on a helper model: the chat for which it does side work */
  helpsChatId?: string;
}

/** One model of a list that the user makes for plans. Each new attempt at a task uses the next one. */
export interface ModelLadderEntry {
  providerId: string;
  modelId: string;
  reasoningEffort?: ReasoningEffort;
}

export interface KeyCheckResult {
  ok: boolean;
  /** the provider refused this key; after any other failure the key may still be valid */
  isRefused?: boolean;
  error?: string;
  message?: string;
  unsupported?: boolean;
  /** all models of the vendor, if the check got its complete list */
  models?: DiscoveredModel[];
}

/** Fields that the server doesn't report are left out, since a wrong `false` would block attachments. */
export interface DiscoveredModel {
  id: string;
  displayName?: string;
  max_tokens?: number;
  max_completion_tokens?: number;
  temperature?: number;
  top_p?: number;
  input_cpm?: number;
  output_cpm?: number;
  deferSamplingToGateway?: boolean;
  visionEnabled?: boolean;
  capabilities?: ModelCapabilities;
  outputModalities?: string[];
}

export interface DiscoveryResult {
  ok: boolean;
  models: DiscoveredModel[];
  /** the base address that answered, without a trailing slash */
  endpoint: string;
  /** the provider refused this key; after any other failure the key may still be valid */
  isRefused?: boolean;
  error?: string;
  status?: number;
  url?: string;
  unsupported?: boolean;
}

export interface LocalModelsFound {
  port: number | null;
  models: { name: string; temperature?: number; maxTokens: number; maxOutTokens: number }[];
}

export interface ModelRequests {
  "providers:get"(): ModelProvider[];
  "providers:set"(providers: ModelProvider[]): void;
  /** applies a window's changes to the stored list, and sends the list to every window */
  "providers:change"(changes: ProviderChanges): void;
  /** the usable providers with their keys; kept in memory only */
  "on-provider-load"(providers: ModelProvider[]): void;
  /** `project` is the one that the window shows, which may have its own helper model */
  "on-merge-model-update"(preset: ModelPreset | null, project?: string | null): void;
  "provider:list-models"(request: {
    provider: string;
    apiKey?: string;
    apiEndpoint?: string;
  }): KeyCheckResult;
  "provider:discover-models"(request: {
    endpoint: string;
    apiKey?: string;
    /** the user is connecting this server, so it's accepted whichever account of this machine runs it */
    isUsers?: boolean;
  }): DiscoveryResult;
  /** a gateway's list of prices and context windows, which the page can't read itself; null if there is none */
  "provider:model-info"(request: { endpoint: string; apiKey?: string }): unknown;
  "probe-local-models"(): LocalModelsFound;
  "project:set-merge-model"(project: string, selection: ModelSelection | null): void;
  "project:get-merge-model"(project: string): ModelSelection | null;
}
