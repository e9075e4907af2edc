import { DEFAULT_TRIGGER_TIME, ROUTINE_FAILURE_MESSAGES, type RoutineRun } from "../../../contract";
import { formatDate, i18n } from "../../i18n";
import { formatDuration } from "../../transcript";

const DAY_MS = 86_400_000;
const CLOCK = { hour: "numeric", minute: "2-digit" } as const;
const DATE = { month: "short", day: "numeric" } as const;

export function formatShortDateTime(time: number): string {
  const isThisYear = new Date(time).getFullYear() === new Date().getFullYear();
  return formatDate(time, { ...DATE, ...CLOCK, ...(!isThisYear && { year: "numeric" }) });
}

export const formatFullDateTime = (time: number): string =>
  formatDate(time, { dateStyle: "medium", timeStyle: "medium" });

/** "13:05" reads "1:05 PM" where the clock has twelve hours. */
export function formatClockTime(time: string | undefined): string {
  const text = String(time || DEFAULT_TRIGGER_TIME);
  const [hours, minutes] = text.split(":").map(Number);
  if (!Number.isFinite(hours) || !Number.isFinite(minutes)) return text;
  return formatDate(Date.UTC(2000, 0, 1, hours, minutes), { ...CLOCK, timeZone: "UTC" });
}

/** Returns null for a week or more. */
function roughSpan(ms: number) {
  const minutes = Math.round(ms / 60_000);
  const hours = Math.round(minutes / 60);
  const days = Math.round(hours / 24);
  if (minutes < 60) return { until: "inMinutes", ago: "minutesAgo", count: minutes } as const;
  if (hours < 24) return { until: "inHours", ago: "hoursAgo", count: hours } as const;
  return days < 7 ? ({ until: "inDays", ago: "daysAgo", count: days } as const) : null;
}

export function formatTimeUntil(time: number, now = Date.now()): string {
  if (time <= now) return i18n.t("routines:time.dueNow");
  const span = roughSpan(time - now);
  return span ? i18n.t(`routines:time.${span.until}`, { count: span.count }) : formatShortDateTime(time);
}

export function formatTimeAgo(time: number, now = Date.now()): string {
  if (now - time < 45_000) return i18n.t("routines:time.justNow");
  const span = roughSpan(now - time);
  return span ? i18n.t(`routines:time.${span.ago}`, { count: span.count }) : formatShortDateTime(time);
}

/** When the run started, and how long it took. The duration is unknown if the host crashed during the run. */
export function formatRunTimes({ started_at, finished_at, note }: RoutineRun, now = Date.now()): string {
  const age = formatTimeAgo(started_at, now);
  if (note === ROUTINE_FAILURE_MESSAGES.interruptedRestart) return age;
  return `${age} · ${formatDuration((finished_at ?? now) - started_at, { rounding: "round" })}`;
}

const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0);

export function formatRunTime(at: number, now = Date.now()): string {
  const time = formatDate(at, CLOCK);
  // Rounded, since a day on which the clocks change isn't 24 hours long.
  const days = Math.round((midnightOf(now) - midnightOf(at)) / DAY_MS);
  if (days <= 0) return i18n.t("routines:time.todayAt", { time });
  if (days === 1) return i18n.t("routines:time.yesterdayAt", { time });
  if (days < 7) return i18n.t("routines:time.weekdayAt", { day: formatDate(at, { weekday: "long" }), time });
  return i18n.t("routines:time.dateAt", { date: formatDate(at, DATE), time });
}
