import type { RoutineRun, RoutineTrigger, RoutineWithTriggers } from "../../../contract";
import type { CheckedInput } from "../routineInput";
import { nextTimes } from "../schedule/nextTimes";
import { scheduleOf } from "../schedule/triggers";

const timeIn = (time: number, timeZone: string) =>
  `${new Date(time).toLocaleString("en-GB", { timeZone, dateStyle: "full", timeStyle: "short" })} (${timeZone})`;

const WEEKDAYS = ["Sundays", "Mondays", "Tuesdays", "Wednesdays", "Thursdays", "Fridays", "Saturdays"];

function describeCron(cron: string, tz: string): string {
  const [, minute, hour, days] = cron.match(/^(\d+) (\d+) \* \* (\*|1-5|[0-7])$/) ?? [];
  if (!days) return `cron ${cron} (${tz})`;
  const when = days === "*" ? "daily" : days === "1-5" ? "weekdays" : WEEKDAYS[Number(days) % 7];
  return `${when} at ${hour.padStart(2, "0")}:${minute.padStart(2, "0")} (${tz}; cron ${cron})`;
}

const describeSchedule = (triggers: RoutineTrigger[]) =>
  triggers
    .map(({ run_at, cron, tz }) => (run_at ? `once, ${timeIn(run_at, tz)}` : describeCron(cron ?? "", tz)))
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
export const describeForConsent = (action: string, { fields, triggers }: CheckedInput): string =>
  [
    `${action} the routine ${JSON.stringify(oneLine(fields.name))}`,
    `Schedule: ${oneLine(describeSchedule(triggers))}`,
    `Project: ${oneLine(describePlace(fields))}`,
    `Permission: ${fields.permission_mode === "all" ? "changes files and runs commands without asking" : "read-only"}`,
    `Prompt: ${fields.instructions}`,
  ].join("\n");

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
