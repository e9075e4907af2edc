/*
 * Summarises the older tool calls inside one assistant reply and stores the summary with that
 * reply. A gate first decides whether enough would be covered to be worth the cost. The summariser
 * then continues from the reply's previous summary or, if it has none, from the working rules of
 * other messages on the branch. The new summary is stored before its effect is measured, because
 * the estimate reads the chat from the store. If the estimate hasn't become smaller, the earlier
 * state is put back and the run counts as skipped.
 */
import type { IntraTurnSummary } from "../../../../contract";
import { type AssistantMessage, isAssistantMessage, useChatStore } from "../../../chat";
import { logChatDiagnostic } from "../../../core";
import { resolveIntraTurnCutIndex } from "../../budget/intraTurnCut";
import { selectTailFloorToolCallIds, tailFloorBudget } from "../../budget/tailFloor";
import { CompactionService } from "../CompactionService";
import { activeBranchMessages } from "../interTurn/compactableRange";
import { evaluateIntraTurnGate } from "../intraTurn/intraTurnGate";
import type {
  IntraTurnGateVerdict,
  IntraTurnOutcome,
  IntraTurnResult,
  IntraTurnRun,
  IntraTurnStart,
  IntraTurnSummaryText,
} from "../types";
import { latestWorkingRules, renderWorkingRules } from "../workingRules/workingRules";
import { chooseCoverFraction } from "./coverFraction";
import { estimateHistoryTokensForReclaim, messagesOfChat } from "./estimatePrompt";
import { whileCompacting, withReasonPrefix } from "./whileCompacting";

type Log = (text: string) => void;

/** The copy stays the same while the reply's own summary is replaced. */
const cloneIntraTurnSummary = (summary: IntraTurnSummary): IntraTurnSummary => structuredClone(summary);

/** Summarises the older part of one long reply, and removes the summary again if it saves nothing. */
export async function runIntraTurnCompaction(run: IntraTurnRun): Promise<IntraTurnOutcome> {
  const { sessionId, label, targetMessageId, logContext = "Intra-turn", reasonPrefix } = run;
  const log: Log = (text) => logChatDiagnostic(`[${label}] ${logContext}: ${text}`);
  const reason = (detail: string) => withReasonPrefix(reasonPrefix, detail);
  const message = useChatStore.getState().getMessage(sessionId, targetMessageId);
  if (!message || !isAssistantMessage(message)) {
    log("no assistant data — skipping");
    return { kind: "skipped", reason: reason("no assistant data"), gateStatus: "no-assistant-data" };
  }

  const { messageData: data } = message;
  // The fraction and the protected calls are worked out once and given to both the gate and the
  // summariser. If they differed, the gate would judge a different part than the one that gets
  // summarised.
  const coverFraction = chooseCoverFraction(run);
  const protectedToolCallIds = selectTailFloorToolCallIds(data, tailFloorBudget(run.usableWindow));
  const gate = evaluateIntraTurnGate(data, { coverFraction, protectedToolCallIds });
  const summary = data.intraTurnSummary;
  // This is logged before the verdict is acted on, so refused runs leave their numbers in the log
  // too.
  log(
    `existingSummary=${Boolean(summary)} ${countsOf(gate, summary)} cutSegmentIndex=${gate.cutSegmentIndex} coverFraction=${coverFraction.toFixed(3)} tailFloor=${protectedToolCallIds.size}`,
  );
  if (gate.status !== "ok") {
    const detail = describeRefusal(gate, summary);
    log(`${detail} — skipping`);
    // The count stays undefined for a reply without tool content, while the other refusals report
    // what would have been covered.
    const coveredCount = gate.status === "no-tool-content" ? undefined : gate.covered.length;
    return { kind: "skipped", reason: reason(detail), gateStatus: gate.status, coveredCount };
  }

  const start = beginSummary(run, message, log);
  const result = await summarize(run, { ...start, coverFraction, protectedToolCallIds });
  // Nothing has been stored yet, so after a failure or a stop the reply still has its earlier
  // summary.
  if (!result.success) {
    log(`failed: ${result.error}`);
    return { kind: "failed", reason: reason(result.error), coveredCount: gate.covered.length };
  }
  return keepIfSmaller(run, result, summary, gate, log);
}

const countsOf = (gate: IntraTurnGateVerdict, summary: IntraTurnSummary | undefined): string =>
  `priorCovered=${summary?.coveredToolCallIds.length ?? 0} covered=${gate.covered.length} newlyCovered=${gate.newlyCoveredCount} newlyCoveredSize=${Math.round(gate.newlyCoveredSize)} coveredSize=${Math.round(gate.coveredSize)}`;

/**
 * Puts the gate's refusal into words for the log and the outcome. The default case compares sizes:
 * the size to judge didn't exceed the estimated cost of a summary.
 */
function describeRefusal(gate: IntraTurnGateVerdict, summary: IntraTurnSummary | undefined): string {
  const { covered, newlyCoveredSize, sizeToJudge, summaryCostFloor } = gate;
  switch (gate.status) {
    case "no-tool-content":
      return "no tool content to cover";
    case "nothing-new":
      return `rolling noop newlyCovered=0 priorCovered=${summary?.coveredToolCallIds.length ?? 0}`;
    case "trivial":
      return `covered=${covered.length} trivial`;
    default:
      return `newlyCoveredSize=${newlyCoveredSize} sizeToJudge=${sizeToJudge} <= summaryCostFloor=${summaryCostFloor}`;
  }
}

/** Begins with the reply's previous summary, or else with the rules in the chat's other summaries. */
function beginSummary(run: IntraTurnRun, message: AssistantMessage, log: Log): IntraTurnStart {
  const { sessionId, projectPath, branchSelections = {} } = run;
  const summary = message.messageData.intraTurnSummary;
  // The previous text, its condensed transcript and its cut go along, so that the new summary can
  // build on them. The branch's rules aren't looked up in this case.
  if (summary)
    return {
      message,
      projectPath,
      priorSummaryText: summary.text,
      priorCondensedTranscript: summary.condensedTranscript,
      priorCutSegmentIndex: resolveIntraTurnCutIndex(message.messageData, summary),
    };
  // Only messages on the selected branch count, so rules from a version that isn't shown don't get
  // in. The reply itself is left out.
  const others = activeBranchMessages(messagesOfChat(sessionId), branchSelections).filter(
    ({ id }) => id !== message.id,
  );
  const rules = latestWorkingRules(others);
  if (rules.length > 0) log(`continuing ${rules.length} working rules from the branch`);
  return { message, projectPath, seedWorkingRulesText: renderWorkingRules(rules) };
}

/**
 * Runs the summariser under the signal from whileCompacting. If that was aborted, even a finished
 * summary is replaced by the error "stopped".
 */
const summarize = (run: IntraTurnRun, start: IntraTurnStart): Promise<IntraTurnResult> =>
  whileCompacting(run.sessionId, async (signal) => {
    const { sessionId, compactionPreset: compactionModelPreset } = run;
    const summary = await CompactionService.compactIntraTurn({
      ...start,
      sessionId,
      compactionModelPreset,
      signal,
    });
    return signal.aborted ? { success: false, error: "stopped" } : summary;
  });

/** Stores the summary, measures the prompt, and restores the previous state if the prompt hasn't become smaller. */
async function keepIfSmaller(
  run: IntraTurnRun,
  result: IntraTurnSummaryText,
  earlier: IntraTurnSummary | undefined,
  gate: IntraTurnGateVerdict,
  log: Log,
): Promise<IntraTurnOutcome> {
  const { sessionId, targetMessageId } = run;
  const { setIntraTurnSummary } = useChatStore.getState();
  // Each call builds the history anew from the store, so the same function gives the size before
  // and after. It gives null if the estimate fails.
  const measure = () =>
    estimateHistoryTokensForReclaim({ ...run, activeAssistantMessageId: targetMessageId });
  // If the reply had no summary before, null is what removes the new one again.
  const restored = earlier ? cloneIntraTurnSummary(earlier) : null;

  // This has to run while the earlier summary is still in place. The gain is thus measured against
  // the prompt as it was, not against the reply without any summary.
  const beforeTokens = await measure();
  const { text, coveredToolCallIds, cutSegmentIndex, cutTextSegmentCount, condensedTranscript } = result;
  await setIntraTurnSummary(sessionId, targetMessageId, {
    text,
    coveredToolCallIds,
    cutSegmentIndex,
    cutTextSegmentCount,
    condensedTranscript,
    createdAt: new Date().toISOString(),
  });
  const afterTokens = await measure();
  const isKnown = beforeTokens !== null && afterTokens !== null;
  const coveredCount = coveredToolCallIds.length;
  // An equal size counts as no gain: with 9000 before, 9000 after is undone and 8999 is kept. If
  // either estimate is missing, there's nothing to compare and the new summary stays.
  if (isKnown && afterTokens >= beforeTokens) {
    await setIntraTurnSummary(sessionId, targetMessageId, restored);
    const detail = `net-negative before=${beforeTokens} after=${afterTokens}`;
    log(`${detail} — restored prior summary`);
    return {
      kind: "skipped",
      reason: withReasonPrefix(run.reasonPrefix, detail),
      gateStatus: "net-negative",
      coveredCount,
    };
  }
  // With 12000 before and 9000 after, 3000 tokens are saved and the ratio is 0.75. If an estimate
  // is missing, both are 0, so a 0 here can also mean "unknown". The null in beforeTokens or
  // afterTokens tells the two apart.
  const tokensSaved = isKnown ? beforeTokens - afterTokens : 0;
  log(`succeeded (covered=${coveredCount} tokensSaved=${Math.round(tokensSaved)})`);
  return {
    kind: "applied",
    coveredCount,
    tokensSaved,
    compressionRatio: beforeTokens && afterTokens !== null ? afterTokens / beforeTokens : 0,
    coveredSize: gate.coveredSize,
    beforeTokens,
    afterTokens,
  };
}
