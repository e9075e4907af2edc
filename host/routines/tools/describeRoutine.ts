import type { RoutineRun, RoutineTrigger, RoutineWithTriggers } from "../../../contract";
import type { CheckedInput } from "../routineInput";
import { nextTimes } from "../schedule/nextTimes";
import { scheduleOf } from "../schedule/triggers";

const timeIn = (time: number, timeZone: string) =>
  `${new Date(time).toLocaleString("en-GB", { timeZone, dateStyle: "full", timeStyle: "short" })} (${timeZone})`;

const describeSchedule = (triggers: RoutineTrigger[]) =>
  triggers
    .map(({ run_at, cron, tz }) => (run_at ? `once, ${timeIn(run_at, tz)}` : `cron ${cron} (${tz})`))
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

/** All that the user allows, since it will run unwatched. */
export const describeForConsent = (action: string, { fields, triggers }: CheckedInput): string =>
  [
    `${action} the routine "${fields.name}"`,
    `Schedule: ${describeSchedule(triggers)}`,
    `Project: ${describePlace(fields)}`,
    `Permission: ${fields.permission_mode === "all" ? "changes files and runs commands without asking" : "read-only"}`,
    `Prompt: ${fields.instructions}`,
  ].join("\n");

export function describeForList(stored: RoutineWithTriggers, last: RoutineRun | undefined): string {
  const { routine, triggers } = stored;
  const failures = routine.consecutive_failures ? `, ${routine.consecutive_failures} failed in a row` : "";
  return [
    `${routine.name} (id ${routine.id})`,
    `Schedule: ${describeSchedule(triggers)}`,
    `Project: ${describePlace(routine)}`,
    `State: ${routine.enabled ? "active" : "paused"}${failures}; permission ${routine.permission_mode}`,
    `Next: ${describeNextTimes(stored, 1)}`,
    `Last run: ${last ? [last.status, last.note].filter(Boolean).join(": ") : "none"}`,
  ].join("\n  ");
}
