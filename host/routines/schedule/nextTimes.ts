import type { SchedulePreview } from "../../../contract";
import { library } from "../../system/library";

export type Schedule = Omit<SchedulePreview, "count">;

export function isTimeZone(timeZone: string): boolean {
  try {
    return Boolean(timeZone && new Intl.DateTimeFormat("en", { timeZone }));
  } catch {
    return false;
  }
}

/**
 * When a schedule fires after a time; never, for one that isn't valid. On the day that skips an hour a time in
 * it fires once, right after the gap, and on the day that repeats an hour it fires once too.
 */
export function nextTimes({ kind, cron, runAt, tz }: Schedule, after: number, count: number): number[] {
  if (kind === "once") return runAt !== null && runAt > after ? [runAt] : [];
  // The library would take a text with a colon for a date.
  if (!cron?.trim() || cron.includes(":")) return [];
  const { Cron } = library("croner");
  try {
    return new Cron(cron.trim(), { timezone: tz, mode: "5-part" })
      .nextRuns(count, new Date(after))
      .map(Number);
  } catch {
    return [];
  }
}
