/**
 * Reads the texts in a routine's record. Host and window share this code, so that a preview and the schedule can't
 * disagree.
 */
import { isRecord } from "./records";
import type {
  Routine,
  RoutineBehavior,
  RoutineNotifications,
  RoutineRun,
  RoutineTrigger,
  RoutineWithTriggers,
  RunConfigSnapshot,
  TriggerRow,
} from "./routines";

/** The `app_id` of the routines that the user made. */
export const USER_ROUTINES_APP_ID = "vantre";

export const DEFAULT_TRIGGER_TIME = "09:00";

/** Returns null if the text is missing or holds no record. */
export function parseJsonRecord<Fields = Record<string, unknown>>(text: string | null | undefined) {
  try {
    const value: unknown = JSON.parse(text ?? "");
    // Lists, numbers and a JSON null parse without an error but still give null. The cast checks
    // no field, so a caller's type is only an assumption about the stored text.
    return isRecord(value) ? (value as Fields) : null;
  } catch {
    return null;
  }
}

/**
 * Stored fields come last and override the defaults. Spreading null adds nothing, so a missing or
 * unreadable text leaves both notifications on.
 */
export const readRoutineNotifications = (routine?: Routine): RoutineNotifications => ({
  onDone: true,
  onFail: true,
  ...parseJsonRecord(routine?.notifications_json),
});

export const readRoutineBehavior = (routine?: Routine): RoutineBehavior => ({
  catchUp: true,
  ...parseJsonRecord(routine?.behavior_json),
});

export const readRunConfigSnapshot = (run: RoutineRun): RunConfigSnapshot => ({
  target_project: null,
  target_branch: null,
  use_worktree: false,
  ...parseJsonRecord(run.config_snapshot_json),
});

export const rowOfTrigger = ({ kind, params_json, cron, run_at, tz }: RoutineTrigger): TriggerRow => ({
  kind,
  params: parseJsonRecord(params_json),
  cron,
  runAt: run_at,
  tz,
});

/**
 * Disabled triggers don't count: with times 500 (disabled) and 900 (enabled), the result is 900.
 * Without the length check, Math.min of no times would give Infinity instead of null.
 */
export function earliestNextDue(triggers: readonly RoutineTrigger[]): number | null {
  const times = triggers.filter(({ enabled }) => enabled).map(({ next_due_at }) => next_due_at);
  return times.length > 0 ? Math.min(...times) : null;
}

export const runsAgain = ({ routine, triggers }: RoutineWithTriggers): boolean =>
  routine.enabled === 1 && earliestNextDue(triggers) !== null;

/**
 * The upper limit is 59 for both uses. As an interval, 0 becomes 1, 90 becomes 59, and a missing
 * value, which arrives as NaN, becomes 15.
 */
const clamp = (value: number, least: number, otherwise: number) =>
  Number.isFinite(value) ? Math.min(59, Math.max(least, Math.trunc(value))) : otherwise;

export const clampMinute = (value: number): number => clamp(value, 0, 0);
export const clampMinuteInterval = (value: number): number => clamp(value, 1, 15);

/** The cron expression of a trigger; null for "once". */
export function cronOfTrigger({ kind, params, cron }: TriggerRow): string | null {
  const [hour, minute] = String(params?.time || DEFAULT_TRIGGER_TIME).split(":");
  // Cron puts the minute before the hour, and Number drops leading zeros: "09:30" gives "30 9".
  // Parts that aren't numbers count as 0.
  const atTime = `${Number(minute) || 0} ${Number(hour) || 0}`;
  switch (kind) {
    case "minutes":
      return `*/${clampMinuteInterval(Number(params?.interval))} * * * *`;
    case "hourly":
      return `${params?.minute ?? 0} * * * *`;
    case "daily":
      return `${atTime} * * *`;
    case "weekdays":
      return `${atTime} * * 1-5`;
    case "weekly":
      // The ?? keeps weekday 0, which is Sunday; || would turn it into 1, Monday.
      return `${atTime} * * ${params?.weekday ?? 1}`;
    case "custom":
      return cron ?? null;
    default:
      return null;
  }
}

export const localTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone ?? "UTC";
