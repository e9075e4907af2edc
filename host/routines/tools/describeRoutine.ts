import {
  type HostText,
  hostText,
  type RoutineRun,
  type RoutineTrigger,
  type RoutineWithTriggers,
} from "../../../contract";
import type { CheckedInput } from "../routineInput";
import { nextTimes } from "../schedule/nextTimes";
import { scheduleOf } from "../schedule/triggers";

const timeIn = (time: number, timeZone: string) =>
  `${new Date(time).toLocaleString("en-GB", { timeZone, dateStyle: "full", timeStyle: "short" })} (${timeZone})`;

const WEEKDAYS = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"] as const;

function describeCron(cron: string, zone: string): string {
  const [, minute, hour, day] = cron.match(/^(\d+) (\d+) \* \* (\*|1-5|[0-7])$/) ?? [];
  if (!day) return `cron ${cron} (${zone})`;
  const values = { time: `${hour.padStart(2, "0")}:${minute.padStart(2, "0")}`, zone, cron };
  if (day === "*") return hostText("routineDaily", values);
  if (day === "1-5") return hostText("routineWeekdays", values);
  return hostText("routineWeekly", { ...values, day: hostText(WEEKDAYS[Number(day) % 7]) });
}

/** Writes the time in digits, which need no translation: "2030-01-31 09:00". */
const describeOnce = (at: number, zone: string) =>
  hostText("routineOnce", {
    time: new Date(at).toLocaleString("sv-SE", { timeZone: zone, dateStyle: "short", timeStyle: "short" }),
    zone,
  });

const describeSchedule = (triggers: RoutineTrigger[]) =>
  triggers
    .map(({ run_at, cron, tz }) => (run_at ? describeOnce(run_at, tz) : describeCron(cron ?? "", tz)))
    .join("; ");

function describePlace({ target_project, target_branch, use_worktree }: CheckedInput["fields"]): string {
  const project = target_project ?? "the one that the user works in";
  return [project, target_branch && `branch ${target_branch}`, use_worktree && "in a worktree"]
    .filter(Boolean)
    .join(", ");
}

export function describeNextTimes({ routine, triggers }: RoutineWithTriggers, count: number): string {
  if (!routine.enabled) return "none while it's paused";
  const times = triggers
    .filter(({ enabled }) => enabled)
    .flatMap((trigger) =>
      nextTimes(scheduleOf(trigger), Date.now(), count).map((time) => ({ time, ...trigger })),
    )
    .sort((a, b) => a.time - b.time);
  return (
    times
      .slice(0, count)
      .map(({ time, tz }) => timeIn(time, tz))
      .join("; ") || "none"
  );
}

/**
 * Removes line breaks from the agent's words. In the question for consent, a name of several lines could fake the lines
 * below it.
 */
const oneLine = (text: string) => text.replace(/[\s\p{Cc}\p{Cf}]+/gu, " ");

/** Describes all that the routine may do, since it will run at set times, when nobody is watching. */
export const describeForConsent = (act: HostText, { fields, triggers }: CheckedInput): string =>
  hostText("routineAct", {
    act: hostText(act, { name: JSON.stringify(oneLine(fields.name)) }),
    schedule: oneLine(describeSchedule(triggers)),
    project: oneLine(describePlace(fields)),
    permission: hostText(fields.permission_mode === "all" ? "routineMayAll" : "routineReads"),
    prompt: fields.instructions,
  });

/**
 * If `isElsewhere` is true, the routine works in a project that the chat may not read. The project's path and the last
 * run's note are then left out.
 */
export function describeForList(
  stored: RoutineWithTriggers,
  last: RoutineRun | undefined,
  isElsewhere: boolean,
): string {
  const { routine, triggers } = stored;
  const failures = routine.consecutive_failures ? `, ${routine.consecutive_failures} failed in a row` : "";
  return [
    `${routine.name} (id ${routine.id})`,
    `Schedule: ${describeSchedule(triggers)}`,
    `Project: ${isElsewhere ? "another one" : describePlace(routine)}`,
    `State: ${routine.enabled ? "active" : "paused"}${failures}; permission ${routine.permission_mode}`,
    `Next: ${describeNextTimes(stored, 1)}`,
    `Last run: ${last ? [last.status, !isElsewhere && last.note].filter(Boolean).join(": ") : "none"}`,
  ].join("\n  ");
}
