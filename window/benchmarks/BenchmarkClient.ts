/*
 * Gives the benchmark code one object for talking to the host: calls that pass their arguments
 * straight through, and pairs of functions that subscribe to host events and unsubscribe. Calls
 * keep no state here. Each event channel holds at most one subscription, shared by the whole
 * window.
 */
import type { BenchmarkEvents } from "../../contract";

type Host = typeof window.hostAPI.benchmark;

/**
 * The host's method is looked up at each call, not when this module loads. The inner cast allows
 * arbitrary arguments, and the outer one gives callers the method's real signature back.
 */
const forward = <Name extends keyof Host>(name: Name) =>
  ((...args: unknown[]) =>
    (window.hostAPI.benchmark[name] as (...args: unknown[]) => unknown)(...args)) as Host[Name];

/** An event with at most one listener: a new listener replaces the old one. */
function slot<Channel extends keyof BenchmarkEvents>(channel: Channel) {
  // Undefined while nobody listens, so calling off twice or before on does nothing.
  let remove: (() => void) | undefined;
  const off = () => {
    remove?.();
    remove = undefined;
  };
  const on = (listener: (payload: Parameters<BenchmarkEvents[Channel]>[0]) => void) => {
    // Without this, the earlier subscription would stay active and its remove function would be
    // lost.
    off();
    // The listener gets only the payload, and an event without one is dropped.
    remove = window.hostAPI.on(channel, (_event, payload) => payload && listener(payload));
  };
  return [on, off] as const;
}

const [onRunStatus, offRunStatus] = slot("benchmark:run-status");
const [onCaseStatus, offCaseStatus] = slot("benchmark:case-status");
const [onRunDeleted, offRunDeleted] = slot("benchmark:run-deleted");
const [onAutomationAddContextFiles, offAutomationAddContextFiles] = slot("automation:add-context-files");
const [onAutomationRunArtifactChat, offAutomationRunArtifactChat] = slot("automation:run-artifact-chat");

/** Calls to the host, which stores the benchmark runs. */
export const BenchmarkClient = {
  createRun: forward("createRun"),
  updateRunStatus: forward("updateRunStatus"),
  appendCase: forward("appendCase"),
  updateCase: forward("updateCase"),
  writeArtifact: forward("writeArtifact"),
  getRuns: forward("getRuns"),
  getRun: forward("getRun"),
  pauseRun: forward("pauseRun"),
  resumeRun: forward("resumeRun"),
  stopRun: forward("stopRun"),
  deleteRun: forward("deleteRun"),
  listArtifacts: forward("listArtifacts"),
  runArtifact: forward("runArtifact"),
  onRunStatus,
  offRunStatus,
  onCaseStatus,
  offCaseStatus,
  onRunDeleted,
  offRunDeleted,
  onAutomationAddContextFiles,
  offAutomationAddContextFiles,
  onAutomationRunArtifactChat,
  offAutomationRunArtifactChat,
};
