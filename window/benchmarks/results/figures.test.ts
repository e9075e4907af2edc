/*
 * Checks the failure labels and the chart figures on small cases built through toShownCase, so the
 * parsing of metrics is covered as well.
 */
import { expect, it } from "vitest";
import type { BenchmarkCaseMetrics } from "../../../contract";
import { deriveStatusLabel, toShownCase } from "./caseStatus";
import { chartDataOf, totalsOf } from "./figures";

const one = (status: string, metrics: BenchmarkCaseMetrics, language = "go") =>
  toShownCase({
    id: 1,
    problem_slug: "a",
    language,
    status,
    metrics_json: JSON.stringify(metrics),
    error_summary_json: "",
  });

it.each([
  [{ maxAttempts: 3 }, "tests failed"],
  [{ maxAttempts: 3, error: "Test Timeout" }, "timeout error"],
  [{ error: "No answer" }, "pre-test error"],
  [{}, "failed"],
])("tells why a case failed: %o", (metrics, label) =>
  expect(deriveStatusLabel(one("failed", metrics))).toBe(label),
);

it("counts passes up to each attempt, and leaves unknown costs out of the mean", () => {
  const cases = [
    one("passed", { maxAttempts: 2, outerAttempt: 1, totalPromptCost: 0.5 }),
    one("passed", { maxAttempts: 2, outerAttempt: 2, totalPromptCost: 0 }),
    one("error", {}, "rust"),
    one("chat_completed", {}, "rust"),
  ];
  // The last two cases have no maxAttempts and count as allowed one attempt, so attempt 2 has a
  // total of 2.
  const { passRateData, costTimeData } = chartDataOf(cases, "Total");
  expect(passRateData[0].attempts).toEqual([
    { attempt: 1, total: 4, passed: 1 },
    { attempt: 2, total: 2, passed: 2 },
  ]);
  // The order is total, go, rust. The zero cost is dropped, so the mean is 0.5 / 1 and not 0.5 /
  // 2.
  expect(costTimeData.map(({ avgCost }) => avgCost)).toEqual([0.5, 0.5, 0]);
  // With tests, 2 passes and 1 error make 3 of 4.
  expect(totalsOf(cases, true)).toMatchObject({ passed: 2, error: 1, remaining: 1, progress: 75 });
  expect(totalsOf(cases, false).progress).toBe(100);
});
