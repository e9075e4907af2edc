/*
 * Collects the host's evaluation events in a store outside React, so that results outlive the
 * component that shows them. The first use of the hook registers the host listeners, which then
 * stay; each mounted user only adds and removes its own change callback.
 */
import { useEffect } from "react";
import { create } from "zustand";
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

/**
 * An instance that is evaluated again keeps its earlier result here until the new one replaces it.
 */
interface Evaluations {
  evaluationResults: ReadonlyMap<string, SweBenchEvaluationResult>;
  evaluatingInstances: string[];
}

/** Kept while the window is open, because results can arrive while the settings are closed. */
const useStore = create<Evaluations>(() => ({ evaluationResults: new Map(), evaluatingInstances: [] }));

let isListening = false;

function listen(): void {
  if (isListening) return;
  isListening = true;
  const { on } = window.hostAPI;
  // Builds a new map and a new array instead of changing the old ones, since subscribers detect
  // changes by reference.
  const settle = (id: string, result: SweBenchEvaluationResult) =>
    useStore.setState(({ evaluationResults, evaluatingInstances }) => ({
      evaluationResults: new Map(evaluationResults).set(id, result),
      evaluatingInstances: evaluatingInstances.filter((one) => one !== id),
    }));
  on("swe-bench:evaluation-started", (_event, { instanceId }) =>
    useStore.setState(({ evaluatingInstances }) => ({
      evaluatingInstances: [...new Set([...evaluatingInstances, instanceId])],
    })),
  );
  on("swe-bench:evaluation-completed", (_event, { instanceId, result }) => settle(instanceId, result));
  // An evaluation that broke down is stored as a result that didn't pass, with the error text
  // added.
  on("swe-bench:evaluation-error", (_event, { instanceId, error }) =>
    settle(instanceId, { ...NO_VERDICT, instance_id: instanceId, error }),
  );
}

/** The results that the host has reported since the view was first shown. */
export function useEvaluations(onChange: () => void): Evaluations {
  useEffect(() => {
    listen();
    return useStore.subscribe(onChange);
  }, [onChange]);
  return useStore();
}
