/*
 * Groups the results of a task's attempts by test name, then reads off a single status or names
 * the pattern that a row of results forms.
 */
import type { ImplementationAttempt, TestOutcome } from "../../../contract";

export interface TestRow {
  name: string;
  results: (TestOutcome & { attempt: number })[];
}

/** The result of each test in each attempt, in the order in which the tests first appear. */
export function buildTestMatrix(attempts: readonly ImplementationAttempt[]): TestRow[] {
  const rows = new Map<string, TestRow["results"]>();
  for (const { attempt, testResult } of attempts)
    for (const outcome of testResult?.perTestResults ?? [])
      rows.set(outcome.name, [...(rows.get(outcome.name) ?? []), { ...outcome, attempt }]);
  return [...rows].map(([name, results]) => ({ name, results }));
}

export const statusIn = ({ results }: TestRow, attempt: number) =>
  results.find((result) => result.attempt === attempt)?.status;

/**
 * A row without results counts as never_passes. Past the first two checks the row holds both a
 * pass and a non-pass, so PASS, FAIL gives plateau, FAIL, PASS gives improving and PASS, FAIL,
 * PASS gives flaky.
 */
export function detectPattern({ results }: TestRow): string {
  const passes = results.map(({ status }) => status === "PASS");
  if (!passes.includes(true)) return "never_passes";
  if (!passes.includes(false)) return "always_passes";
  if (!passes.at(-1)) return "plateau";
  return passes[0] ? "flaky" : "improving";
}
