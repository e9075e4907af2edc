import { clampMinuteInterval, type RoutineTrigger, rowOfTrigger } from "../../../contract";
import { i18n } from "../../i18n";
import { formatClockTime, formatShortDateTime } from "./times";

export function formatCadence(trigger: RoutineTrigger): string {
  const { kind, params, cron, runAt } = rowOfTrigger(trigger);
  const time = formatClockTime(params?.time);
  switch (kind) {
    case "once":
      return runAt
        ? i18n.t("routines:cadence.onceOn", { date: formatShortDateTime(runAt) })
        : i18n.t("routines:cadence.once");
    case "minutes":
      return i18n.t("routines:cadence.everyMinutes", {
        count: clampMinuteInterval(Number(params?.interval)),
      });
    case "hourly":
      return params?.minute
        ? i18n.t("routines:cadence.everyHourAtMinute", { minute: String(params.minute).padStart(2, "0") })
        : i18n.t("routines:cadence.everyHour");
    case "daily":
      return i18n.t("routines:cadence.dailyAt", { time });
    case "weekdays":
      return i18n.t("routines:cadence.weekdaysAt", { time });
    case "weekly":
      return i18n.t("routines:cadence.weeklyOn", {
        day: i18n.t(`routines:day.${(params?.weekday ?? 1) % 7}`, "?"),
        time,
      });
    case "custom":
      return i18n.t("routines:cadence.custom", { cron: cron ?? "?" });
    default:
      return cron ?? "";
  }
}

export function summarizeTriggers([first, ...others]: readonly RoutineTrigger[]): string {
  if (!first) return i18n.t("routines:project.noTriggers");
  const summary = formatCadence(first);
  return others.length > 0 ? i18n.t("routines:cadence.plusMore", { summary, count: others.length }) : summary;
}
