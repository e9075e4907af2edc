/*
 * Tries to shorten a chat in two steps: first its older turns and then, only if those offered
 * nothing to summarise, a single reply. Both steps share the model preset, the branch selections
 * and the reason prefix. A failure in the first step ends the attempt without trying the second.
 */
import { useChatStore } from "../../../chat";
import { logChatDiagnostic } from "../../../core";
import { resolveCompactionModelPreset } from "../summarizer/chooseCompactionModel";
import type { HousekeepingOutcome, HousekeepingRun } from "../types";
import { runInterTurnCompaction } from "./runInterTurnCompaction";
import { runIntraTurnCompaction } from "./runIntraTurnCompaction";

/** Shortens a chat before a turn, by summarising older turns or otherwise a part of one long reply. */
export async function runHousekeepingCompaction(run: HousekeepingRun): Promise<HousekeepingOutcome> {
  const { sessionId, projectPath = "", label, reason, preserveTailTurns = 1 } = run;
  const log = (text: string) => logChatDiagnostic(`[${label}] ${text}`);
  const compactionPreset = resolveCompactionModelPreset(sessionId);
  const state = useChatStore.getState().getChatStateBySession(sessionId);
  if (!compactionPreset || !state) {
    log("Skipping housekeeping compaction — no compaction preset or chat state");
    return { applied: false };
  }
  const { branchSelections } = state;
  const common = { sessionId, projectPath, label, branchSelections, compactionPreset, reasonPrefix: reason };
  // A rejection isn't caught here, so it reaches the caller instead of becoming a failed outcome.
  const older = await runInterTurnCompaction({ ...common, preserveTailTurns });
  if (older.kind === "failed") {
    log("Housekeeping compaction did not produce a compact message");
    return { applied: false };
  }
  if (older.kind === "applied") {
    log("Housekeeping compaction succeeded");
    return { applied: true };
  }
  // Only "skipped" is left at this point, so the status tells why there was no range.
  const why = older.status === "nothing-new" ? "nothing new" : "no compactable range";
  log(`Housekeeping compaction: ${why} (inter-turn) — trying intra-turn`);
  const { targetMessageId, lastRoundPromptTokens, usableWindow } = run;
  const reply = await runIntraTurnCompaction({
    ...common,
    targetMessageId,
    lastRoundPromptTokens,
    usableWindow,
    logContext: "Housekeeping intra-turn",
  });
  // The gate's status is passed on only for a skip. A failed second step gives just applied:
  // false, since spreading false adds nothing.
  return {
    applied: reply.kind === "applied",
    ...(reply.kind === "skipped" && { gateStatus: reply.gateStatus }),
  };
}
