/*
 * Frees room inside the reply that is still being written: its tool results are evicted first,
 * then its older part is summarized.
 */
import { getLastRoundPromptTokens, getUsableInputWindow } from "../../../catalogue";
import { chatStore } from "../../../chat";
import { resolveCompactionModelPreset, runIntraTurnCompaction } from "../../../context";
import { getLiveDispatchPreset } from "../livePreset";
import type { TurnCall } from "../turnCall";
import { evictOldestFraction } from "./evictToolResults";

/** Puts a summary in the place of the running reply's older part. */
export async function compactRunningTurn(call: TurnCall): Promise<boolean> {
  const { chatId, config, replyId, result } = call;
  const compactionPreset = resolveCompactionModelPreset(chatId);
  // Leaves before the eviction, so without a preset the reply stays as it was.
  if (!compactionPreset) return false;
  const hasEvicted = await evictOldestFraction(call, 1);
  const outcome = await runIntraTurnCompaction({
    sessionId: chatId,
    projectPath: config.projectDir,
    label: config.name,
    targetMessageId: replyId,
    branchSelections: chatStore.getState().getBranchSelections(chatId),
    compactionPreset,
    logContext: "Action 4",
    lastRoundPromptTokens: result && getLastRoundPromptTokens(result),
    usableWindow: getUsableInputWindow(getLiveDispatchPreset(call)),
  });
  if (outcome.kind === "failed") call.log(`Intra-turn compaction failed: ${outcome.reason}`);
  // An eviction alone counts as a gain, so the request is worth sending again even when the
  // summary failed.
  return hasEvicted || outcome.kind === "applied";
}
