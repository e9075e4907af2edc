import { useEffect, useState } from "react";
import type { SweBenchEvaluationResult } from "../../../contract";

const NO_TESTS = { total: 0, passed: 0, tests: [] };
const NO_VERDICT = {
  passed: false,
  fail_to_pass: NO_TESTS,
  pass_to_pass: NO_TESTS,
  execution_time_ms: 0,
  patch: "",
  test_output: "",
};

/** The verdicts that the host announces while the view is shown. `onChange` must stay the same function. */
export function useEvaluations(onChange: () => void) {
  const [evaluationResults, setResults] = useState(new Map<string, SweBenchEvaluationResult>());
  const [evaluatingInstances, setEvaluating] = useState<string[]>([]);
  useEffect(() => {
    const { on } = window.hostAPI;
    function settle(id: string, result: SweBenchEvaluationResult): void {
      setResults((before) => new Map(before).set(id, result));
      setEvaluating((ids) => ids.filter((one) => one !== id));
      onChange();
    }
    const subscriptions = [
      on("swe-bench:evaluation-started", (_event, { instanceId }) =>
        setEvaluating((ids) => [...new Set([...ids, instanceId])]),
      ),
      on("swe-bench:evaluation-completed", (_event, { instanceId, result }) => settle(instanceId, result)),
      on("swe-bench:evaluation-error", (_event, { instanceId, error }) =>
        settle(instanceId, { ...NO_VERDICT, instance_id: instanceId, error }),
      ),
    ];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, [onChange]);
  return { evaluationResults, evaluatingInstances };
}
