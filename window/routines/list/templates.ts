/*
 * Holds the suggested routines as constant data, each joining text keys and an icon with the
 * trigger that its draft gets. `timing` only names the displayed words and nothing derives it from
 * `trigger`, so the two must be changed together.
 */
import type { TriggerRow } from "../../../contract";
import {
  CalendarIcon,
  ChartIcon,
  FolderIcon,
  HistoryIcon,
  ReceiptIcon,
  ScalesIcon,
  SunriseIcon,
  TagIcon,
} from "../../kit";

/**
 * Weekdays count from Monday as 1: `weekly(1, "09:00")` stands beside `mondays9am`, and `weekly(5,
 * "16:00")` beside `fridays4pm`. Times are 24-hour strings.
 */
const weekly = (weekday: number, time: string): TriggerRow => ({ kind: "weekly", params: { time, weekday } });

/** `texts` and `timing` are keys below "routines:templates". */
export const ROUTINE_TEMPLATES = [
  { texts: "expenseSummary", icon: ReceiptIcon, timing: "fridays4pm", trigger: weekly(5, "16:00") },
  { texts: "deadlineWatch", icon: CalendarIcon, timing: "mondays9am", trigger: weekly(1, "09:00") },
  { texts: "weekInReview", icon: HistoryIcon, timing: "fridays4pm", trigger: weekly(5, "16:00") },
  {
    texts: "fileAndName",
    icon: FolderIcon,
    timing: "daily6pm",
    trigger: { kind: "daily", params: { time: "18:00" } },
  },
  {
    texts: "monthEndReport",
    icon: ChartIcon,
    timing: "monthlyFirst",
    trigger: { kind: "custom", cron: "0 9 1 * *" },
  },
  { texts: "rulesAndRates", icon: ScalesIcon, timing: "mondays9am", trigger: weekly(1, "09:00") },
  { texts: "supplierWatch", icon: TagIcon, timing: "wednesdays9am", trigger: weekly(3, "09:00") },
  {
    texts: "morningBrief",
    icon: SunriseIcon,
    timing: "weekdays7am",
    trigger: { kind: "weekdays", params: { time: "07:00" } },
  },
] as const;
