/** Skills: folders with a SKILL.md whose instructions the agent loads when a task calls for them. */

/** Other programs whose skill folders are read too. */
export const EXTERNAL_SKILL_SOURCES = ["claude", "cursor", "agents"] as const;
export type ExternalSkillSource = (typeof EXTERNAL_SKILL_SOURCES)[number];
type SkillFamily = "vantre" | ExternalSkillSource;
/** A source that isn't listed is on. */
export type SkillSourceSwitches = Partial<Record<ExternalSkillSource, boolean>>;

export type SkillScope = `${"project" | "user"}-${SkillFamily}` | "bundled";
export type SkillInstallScope = "user-vantre" | "project-vantre";

export const isInstallScope = (scope: unknown): scope is SkillInstallScope =>
  scope === "user-vantre" || scope === "project-vantre";

export interface Skill {
  name: string;
  description: string;
  scope: SkillScope;
  source: SkillFamily | "bundled";
  enabled: boolean;
  /** only the user can call the skill, not the model */
  disableModelInvocation?: boolean;
  /** the SKILL.md of another skill with this name, which is used instead */
  shadowedBy?: string;
  baseDir: string;
  filePath: string;
  version?: string;
  compatibility?: string;
  license?: string;
  /** only shown; it grants no permissions */
  allowedTools?: string[];
  metadata?: Record<string, string>;
}

export const isCallableSkill = ({ enabled, shadowedBy }: Skill): boolean => enabled && !shadowedBy;
export const isModelInvocableSkill = (skill: Skill): boolean =>
  isCallableSkill(skill) && !skill.disableModelInvocation;

export interface SkillContent {
  body: string;
  bundledFiles: string[];
}

export interface FailedSkill {
  filePath: string;
  scope: SkillScope;
  level: "error" | "warning";
  message: string;
}

export type SkillSource =
  | { kind: "registry"; skillId: string; ownerRepo: string; slug: string }
  | { kind: "github"; ownerRepo: string; subPath?: string; ref?: string }
  | { kind: "url"; url: string }
  | { kind: "local"; path: string };

export interface SkillLockEntry {
  source: SkillSource;
  scope: SkillInstallScope;
  version?: string;
  /** the commit that was installed */
  installedRef?: string;
  /** ISO 8601 */
  installedAt?: string;
}

export interface SkillsLockfile {
  version: 2;
  skills: Record<string, Partial<Record<SkillInstallScope, SkillLockEntry>>>;
}

export interface MarketplaceSkill {
  /** `ownerRepo`, "/" and `slug` */
  id: string;
  name: string;
  slug: string;
  ownerRepo: string;
  description: string;
  version?: string;
  sha?: string;
  ref?: string;
  author?: string;
  installs?: number;
}

export type RegistryErrorReason = "unreachable" | "server-error" | "rate-limited" | "unknown";

export interface RegistrySearchAnswer {
  skills?: MarketplaceSkill[];
  featured?: boolean;
  /** the registry failed, and these are its last good results */
  stale?: boolean;
  cachedAt?: number;
  errorReason?: RegistryErrorReason;
  errorMessage?: string;
}

export interface SkillCollision {
  name: string;
  existingSource: SkillSource;
  existingVersion?: string;
  existingScope: SkillInstallScope;
}

export type SkillErrorCode =
  | "INVALID_SOURCE"
  | "NETWORK_ERROR"
  | "CLONE_TIMEOUT"
  | "REPO_NOT_FOUND"
  | "REF_NOT_FOUND"
  | "AUTH_REQUIRED"
  | "MISSING_SKILL_MD"
  | "WRITE_FAILED"
  | "UNTRUSTED_PROJECT"
  | "NO_PROJECT"
  | "BUNDLED_REFUSED"
  | "NOT_INSTALLED"
  | "UNKNOWN";

/** The answer to a refused skill request. `error` is a text to show. */
export interface SkillRefusal {
  error: string;
  code?: SkillErrorCode;
  /** the folders in the repository that hold skills, if the requested folder holds none */
  folders?: string[];
}

export type SkillInstallAnswer =
  | { ok: true; name: string; version?: string }
  | { needsConfirmation: true; collision: SkillCollision }
  | SkillRefusal;

export interface SkillRequests {
  /** the skills of `project`, or of the project that the window shows */
  "skill:get-all"(project?: string): Skill[];
  /** without `scope`: the copy that takes precedence, even if it's switched off */
  "skill:get"(query: { name: string; scope?: SkillScope }): SkillContent | null;
  "skill:reload"(): Skill[];
  "skill:get-failed"(): FailedSkill[];
  "skill:toggle"(change: { name: string; scope: SkillScope; enabled: boolean }): void;
  "skill:invoke"(call: {
    name: string;
    chatId: string;
    /** the chat's project, if the window shows another */
    project?: string;
  }): { skillContent: { version?: string }; wrappedBlock: string } | SkillRefusal;
  "skill:delete"(query: { name: string }): { ok: true } | SkillRefusal;
  "skill:fork-to-user"(query: { name: string }): { filePath: string } | SkillRefusal;
  "skill:install"(request: {
    source: SkillSource;
    scope: SkillInstallScope;
    force?: boolean;
  }): SkillInstallAnswer;
  "skill:uninstall"(query: { name: string; scope?: SkillScope }): { trashId: string } | SkillRefusal;
  "skill:restore-uninstalled"(query: { trashId: string }): { name: string } | SkillRefusal;
  "skill:purge-trash"(query: { trashId: string }): void;
  "skill:uninstall-failed"(query: { filePath: string; scope: SkillScope }): { name: string } | SkillRefusal;
  "skill:search-registry"(query: { query: string; limit?: number }): RegistrySearchAnswer;
  "skill:get-readme-preview"(query: {
    ownerRepo: string;
    slug: string;
    ref?: string;
  }): { markdown: string } | SkillRefusal;
  "skill:get-lockfile"(): SkillsLockfile;
  "skill:parse-source"(query: { input: string }): { source?: SkillSource };
  "skill:choose-folder"(): string | null;
  "skill:get-source-enabled"(): SkillSourceSwitches;
  "skill:set-source-enabled"(change: { sourceEnabled: SkillSourceSwitches }): void;
}

export interface SkillEvents {
  "skills:updated"(): void;
}
