import { cronOfTrigger, hostText, type RoutineTrigger, type TriggerRow } from "../../../contract";
import { isTimeZone, nextTimes, type Schedule } from "./nextTimes";

export const scheduleOf = ({ kind, cron, run_at, tz }: RoutineTrigger): Schedule => ({
  kind,
  cron,
  runAt: run_at,
  tz,
});

/** Sets a trigger to its first time after `now`, or switches it off when it has none left. */
export function moveOn(trigger: RoutineTrigger, now: number): RoutineTrigger {
  const [next] = nextTimes(scheduleOf(trigger), now, 1);
  return next === undefined ? { ...trigger, enabled: 0 } : { ...trigger, enabled: 1, next_due_at: next };
}

/**
 * Corrects a trigger that a wrong clock has set too far ahead. If that would skip only one run, the trigger stays as it
 * is, since this run may have happened before the clock was corrected.
 */
export function withoutSkipped(trigger: RoutineTrigger, now: number): RoutineTrigger {
  const [first, second = Infinity] = nextTimes(scheduleOf(trigger), now, 2);
  return trigger.next_due_at > second ? { ...trigger, next_due_at: first } : trigger;
}

const isTime = (value: unknown): value is number =>
  typeof value === "number" && !Number.isNaN(new Date(value).getTime());

/** Turns a trigger from the editor into one to store. Throws if it would never fire. */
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
  // An unchanged trigger keeps its next time. Otherwise, renaming a routine would lose a run that is due.
  if (same) return { ...same, ...fields };
  const trigger = moveOn({ ...fields, enabled: 1, next_due_at: now }, now);
  if (trigger.enabled) return trigger;
  throw new Error(
    row.kind === "once"
      ? hostText("routineTimePassed")
      : hostText("routineCronOdd", { cron: fields.cron ?? "" }),
  );
}
