import type { ModelProvider } from "./models";

/** The settings store and the key vault. */

/** Start of the error text of every request for keys while the key file is damaged. */
export const KEYS_UNREADABLE = "The stored API keys can't be read";

/** The one-time move of settings from where an older version kept them. */
export interface MigrationProgress {
  overallPercent: number;
  steps: { label: string; status: "pending" | "in_progress" | "completed" | "error" | (string & {}) }[];
  errorMessage?: string;
}

/** The settings that a window reads while it loads. */
export interface SettingsSnapshot {
  preferences?: Record<string, unknown>;
  voiceConfig?: Record<string, unknown>;
  companionConfig?: Record<string, unknown>;
  providerApiKeys: Record<string, string>;
  customProviders: ModelProvider[];
  apiKeyValidationStatus: Record<string, unknown>;
  isDevInstance?: boolean;
  [key: string]: unknown;
}

export interface SettingsRequests {
  /** returns undefined for a setting that was never written; a failed read rejects */
  "store:get"(key: string): unknown;
  "store:set"(key: string, value: unknown): void;
  /** changes only these fields of the stored record, so that windows don't undo each other's changes */
  "store:merge"(key: string, fields: Record<string, unknown>): void;
  "store:delete"(key: string): void;
  "store:getAll"(): Record<string, unknown>;
  "store:getMigrationVersion"(): number;
  "store:getPath"(): string;
  "store:setApiKey"(providerId: string, key: string): void;
  "store:deleteApiKey"(providerId: string): void;
  /** moves unreadable key files aside, so that new keys can be stored */
  "store:beginKeysAnew"(): void;
  "store:hasApiKey"(providerId: string): boolean;
  "store:getAllApiKeys"(): Record<string, string>;
  "store:setServiceApiKey"(service: string, key: string): void;
  "store:deleteServiceApiKey"(service: string): void;
  "store:hasServiceApiKey"(service: string): boolean;
  "migration:getProgress"(): MigrationProgress;
  "migration:retry"(): void;
  "app-behavior:get"(): { startOnBoot: boolean; minimizeToTray: boolean };
  /** returns the value that was really applied */
  "app-behavior:set-start-on-boot"(enabled: boolean): boolean;
  "app-behavior:set-minimize-to-tray"(enabled: boolean): void;
}

export interface SettingsMessages {
  "migration:localStorage-data"(values: Record<string, unknown>): void;
  "migration:pong"(): void;
}

export interface SettingsEvents {
  /** sent after each write to every window, including the one that wrote */
  "store:changed"(change: { key: string; value: unknown }): void;
  "migration:completed"(): void;
  "migration:request-localStorage"(keys: string[]): void;
  "migration:cleanup-localStorage"(keys: string[]): void;
  "migration:ping"(): void;
  "migration:progress"(progress: MigrationProgress): void;
}
