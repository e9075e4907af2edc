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

/** Returns the next times at which a schedule fires. An invalid schedule has none. */
export function nextTimes({ kind, cron, runAt, tz }: Schedule, after: number, count: number): number[] {
  if (kind === "once") return runAt !== null && runAt > after ? [runAt] : [];
  // The croner library would take a text with a colon for a date.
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
