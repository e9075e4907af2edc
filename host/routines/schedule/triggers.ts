import { cronOfTrigger, hostText, type RoutineTrigger, type TriggerRow } from "../../../contract";
import { isTimeZone, nextTimes, type Schedule } from "./nextTimes";

export const scheduleOf = ({ kind, cron, run_at, tz }: RoutineTrigger): Schedule => ({
  kind,
  cron,
  runAt: run_at,
  tz,
});

/**
 * A routine is a task that an agent does at set times, and a trigger holds these times. This sets the trigger to its
 * first time after `now`. If it has no more times, it's switched off.
 */
export function moveOn(trigger: RoutineTrigger, now: number): RoutineTrigger {
  const [next] = nextTimes(scheduleOf(trigger), now, 1);
  return next === undefined ? { ...trigger, enabled: 0 } : { ...trigger, enabled: 1, next_due_at: next };
}

/** Skips the runs that were due while the routine was switched off. */
export const afterPause = (triggers: readonly RoutineTrigger[]): RoutineTrigger[] =>
  triggers.map((trigger) => (trigger.enabled ? moveOn(trigger, Date.now()) : trigger));

/**
 * If the computer's clock was wrong, a trigger's next time may be too far ahead, so that runs would be skipped. This
 * sets the trigger to its first time after `now`. If only one run would be skipped, the trigger isn't changed, since
 * this run may have happened before the clock was corrected.
 */
export function withoutSkipped(trigger: RoutineTrigger, now: number): RoutineTrigger {
  const [first, second = Infinity] = nextTimes(scheduleOf(trigger), now, 2);
  return trigger.next_due_at > second ? { ...trigger, next_due_at: first } : trigger;
}

const isTime = (value: unknown): value is number =>
  typeof value === "number" && !Number.isNaN(new Date(value).getTime());

/** Converts a trigger from the routine editor to the form in which it's stored. Throws if it would never fire. */
export function toTrigger(row: TriggerRow, before: readonly RoutineTrigger[], now: number): RoutineTrigger {
  const tz = row.tz ?? "";
  if (typeof tz !== "string" || !isTimeZone(tz)) throw new Error(`The time zone "${tz}" isn't known.`);
  const fields = {
    kind: row.kind,
    cron: cronOfTrigger(row),
    run_at: row.kind === "once" && isTime(row.runAt) ? row.runAt : null,
    params_json: row.params ? JSON.stringify(row.params) : null,
    tz,
  };
  const same = before.find((old) =>
    (["kind", "cron", "run_at", "tz"] as const).every((key) => old[key] === fields[key]),
  );
  // An unchanged trigger keeps its next time. If it got a new one, renaming a routine would lose a run that is due.
  if (same) return { ...same, ...fields };
  const trigger = moveOn({ ...fields, enabled: 1, next_due_at: now }, now);
  if (trigger.enabled) return trigger;
  throw new Error(
    row.kind === "once"
      ? hostText("routineTimePassed")
      : hostText("routineCronOdd", { cron: fields.cron ?? "" }),
  );
}
