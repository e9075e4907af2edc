import { afterRedCheck, MOST_RED_RETRIES, MOST_REFINEMENTS } from "./decisions";
import type { DagTaskEntry } from "./entry";
import { spawnImplementationChild } from "./implementation";
import { buildDiscoveryPrompt, buildRedFailureFeedbackMessage } from "./prompts/discoveryTexts";
import { spawnRevisionAgent } from "./revision";
import type { Run } from "./run";

export function discoveryPromptOf(run: Run, entry: DagTaskEntry): string {
  const task = { ...run.taskOf(entry), description: entry.description };
  return buildDiscoveryPrompt(task, run.session, run.config.runDirFor(task));
}

/** Has an agent write the task's tests. */
export async function spawnDiscoveryChild(run: Run, entry: DagTaskEntry): Promise<void> {
  entry.phase = "discovery_in_progress";
  entry.failureReason = undefined;
  const prompt = discoveryPromptOf(run, entry);
  const model = await run.wait(run.chats.planModel());
  if (!model) return run.fail(entry, "No model preset available on orchestrator session");
  const chatId = await run.openChild(entry, "discovery", `Discovery: ${run.titleOf(entry.taskId)}`, model);
  if (!chatId) return run.fail(entry, "Failed to create discovery tab");
  entry.discoveryTabId = chatId;
  run.send(chatId, prompt, "Discovery send failed");
}

export async function onDiscoveryComplete(run: Run, entry: DagTaskEntry, chatId: string): Promise<void> {
  if (entry.testsReady && entry.testScript) return runRedVerification(run, entry, chatId);
  const { errorMessage, stopReason } = run.repliesIn(chatId).at(-1)?.messageData ?? {};
  // The user has stopped the agent and may go on with it. Otherwise it was reminded in vain, and no report will come.
  if (stopReason === "user_stop") entry.phase = "awaiting_generation_complete";
  else
    run.escalate(
      entry,
      `Discovery stopped without producing tests: ${errorMessage?.trim() || "the agent ended without its report."}`,
    );
}

async function runRedVerification(run: Run, entry: DagTaskEntry, chatId: string): Promise<void> {
  entry.phase = "red_verification";
  const result = await run.runTests(entry);
  if (typeof result === "string") return run.fail(entry, `RED verification error: ${result}`);
  entry.lastTestResult = result;
  const critical = entry.findings.filter(({ severity }) => severity === "critical");
  const next = afterRedCheck(result, entry.redVerificationAttempts, critical.length > 0);
  if (result.passed > 0) entry.redVerificationAttempts++;
  switch (next) {
    case "fail":
      return run.fail(entry, result.error ?? "");
    case "retryDiscovery":
      entry.phase = "discovery_in_progress";
      return run.send(
        chatId,
        buildRedFailureFeedbackMessage(result, entry.redVerificationAttempts, MOST_RED_RETRIES),
        "RED retry send failed",
      );
    case "revise":
      if (entry.refinementRounds >= MOST_REFINEMENTS)
        return run.escalate(
          entry,
          `Auto-escalated to human after ${entry.refinementRounds} refinement rounds (RED verification could not be resolved)`,
        );
      entry.failureReason = `RED verification failed after ${MOST_RED_RETRIES} retries: ${result.passed}/${result.total} tests still pass`;
      return spawnRevisionAgent(run, entry);
    case "pause": {
      const findings = critical.map(({ type, detail }) => `${type}: ${detail}`).join("; ");
      const message = `Paused: critical finding(s) reported during discovery: ${findings}`;
      entry.phase = "paused";
      entry.failureReason = message;
      entry.pauseInfo = { kind: "critical_finding", message, previousPhase: "implementation_ready" };
      return;
    }
    case "implement":
      return spawnImplementationChild(run, entry);
  }
}
