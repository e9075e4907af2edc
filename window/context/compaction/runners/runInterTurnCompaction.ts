import { useChatStore } from "../../../chat";
import { logChatDiagnostic } from "../../../core";
import { CompactionService } from "../CompactionService";
import type { InterTurnOutcome, InterTurnRun } from "../types";
import { messagesOfChat } from "./estimatePrompt";
import { whileCompacting, withReasonPrefix } from "./whileCompacting";

/**
 * Replaces older turns with a summary. Rejects if the chat has changed meanwhile, since the host then refuses
 * the summary. The chat can go on without one.
 */
export async function runInterTurnCompaction(run: InterTurnRun): Promise<InterTurnOutcome> {
  const { sessionId, projectPath = "", label, branchSelections = {}, compactionPreset, reasonPrefix } = run;
  const answer = CompactionService.getCompactableRangeDetailed(
    messagesOfChat(sessionId),
    branchSelections,
    run,
  );
  if (answer.status !== "ok")
    return {
      kind: "skipped",
      reason: withReasonPrefix(reasonPrefix, answer.status),
      status: answer.status,
    };
  const { messages } = answer.range;

  const { getChatStateBySession, addCompactMessage } = useChatStore.getState();
  const revision = getChatStateBySession(sessionId)?.historyRevision;
  const { bySummarizer, isStopped } = await whileCompacting(sessionId, async (signal) => ({
    bySummarizer: await CompactionService.compact({
      sessionId,
      projectPath,
      messages,
      branchSelections,
      compactionModelPreset: compactionPreset,
      signal,
    }),
    isStopped: signal.aborted,
  }));
  if (isStopped) return { kind: "failed", reason: withReasonPrefix(reasonPrefix, "stopped") };
  const result = bySummarizer.success
    ? bySummarizer
    : CompactionService.buildMechanicalCompact({ messages, branchSelections });
  if (!result.success) {
    const error = bySummarizer.success ? "" : bySummarizer.error;
    return { kind: "failed", reason: withReasonPrefix(reasonPrefix, error || "no compact message") };
  }
  await addCompactMessage(sessionId, result.compactMessage, revision);
  const mechanical = !bySummarizer.success;
  if (mechanical)
    logChatDiagnostic(`[${label}] Inter-turn compaction: LLM failed — applied mechanical fallback`);
  const { tokensSaved, compressionRatio } = result.metrics;
  const coveredCount = result.compactMessage.messageData.compactedRange.messageCount;
  return { kind: "applied", coveredCount, tokensSaved, compressionRatio, mechanical };
}
