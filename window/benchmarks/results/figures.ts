/*
 * Computes the counts and chart figures of a run from its cases, without changing them.
 * chartDataOf groups the cases by language, puts a group of all cases in front, and applies the
 * same attempt and mean calculations to each group.
 */
import { attemptOf, deriveStatusLabel, type ShownCase } from "./caseStatus";

/** If a run has no tests, its cases end with their chats and count as neither passed nor failed. */
export function totalsOf(cases: ShownCase[], runsTests: boolean) {
  const count = (kind: RegExp) => cases.filter(({ status }) => kind.test(status)).length;
  // No status matches two of these patterns, so the sum below counts no case twice.
  const [passed, failed, error] = [/^passed$/i, /^failed$/i, /error|^timeout$/i].map(count);
  const total = cases.length;
  const completed = passed + failed + error + (runsTests ? 0 : count(/^chat_completed$/));
  const progress = total ? Math.round((completed / total) * 100) : 0;
  return { total, passed, failed, error, completed, remaining: total - completed, progress };
}

/**
 * Groups keep the order in which their keys first appear, and keyOf runs once per case.
 */
function groupBy(cases: ShownCase[], keyOf: (one: ShownCase) => string): [string, ShownCase[]][] {
  const keys = cases.map(keyOf);
  return [...new Set(keys)].map((key) => [key, cases.filter((_, index) => keys[index] === key)]);
}

function attemptsOf(cases: ShownCase[]) {
  const allowed = ({ _metrics }: ShownCase) => _metrics.maxAttempts || 1;
  return Array.from({ length: Math.max(...cases.map(allowed)) }, (_, index) => {
    const attempt = index + 1;
    // Cases allowed fewer attempts drop out of the total, but a pass at an earlier attempt still
    // counts for the later ones.
    const counted = cases.filter((one) => allowed(one) >= attempt);
    const passed = counted.filter((one) => one.status === "passed" && attemptOf(one) <= attempt).length;
    return { attempt, total: counted.length, passed };
  });
}

/**
 * Zero counts as unknown, like a missing value. Without known values the sum 0 is divided by 1,
 * which gives 0 and not NaN.
 */
function meanOf(cases: ShownCase[], field: "totalPromptCost" | "totalLlmTimeSec"): number {
  const values = cases
    .map(({ _metrics }) => _metrics[field] ?? 0)
    .filter((value) => Number.isFinite(value) && value > 0);
  return values.reduce((sum, value) => sum + value, 0) / (values.length || 1);
}

export function chartDataOf(cases: ShownCase[], totalName: string) {
  const languages = groupBy(cases, ({ language }) => language || "unknown");
  // Without cases there is no total group either, so the charts get empty lists.
  const categories: typeof languages = cases.length ? [[totalName, cases], ...languages] : [];
  return {
    statusPieData: groupBy(cases, deriveStatusLabel).map(([status, { length }]) => ({
      status,
      count: length,
      percentage: (length / cases.length) * 100,
    })),
    passRateData: categories.map(([category, own]) => ({ category, attempts: attemptsOf(own) })),
    costTimeData: categories.map(([category, own]) => ({
      category,
      avgCost: meanOf(own, "totalPromptCost"),
      avgTime: meanOf(own, "totalLlmTimeSec"),
    })),
  };
}

export type ChartData = ReturnType<typeof chartDataOf>;
