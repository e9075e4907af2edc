/*
 * Compacts a chat on request: it picks a target from the stored messages and branch selections,
 * runs the matching compaction and passes the outcome to report, which stays silent on success.
 * The chat's isCompacting flag spans the run, and the finally block clears it whether the run
 * succeeds or throws.
 */
import { chatStore } from "../../chat";
import {
  resolveCompactionModelPreset,
  resolveCompactTarget,
  runInterTurnCompaction,
  runIntraTurnCompaction,
} from "../../context";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { changeComposer, getComposerState, showComposerError } from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";

const LABEL = "Summarization";

/** Summarizes the chat at the user's request, so that its next prompt is shorter. Errors appear above the composer. */
export async function compactChatHistory(chatId: string): Promise<void> {
  const { getChatStateBySession, getSessionProject, _messagesBySession } = chatStore.getState();
  const { isGenerating, branchSelections = {} } = getChatStateBySession(chatId) ?? {};
  const projectPath = getSessionProject(chatId);
  const compactionPreset = resolveCompactionModelPreset(chatId);
  // Nothing is awaited between this check and setting the flag below, so two requests in quick
  // succession can't both get through.
  if (getComposerState(chatId).isCompacting || isGenerating || !projectPath || !compactionPreset) return;
  const target = resolveCompactTarget(_messagesBySession.get(chatId) ?? [], branchSelections);
  const run = { sessionId: chatId, projectPath, label: LABEL, branchSelections, compactionPreset };

  changeComposer(chatId, { isCompacting: true });
  try {
    // A target of any other kind runs nothing and reports nothing.
    if (target.kind === "inter-turn")
      report(chatId, await runInterTurnCompaction({ ...run, preserveTailTurns: 1 }));
    else if (target.kind === "intra-turn")
      report(chatId, await runIntraTurnCompaction({ ...run, targetMessageId: target.messageId }));
  } catch (failure) {
    report(chatId, { kind: "failed", reason: describeError(failure) });
  } finally {
    changeComposer(chatId, { isCompacting: false });
  }
}

function report(chatId: string, outcome: { kind: "applied" | "skipped" | "failed"; reason?: string }): void {
  if (outcome.kind === "applied") return;
  logger.error(LogCategory.CHAT, `[${LABEL}] Failed: ${outcome.reason}`);
  // A summary that would save nothing has a reason for the log only.
  const error = outcome.kind === "failed" && outcome.reason;
  // A skipped outcome makes error false and a failure with an empty reason makes it "", so both
  // show the general text without a reason.
  showComposerError(
    chatId,
    error ? i18n.t("chat:input.summarize.failedWithError", { error }) : i18n.t("chat:input.summarize.failed"),
  );
}
