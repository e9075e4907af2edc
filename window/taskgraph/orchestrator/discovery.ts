/*
 * Takes a task from the writing of its tests to the check that they fail before anything is
 * implemented. The end of the agent's turn leads to a test run, whose result sends the task back
 * to the same chat, on to revision or implementation, or to a stop. The entry carries the state
 * between these steps, and its phase decides which chat's turn end counts.
 */
import { afterRedCheck, MOST_RED_RETRIES, MOST_REFINEMENTS } from "./decisions";
import type { DagTaskEntry } from "./entry";
import { spawnImplementationChild } from "./implementation";
import { buildDiscoveryPrompt, buildRedFailureFeedbackMessage } from "./prompts/discoveryTexts";
import { spawnRevisionAgent } from "./revision";
import type { Run } from "./run";

function discoveryPromptOf(run: Run, entry: DagTaskEntry): string {
  const task = { ...run.taskOf(entry), description: entry.description };
  return buildDiscoveryPrompt(task, run.session, run.config.runDirFor(task));
}

/** Starts the agent that writes the task's tests. */
export async function spawnDiscoveryChild(run: Run, entry: DagTaskEntry): Promise<void> {
  entry.phase = "discovery_in_progress";
  entry.failureReason = undefined;
  // A flag left from earlier tests would make `onDiscoveryComplete` accept them as this agent's
  // work.
  entry.testsReady = false;
  entry.failedTests = undefined;
  entry.lastTestResult = undefined;
  const prompt = discoveryPromptOf(run, entry);
  const model = await run.wait(run.chats.planModel());
  if (!model) return run.park(entry, "failed", "No model preset available on orchestrator session");
  const chatId = await run.openChild(entry, "discovery", model);
  if (!chatId) return run.park(entry, "failed", "Failed to create discovery tab");
  // Must be set before the prompt is sent, because `awaitedChat` matches the turn's end against
  // this id.
  entry.discoveryTabId = chatId;
  run.send(chatId, prompt, "Discovery send failed");
}

export async function onDiscoveryComplete(run: Run, entry: DagTaskEntry, chatId: string): Promise<void> {
  if (entry.testsReady && entry.testScript) return runRedVerification(run, entry, chatId);
  const { errorMessage } = run.repliesIn(chatId).at(-1)?.messageData ?? {};
  // The agent ended without a report although it was reminded.
  run.park(
    entry,
    "human_review",
    `Discovery stopped without producing tests: ${errorMessage?.trim() || "the agent ended without its report."}`,
  );
}

async function runRedVerification(run: Run, entry: DagTaskEntry, chatId: string): Promise<void> {
  entry.phase = "red_verification";
  const result = await run.runTests(entry);
  // A string means that there is no result at all; an error within a result is handled by
  // `afterRedCheck`.
  if (typeof result === "string") return run.park(entry, "failed", `RED verification error: ${result}`);
  entry.lastTestResult = result;
  // Decided before the count goes up. With passing tests, counts of 0 and 1 lead to retries, which
  // the message numbers 1 and 2; a count of 2 leads to revision.
  const next = afterRedCheck(result, entry.redVerificationAttempts);
  if (result.passed > 0) entry.redVerificationAttempts++;
  switch (next) {
    case "fail":
      return run.park(entry, "failed", result.error ?? "");
    case "retryDiscovery":
      // Makes `awaitedChat` return the discovery chat again, so its next turn end leads to another
      // check.
      entry.phase = "discovery_in_progress";
      // The agent now takes out what makes the tests pass.
      entry.lastTestResult = undefined;
      return run.send(
        chatId,
        buildRedFailureFeedbackMessage(result, entry.redVerificationAttempts, MOST_RED_RETRIES),
        "RED retry send failed",
      );
    case "revise":
      // Ends the cycle of revision and new tests: after two rounds the user decides.
      if (entry.refinementRounds >= MOST_REFINEMENTS)
        return run.park(
          entry,
          "human_review",
          `Auto-escalated to human after ${entry.refinementRounds} refinement rounds (RED verification could not be resolved)`,
        );
      // Set before the revision starts, since a later brief shows it as the reason.
      entry.failureReason = `RED verification failed after ${MOST_RED_RETRIES} retries: ${result.passed}/${result.total} tests still pass`;
      return spawnRevisionAgent(run, entry);
    case "implement":
      return spawnImplementationChild(run, entry);
  }
}
