/*
 * Hands the compaction of a chat's earlier turns to runInterTurnCompaction, with a hook that
 * evicts tool results from the replies the summary leaves out. Only an applied compaction counts
 * as a gain; after any other outcome the ladder moves on to its next action.
 */
import type { ChatMessage } from "../../../../contract";
import { chatStore, isCompactMessage } from "../../../chat";
import { resolveCompactionModelPreset, runInterTurnCompaction } from "../../../context";
import type { TurnCall } from "../turnCall";
import { tailFloorOf } from "./evictToolResults";

/** Puts a summary in the place of the chat's earlier turns. */
export async function compactBetweenTurns(call: TurnCall): Promise<boolean> {
  const { chatId, config } = call;
  const compactionPreset = resolveCompactionModelPreset(chatId);
  if (!compactionPreset) return false;
  const outcome = await runInterTurnCompaction({
    sessionId: chatId,
    projectPath: config.projectDir,
    label: config.name,
    branchSelections: chatStore.getState().getBranchSelections(chatId),
    compactionPreset,
    preserveTailTurns: 1,
    beforeCompact: ({ messages }) => evictOutside(call, messages),
  });
  if (outcome.kind !== "applied") call.log(`Inter-turn compaction ${outcome.kind}: ${outcome.reason}`);
  return outcome.kind === "applied";
}

/** Evicts the old tool results of the replies that the summary doesn't cover. */
async function evictOutside(call: TurnCall, summarized: readonly ChatMessage[]): Promise<void> {
  const { getBranchMessages, evictOldestToolResults } = chatStore.getState();
  const covered = new Set(summarized.map(({ id }) => id));
  for (const message of getBranchMessages(call.chatId)) {
    // Covered replies give way to the summary, so evicting their results would gain nothing.
    if (message.isUser || isCompactMessage(message) || covered.has(message.id)) continue;
    // The running reply keeps its newest results, which the model still works with; the other
    // replies get no floor.
    const tailFloor = message.id === call.replyId ? tailFloorOf(call) : undefined;
    await evictOldestToolResults(call.chatId, message.id, { fraction: 1, tailFloor });
  }
}
