import type { DagTestResult, ModelPreset } from "../../../contract";
import { afterGreenCheck } from "./decisions";
import { changeLastAttempt, type DagTaskEntry, dropAttempts, failRunningAttempt, hasActed } from "./entry";
import {
  buildImplementationPrompt,
  buildRetryMessage,
  NO_TOOL_CALL_REPROMPT,
} from "./prompts/implementationTexts";
import { spawnRevisionAgent, startDiscoverySelfReview } from "./revision";
import type { Run } from "./run";

/**
 * Whether an agent may start to implement. The user must have accepted every critical finding, and the current version
 * of the tests must have failed.
 */
async function mayBegin(run: Run, entry: DagTaskEntry): Promise<boolean> {
  const warnings = entry.findings.filter(
    ({ severity, isAccepted }) => severity === "critical" && !isAccepted,
  );
  if (warnings.length) {
    const message = warnings.map(({ detail }) => detail).join("\n");
    const suggestion = warnings.flatMap(({ suggestion }) => suggestion ?? []).join("\n");
    run.park(entry, "paused", `Paused: critical finding(s) reported during discovery: ${message}`, {
      kind: "critical_finding",
      message,
      details: { suggestion },
      previousPhase: "implementation_ready",
    });
    return false;
  }
  if (await run.haveTestsFailed(entry)) return true;
  // Code from earlier attempts may pass some of the corrected tests, so then one failing test is enough.
  const isBegun = entry.implementationAttempts.length > 0;
  entry.phase = "red_verification";
  const result = await run.runTests(entry);
  if (typeof result === "string") {
    run.park(entry, "human_review", `The task's tests can't be run: ${result}`);
    return false;
  }
  if (result.error) {
    entry.testsReady = false;
    run.park(
      entry,
      "human_review",
      `The task's tests can't be run: ${result.error} A retry has new ones written.`,
    );
    return false;
  }
  if (isBegun ? !result.allPassed : result.passed === 0) {
    run.trustTests(entry);
    return !parkForLostTests(run, entry, result);
  }
  entry.lastTestResult = result;
  // Makes a retry write new tests.
  entry.testsReady = false;
  run.park(
    entry,
    "human_review",
    `${result.passed}/${result.total} tests pass already, and they have never failed as they are now. So they can't show that the task is done. A retry has new ones written; skip the task if it's done.`,
  );
  return false;
}

/** Stops the task for the user when fewer tests are left after a change. `result` is that of the changed tests. */
export function parkForLostTests(run: Run, entry: DagTaskEntry, result: DagTestResult): boolean {
  // Looks at all earlier results, because a self-review may already have run fewer tests.
  const earlier = [entry.lastTestResult, ...entry.implementationAttempts.map(({ testResult }) => testResult)];
  const before = Math.max(...earlier.map((one) => one?.total ?? 0));
  entry.lastTestResult = result;
  if (result.total >= before) return false;
  run.park(
    entry,
    "human_review",
    `The tests were changed, and of ${before} only ${result.total} are left. Look at them; a retry takes them as they are now.`,
  );
  return true;
}

/**
 * Starts the first attempt in a new chat, with the first model of the ladder (the list of models for the
 * attempts). The prompt describes the earlier attempts, which are then dropped.
 */
export async function spawnImplementationChild(
  run: Run,
  entry: DagTaskEntry,
  { isAnew = false } = {},
): Promise<void> {
  if (!(await mayBegin(run, entry))) return;
  if (isAnew) dropAttempts(entry);
  const prompt = buildImplementationPrompt(entry, run.titleOf(entry.taskId), (chatId) =>
    run.chats.messagesOf(chatId),
  );
  dropAttempts(entry);
  entry.phase = "implementing";
  entry.failureReason = undefined;
  entry.blockedReport = undefined;
  const model = run.chats.ladder()[0] ?? (await run.wait(run.chats.planModel()));
  if (!model) return run.park(entry, "failed", "No model preset available for implementation attempt 1");
  const chatId = await run.openChild(entry, "implementation", model);
  if (!chatId) return run.park(entry, "failed", "Failed to create implementation tab");
  entry.currentImplementationTabId = chatId;
  addAttempt(entry, chatId, model);
  run.send(chatId, prompt, "Implementation send failed");
}

function addAttempt(entry: DagTaskEntry, tabId: string, preset: ModelPreset | null): void {
  const { model_id = "unknown", model = model_id, name = model, displayName } = preset ?? {};
  entry.implementationAttempts = [
    ...entry.implementationAttempts,
    {
      tabId,
      attempt: entry.implementationAttempts.length + 1,
      modelTier: model_id,
      modelPreset: { model, name, displayName },
      status: "running",
      testResult: null,
      startedAt: Date.now(),
      completedAt: null,
      cost: 0,
      noToolCallReprompts: 0,
    },
  ];
}

const NO_OUTPUT: DagTestResult = {
  allPassed: false,
  passed: 0,
  total: 0,
  exitCode: 1,
  rawOutput:
    "The previous attempt produced no output — the LLM call likely failed (model not found, rate limit, or API error). Please try again with a fresh implementation approach.",
};

const hasRungsLeft = (run: Run, entry: DagTaskEntry): boolean =>
  entry.implementationAttempts.length < run.chats.ladder().length;

export async function onImplementationComplete(run: Run, entry: DagTaskEntry, chatId: string): Promise<void> {
  const replies = run.repliesIn(chatId);
  if (!replies.length) {
    if (hasRungsLeft(run, entry)) return climb(run, entry, chatId, NO_OUTPUT);
    return run.park(
      entry,
      "failed",
      `All ${run.chats.ladder().length} implementation attempts failed (last attempt produced no output — likely LLM error)`,
    );
  }
  if (
    replies.some(({ messageData }) => hasActed(messageData)) ||
    entry.implementationAttempts.at(-1)?.noToolCallReprompts !== 0
  )
    return runGreenEvaluation(run, entry, chatId);
  changeLastAttempt(entry, { noToolCallReprompts: 1 });
  run.send(chatId, NO_TOOL_CALL_REPROMPT, "Re-prompt send failed");
}

/** Runs the tests after an attempt. Nothing else marks a task as completed. */
async function runGreenEvaluation(run: Run, entry: DagTaskEntry, chatId: string): Promise<void> {
  entry.phase = "green_evaluation";
  const result = await run.runTests(entry);
  if (typeof result === "string") return run.park(entry, "failed", `GREEN evaluation error: ${result}`);
  if (result.changedTests)
    return run.park(
      entry,
      "human_review",
      `The tests were changed while the task was being implemented, so their result doesn't count: ${result.changedTests.slice(0, 10).join(", ")}. Look at them; a retry takes them as they are now, if they fail.`,
    );
  entry.lastTestResult = result;
  changeLastAttempt(entry, {
    testResult: result,
    status: result.allPassed ? "completed" : "failed",
    completedAt: Date.now(),
  });
  const { refinementRounds, discoveryTabId } = entry;
  switch (
    afterGreenCheck(result, {
      hasRungsLeft: hasRungsLeft(run, entry),
      refinementRounds,
      hasDiscoveryTab: Boolean(discoveryTabId),
    })
  ) {
    case "complete":
      entry.phase = "completed";
      entry.failureReason = undefined;
      return run.release(entry);
    case "climb":
      return climb(run, entry, chatId, result);
    case "selfReview":
      return startDiscoverySelfReview(run, entry);
    case "revise":
      return spawnRevisionAgent(run, entry);
  }
}

/**
 * Starts the next attempt in the same chat, with the next model of the ladder. If that model can't be called, the chat
 * keeps its model.
 */
async function climb(run: Run, entry: DagTaskEntry, chatId: string, result: DagTestResult): Promise<void> {
  failRunningAttempt(entry);
  entry.phase = "implementing";
  const before = run.chats.modelOf(chatId);
  const rung = run.chats.ladder()[entry.implementationAttempts.length];
  addAttempt(entry, chatId, rung ?? before);
  if (rung) await run.wait(run.chats.setModel(chatId, rung));
  const isEscalated =
    rung && before && (rung.model_id !== before.model_id || rung.provider_id !== before.provider_id);
  const escalation = isEscalated ? { previousModel: before.model, newModel: rung.model } : undefined;
  run.send(chatId, buildRetryMessage(result, escalation), "Retry send failed");
}
