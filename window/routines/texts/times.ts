import { DEFAULT_TRIGGER_TIME } from "../../../contract";
import { i18n } from "../../i18n";
import { formatDuration } from "../../transcript";

const DAY_MS = 86_400_000;
const CLOCK = { hour: "numeric", minute: "2-digit" } as const;
const DATE = { month: "short", day: "numeric" } as const;

const routinesLocale = (): string => i18n.language || "en";

/** Making a format takes far longer than using it, and a list has hundreds of times. */
const formats = new Map<string, Intl.DateTimeFormat>();

function format(time: number, options: Intl.DateTimeFormatOptions): string {
  const key = routinesLocale() + JSON.stringify(options);
  const known = formats.get(key) ?? new Intl.DateTimeFormat(routinesLocale(), options);
  formats.set(key, known);
  return known.format(time);
}

export const formatShortDateTime = (time: number): string => format(time, { ...DATE, ...CLOCK });

export const formatFullDateTime = (time: number): string =>
  format(time, { dateStyle: "medium", timeStyle: "medium" });

export const formatRunDuration = (start: number, end: number): string =>
  formatDuration(end - start, { rounding: "round" });

/** "13:05" reads "1:05 PM". */
export function formatClockTime(time: string | undefined): string {
  const text = String(time || DEFAULT_TRIGGER_TIME);
  const [hours, minutes] = text.split(":").map(Number);
  if (!Number.isFinite(hours) || !Number.isFinite(minutes)) return text;
  return `${hours % 12 || 12}:${String(minutes).padStart(2, "0")} ${hours < 12 ? "AM" : "PM"}`;
}

/** Null from a week on. Each unit is rounded from the rounded one before it. */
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

const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0);

export function formatRunTime(at: number, now = Date.now()): string {
  const time = format(at, CLOCK);
  // Rounded, since a day on which the clocks change isn't 24 hours long.
  const days = Math.round((midnightOf(now) - midnightOf(at)) / DAY_MS);
  if (days <= 0) return i18n.t("routines:time.todayAt", { time });
  if (days === 1) return i18n.t("routines:time.yesterdayAt", { time });
  if (days < 7) return i18n.t("routines:time.weekdayAt", { day: format(at, { weekday: "long" }), time });
  return i18n.t("routines:time.dateAt", { date: format(at, DATE), time });
}
