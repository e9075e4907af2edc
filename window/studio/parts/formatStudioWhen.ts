/*
 * Words a time in milliseconds relative to now, as just now, minutes, today or a short date. A
 * time of 0 gives an empty text.
 */
import { formatDate, i18n } from "../../i18n";

export function formatStudioWhen(time: number, now = Date.now()): string {
  if (!time) return "";
  // Rounds to the nearest minute: 29 seconds is just now, 30 seconds is 1 minute. A time in the
  // future is negative and also gives just now.
  const count = Math.round((now - time) / 60_000);
  if (count < 1) return i18n.t("common:studio.when.justNow");
  if (count < 60) return i18n.t("common:studio.when.minutesAgo", { count });
  const date = new Date(time);
  if (date.toDateString() === new Date(now).toDateString()) return i18n.t("common:studio.when.today");
  return formatDate(date, { month: "short", day: "numeric" });
}
