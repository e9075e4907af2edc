/*
 * Turns the arguments that a model gives to the routine tools into the input from which a routine
 * is stored. `withArguments` lays the given values over a base, so creating and changing a routine
 * share one path. The schedule takes a longer way: `triggersOf` checks that the arguments fit
 * together, then has cron text read by `rowOfCron` or a single time by `rowOfTime`, and adds the
 * time zone.
 */
import { cronOfTrigger, localTimeZone, type RoutineInput, type TriggerRow } from "../../../contract";
import { type ArgumentSchema, ToolError, type ToolInput } from "../../agent/tools/tool";
import { isTimeZone } from "../schedule/nextTimes";

/**
 * `withArguments` and `triggersOf` read these names. A property added here has no effect until one
 * of them uses it.
 */
export const ROUTINE_ARGUMENTS: ArgumentSchema["properties"] = {
  name: { type: "string", description: "A short name" },
  prompt: { type: "string", description: "All that the run is told; it knows nothing of this chat" },
  description: { type: "string", description: "One sentence for the routine's card" },
  cron: { type: "string", description: "Five fields, for a routine that repeats" },
  run_at: {
    type: "string",
    description:
      "In place of cron, for a single run: ISO 8601 with the offset, such as 2030-01-31T09:00:00+01:00",
  },
  timezone: { type: "string", description: "IANA name for cron; the user's by default" },
  project: { type: "string", description: "Full path of the folder; this project by default" },
  branch: { type: "string", description: "The checked-out one by default" },
  use_worktree: { type: "boolean", description: "Work in a checkout of its own" },
  permission: {
    type: "string",
    enum: ["readonly", "all"],
    description:
      '"readonly" by default, which has no commands and no tools of MCP servers; "all" has them, and changes files, without asking',
  },
};

/**
 * Turns a cron expression into a trigger, which says at which times a routine runs. Vantre's window can edit simple
 * triggers, such as "daily", in a form. So if the expression means the same as a simple trigger, this returns the
 * simple trigger.
 */
export function rowOfCron(text: string): TriggerRow {
  // The comparison at the end is of exact text, so "0  9 * * *" with two spaces has to become "0 9
  // * * *" first.
  const cron = text.trim().split(/\s+/).join(" ");
  const [minute, hour = "", , , weekday] = cron.split(" ");
  const time = `${hour.padStart(2, "0")}:${minute.padStart(2, "0")}`;
  const simple: TriggerRow[] = [
    { kind: "minutes", params: { interval: Number(minute.slice(2)) } },
    { kind: "hourly", params: { minute: Number(minute) } },
    { kind: "daily", params: { time } },
    { kind: "weekdays", params: { time } },
    { kind: "weekly", params: { time, weekday: Number(weekday) % 7 } },
  ];
  return simple.find((row) => cronOfTrigger(row) === cron) ?? { kind: "custom", cron };
}

function rowOfTime(text: string, tz: string): TriggerRow {
  // `Date.parse` takes a time without an offset for a time in this machine's time zone. So the offset may only be
  // missing if the routine uses that time zone.
  const isPlaced = /(?:Z|[+-]\d\d:?\d\d)$/i.test(text) || tz === localTimeZone();
  // `Date.parse` alone would also take a date without a time. Text of the wrong shape and dates
  // that don't exist both end as NaN, so one error covers them.
  const runAt = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d/.test(text) && isPlaced ? Date.parse(text) : Number.NaN;
  if (Number.isNaN(runAt)) throw new ToolError('"run_at" must be an ISO 8601 date and time with its offset.');
  return { kind: "once", runAt };
}

function triggersOf({ cron, run_at, timezone }: ToolInput, before: TriggerRow[]): TriggerRow[] {
  if (cron && run_at) throw new ToolError('Give either "cron" or "run_at", not both.');
  if (timezone && !isTimeZone(timezone)) throw new ToolError(`The time zone "${timezone}" isn't known.`);
  // A new cron without a zone stays in the zone of the routine's first trigger. This machine's
  // zone is the last resort.
  const tz: string = timezone || before[0]?.tz || localTimeZone();
  if (cron || run_at) return [{ ...(cron ? rowOfCron(cron) : rowOfTime(run_at, tz)), tz }];
  if (before.length === 0) throw new ToolError('Give "cron" or "run_at".');
  // With only a new zone, a daily trigger at 09:00 stays at 09:00, but in that zone. A single run
  // keeps its instant, since `runAt` is already absolute.
  return timezone ? before.map((row) => ({ ...row, tz })) : before;
}

/**
 * `??` lets `false` and empty text replace the base, so `use_worktree: false` can switch off a
 * stored `true`. The project uses `||`, so an empty path keeps the base's folder.
 */
export const withArguments = (base: RoutineInput, given: ToolInput): RoutineInput => ({
  ...base,
  name: given.name ?? base.name,
  description: given.description ?? base.description,
  instructions: given.prompt ?? base.instructions,
  targetProject: given.project || base.targetProject,
  targetBranch: given.branch ?? base.targetBranch,
  useWorktree: given.use_worktree ?? base.useWorktree,
  permissionMode: given.permission ?? base.permissionMode,
  triggers: triggersOf(given, base.triggers),
});

/**
 * The empty `triggers` make `triggersOf` insist on a schedule for a new routine.
 */
export const blankInput = (project: string): RoutineInput => ({
  name: "",
  description: null,
  instructions: "",
  runsIn: "renderer",
  modelPreset: null,
  targetProject: project,
  targetBranch: null,
  useWorktree: false,
  permissionMode: "readonly",
  notificationsJson: null,
  behaviorJson: null,
  triggers: [],
});
