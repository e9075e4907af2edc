/** Routines: prompts that an agent runs unattended, on a schedule or on demand. Times are epoch milliseconds. */
import type { PermissionMode } from "./permissionModes";

type Flag = 0 | 1;

export type RoutinePermission = "readonly" | "all";

export interface Routine {
  id: string;
  name: string;
  description: string | null;
  instructions: string;
  /** 0: paused by the user, or after repeated failures */
  enabled: Flag;
  consecutive_failures: number;
  /** null: the project that the user works in */
  target_project: string | null;
  /** null: the branch that is checked out */
  target_branch: string | null;
  use_worktree: Flag;
  permission_mode: RoutinePermission;
  /** a `ModelPreset` as JSON; null: the default model at the time of the run */
  model_preset: string | null;
  /** `RoutineNotifications` as JSON */
  notifications_json: string | null;
  /** `RoutineBehavior` as JSON */
  behavior_json: string | null;
  /** `USER_ROUTINES_APP_ID`, or the app that brought the routine */
  app_id: string;
}

export interface RoutineNotifications {
  onDone: boolean;
  onFail: boolean;
}

export interface RoutineBehavior {
  /** a missed run is caught up, but only once */
  catchUp: boolean;
}

export type TriggerKind = "once" | "minutes" | "hourly" | "daily" | "weekdays" | "weekly" | "custom";

export interface TriggerParams {
  /** "HH:MM" */
  time?: string;
  /** 0 is Sunday */
  weekday?: number;
  minute?: number;
  interval?: number;
}

export interface RoutineTrigger {
  kind: TriggerKind;
  cron: string | null;
  run_at: number | null;
  /** `TriggerParams` as JSON */
  params_json: string | null;
  /** an IANA time zone */
  tz: string;
  /** 0 for a "once" whose time is over */
  enabled: Flag;
  next_due_at: number;
}

/** A trigger as it's edited and sent. */
export interface TriggerRow {
  kind: TriggerKind;
  params?: TriggerParams | null;
  /** counts only for "custom" */
  cron?: string | null;
  runAt?: number | null;
  tz?: string;
}

export interface RoutineWithTriggers {
  routine: Routine;
  triggers: RoutineTrigger[];
}

export interface RoutineInput {
  name: string;
  description: string | null;
  instructions: string;
  runsIn: "renderer";
  modelPreset: string | null;
  targetProject: string | null;
  targetBranch: string | null;
  useWorktree: boolean;
  permissionMode: RoutinePermission;
  notificationsJson: string | null;
  behaviorJson: string | null;
  /** all triggers of the routine, also the unchanged ones */
  triggers: TriggerRow[];
}

export type RunStatus = "running" | "done" | "failed" | "stopped";

export interface RoutineRun {
  id: string;
  routine_id: string | null;
  /** the routine's name when it ran */
  label: string;
  status: RunStatus;
  started_at: number;
  finished_at: number | null;
  chat_session_id: string | null;
  /** `RunConfigSnapshot` as JSON */
  config_snapshot_json: string | null;
  /** an English sentence: one of `ROUTINE_FAILURE_MESSAGES`, or an error's own text */
  note: string | null;
  /** Whether the routine won't run again by itself. Only `routines:listRuns` tells this, since it can change. */
  isLast?: boolean;
}

/** Where a run really worked. Its chat is stored in `target_project`. */
export interface RunConfigSnapshot {
  target_project: string | null;
  target_branch: string | null;
  use_worktree: boolean;
  /** the id of the project in `target_project`, by which the host finds it under another name */
  projectId?: string;
  /** the project, if `target_project` is a worktree of it */
  project?: string;
}

export type RunNowResult =
  | { started: true }
  | { started: false; reason: "already running" | "at capacity" | "no project" | "app disabled" };

export interface RoutineNotice {
  code:
    | "runFailed"
    | "runFailedReason"
    | "runFinished"
    | "waitingForProject"
    | "waitingForWindow"
    | "autoDisabled"
    | "projectArchivedSkip";
  level: "success" | "error" | "info";
  /** `reason`: the run's note; `isLast` as in `RoutineRun` */
  params?: { name?: string; reason?: string; isLast?: boolean; project?: string; count?: number };
}

export interface RoutineDue {
  runId: string;
  routine: Pick<Routine, "name">;
  /** The chat exists already, with the routine's name and permission. */
  chatId: string;
  prompt: string;
  modelPreset: string | null;
  permissionMode: PermissionMode;
  targetProject: string;
  /** the project itself, where `targetProject` is a worktree of it */
  project: string | null;
  /** the studio project whose instructions apply to the run, even if it works in a worktree */
  studioProject: string | null;
}

export type RunProgress =
  /** the run has begun in its chat */
  | { chatSessionId: string }
  | { heartbeat: true }
  /** `deferred`: the page couldn't take its chat, so nothing has run */
  | { status: "done" | "failed"; note: string | null; deferred?: true };

type RunReport = { runId: string } & RunProgress;

export interface SchedulePreview {
  kind: TriggerKind;
  cron: string | null;
  runAt: number | null;
  tz: string;
  count: number;
}

export interface ProjectBranches {
  branches: string[];
  /** null on a detached head */
  current: string | null;
}

/** A refused request returns a record with an error text. */
export type OrError<Answer> = Answer | { error: string };

export interface RoutineRequests {
  "routines:list"(): OrError<{ routines: Routine[] }>;
  "routines:get"(routineId: string): OrError<RoutineWithTriggers>;
  "routines:create"(input: RoutineInput): OrError<Routine>;
  "routines:update"(routineId: string, input: RoutineInput): OrError<Routine>;
  "routines:delete"(routineId: string): OrError<{ ok: true }>;
  "routines:setEnabled"(routineId: string, enabled: boolean): OrError<{ ok: true }>;
  "routines:runNow"(routineId: string): OrError<RunNowResult>;
  "routines:stopRun"(runId: string): OrError<{ stopped: boolean }>;
  /** newest first; without an id, the latest of all routines */
  "routines:listRuns"(routineId?: string): OrError<{ runs: RoutineRun[] }>;
  "routines:countRunsSince"(time: number): OrError<{ count: number }>;
  /** when each routine's last run ended, and when its last failed one did */
  "routines:runDigest"(): OrError<{ digest: Record<string, number>; lastFailed: Record<string, number> }>;
  "routines:listTriggers"(routineId: string): OrError<{ triggers: RoutineTrigger[] }>;
  /** the files that the run's chat changed */
  "routines:getRunArtifacts"(runId: string): OrError<{ files: string[] }>;
  /** the next times; none for a schedule that isn't valid */
  "routines:previewRuns"(schedule: SchedulePreview): OrError<number[]>;
  "routines:validateCron"(expression: string): OrError<boolean>;
  "routines:listBranches"(project: string): OrError<ProjectBranches>;
  "routines:reportRun"(report: RunReport): void;
}

export interface RoutineMessages {
  "routines:executorReady"(): void;
}

export interface RoutineEvents {
  "routines:due"(run: RoutineDue): void;
  "routines:stop"(run: { runId: string; sessionId?: string }): void;
  "routines:notify"(notice: RoutineNotice): void;
  "routines:run-finished"(run: RoutineRun): void;
  "routines:changed"(): void;
}
