/*
 * Picks the range of older messages that can be summarised, has it summarised, and adds the result
 * to the chat as a compact message. If there's no such range, it returns "skipped" before any
 * summary is requested. The store is written only after a successful summary.
 */
import { useChatStore } from "../../../chat";
import { CompactionService } from "../CompactionService";
import type { InterTurnOutcome, InterTurnRun } from "../types";
import { messagesOfChat } from "./estimatePrompt";
import { whileCompacting, withReasonPrefix } from "./whileCompacting";

/**
 * Replaces older turns with a summary. Rejects if the chat has changed meanwhile, since the host then refuses
 * the summary. The chat can go on without one.
 */
export async function runInterTurnCompaction(run: InterTurnRun): Promise<InterTurnOutcome> {
  const { sessionId, projectPath = "", branchSelections = {}, compactionPreset, reasonPrefix } = run;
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
  // The revision is read before the long wait and handed over with the summary. Read afterwards,
  // it would already include changes made meanwhile, and they couldn't be noticed.
  const revision = getChatStateBySession(sessionId)?.historyRevision;
  const result = await whileCompacting(sessionId, async (signal) => {
    const summary = await CompactionService.compact({
      sessionId,
      projectPath,
      messages,
      branchSelections,
      compactionModelPreset: compactionPreset,
      signal,
    });
    // A summary that arrives after a stop is discarded and reported as a failure, so it never
    // reaches the chat.
    return signal.aborted ? { success: false as const, error: "stopped" } : summary;
  });
  if (!result.success) return { kind: "failed", reason: withReasonPrefix(reasonPrefix, result.error) };
  await addCompactMessage(sessionId, result.compactMessage, revision);
  const { tokensSaved, compressionRatio } = result.metrics;
  // The count comes from the range recorded in the compact message, not from the list that was
  // sent.
  const coveredCount = result.compactMessage.messageData.compactedRange.messageCount;
  return { kind: "applied", coveredCount, tokensSaved, compressionRatio };
}
