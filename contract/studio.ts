/** Studio projects, local apps and scheduled routines. */

export type StudioResult<Data = Record<string, unknown>> =
  ({ ok: true } & Data) | { ok: false; code?: string; message?: string };

export interface StudioProject {
  path: string;
  name: string;
  [field: string]: unknown;
}

export interface AppRecord {
  id: string;
  name: string;
  [field: string]: unknown;
}

export type AppResult<Data = Record<string, unknown>> = ({ ok: true } & Data) | { ok: false; error?: string };

export interface Routine {
  id: string;
  name: string;
  [field: string]: unknown;
}

export interface RoutineInput {
  [field: string]: unknown;
}

export interface RoutineRun {
  id: string;
  [field: string]: unknown;
}

/** A refused routine request answers a record with an error text. */
type OrError<Answer> = Answer | { error: string };

export interface DueRun {
  runId: string;
  routine: { name: string; [field: string]: unknown };
  prompt: string;
  /** a model preset as JSON */
  modelPreset: string | null;
  permissionMode: string;
  targetProject: string | null;
}

export type RunReport = { runId: string } & (
  | { chatSessionId: string }
  | { heartbeat: true }
  | { status: "done" | "failed"; note: string | null; deferred?: true }
);

export interface ShelfEntry {
  name: string;
  path: string;
  updatedAt: string | number;
}

/** What a project's folder holds for its user, each list with the newest first. */
export interface ProjectShelfListing {
  /** directly in the folder */
  documents: ShelfEntry[];
  /** attached in chats */
  fromChats: ShelfEntry[];
  /** by agents, below ".vantre/artifacts/" */
  madeHere: ShelfEntry[];
  /** the full counts, when the lists are cut */
  totals?: Record<"documents" | "fromChats" | "madeHere", number>;
  truncated?: boolean;
}

export interface StudioRequests {
  "studio:list-projects"(): StudioProject[];
  "studio:get-root"(): string;
  "studio:create-project"(name: string, description: string): StudioResult;
  "studio:update-project-meta"(project: string, meta: unknown): StudioResult;
  "studio:list-context"(project: string): ProjectShelfListing;
  "studio:attach-context"(project: string): unknown;
  "studio:read-instructions"(project: string): string;
  "studio:write-instructions"(project: string, text: string): void;
  "studio:loose-root"(): string;
  "studio:loose-project"(): StudioProject | null;
  "studio:pick-folder"(): string | null;
  "studio:adopt-folder"(folder: string, name?: string, description?: string): StudioResult;
  "studio:remove-project"(project: string): StudioResult;
  "studio:move-chat"(chatId: string, from: string, to: string): StudioResult;

  "apps:list"(): AppRecord[];
  "apps:pickVtr"(): string | null;
  "apps:previewVtr"(packagePath: string): unknown;
  "apps:installVtr"(
    packagePath: string,
    options?: { replaceDifferentApp?: true; downgrade?: true },
  ): AppResult;
  "apps:updateFromVtr"(appId: string, packagePath: string): AppResult;
  "apps:setEnabled"(appId: string, enabled: boolean): void;
  "apps:uninstall"(appId: string): AppResult;
  "apps:restoreApp"(trashId: string): void;
  "apps:resolveUrl"(appId: string): AppResult;
  "apps:health"(appId: string): unknown;
  "apps:releaseServer"(appId: string): void;

  "routines:list"(filter?: unknown): OrError<Routine[]>;
  "routines:get"(routineId: string): OrError<Routine>;
  "routines:create"(input: RoutineInput): OrError<Routine>;
  "routines:update"(routineId: string, input: RoutineInput): OrError<Routine>;
  "routines:delete"(routineId: string): OrError<void>;
  "routines:setEnabled"(routineId: string, enabled: boolean): OrError<void>;
  "routines:runNow"(routineId: string): OrError<RoutineRun>;
  "routines:stopRun"(runId: string): OrError<void>;
  "routines:listRuns"(routineId: string, options?: unknown): OrError<{ runs: RoutineRun[] }>;
  "routines:countRunsSince"(time: unknown): OrError<{ count: number }>;
  "routines:runDigest"(): OrError<{ digest: unknown }>;
  "routines:listTriggers"(routineId: string): unknown;
  "routines:getRunArtifacts"(runId: string): unknown;
  "routines:previewRuns"(schedule: unknown): unknown;
  "routines:validateCron"(expression: string): unknown;
  "routines:listBranches"(project: string): OrError<{ branches: string[]; current: string | null }>;
  "routines:reportRun"(report: RunReport): void;
}

export interface StudioMessages {
  "routines:executorReady"(): void;
}

export interface StudioEvents {
  "apps:changed"(change?: unknown): void;
  "apps:notify"(notice: unknown): void;
  "apps:open"(request: unknown): void;
  "apps:window-focus"(): void;
  "routines:due"(run: DueRun): void;
  "routines:stop"(run: { runId: string; sessionId?: string }): void;
  "routines:notify"(notice: { level?: string; [field: string]: unknown }): void;
  "routines:run-finished"(run: unknown): void;
  "routines:changed"(change?: unknown): void;
}
