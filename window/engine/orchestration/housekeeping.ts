import type { AssistantMessageData } from "../../../contract";
import { getUsableInputWindow } from "../../catalogue";
import { chatStore, isAssistantMessage } from "../../chat";
import { runHousekeepingCompaction } from "../../context";
import { logChatDiagnostic } from "../../core";
import { getChatModel } from "../agents/chatModel";
import { failureText } from "../stream/readFailure";

/** The outcomes after which no summary is asked for any more, since there is nothing to gain. */
const SETTLED_GATES = ["nothing-new", "net-negative"];

const log = (text: string): void => logChatDiagnostic(`[pre-turn] ${text}`);

const latestReply = (chatId: string) =>
  chatStore.getState().getBranchMessages(chatId).findLast(isAssistantMessage);

/** Makes room in a long chat before its next turn. It never fails the turn. */
export async function runPreTurnContextHousekeeping(chatId: string, projectPath: string): Promise<void> {
  if (!chatStore.getState().getChatStateBySession(chatId)) return;
  chatStore.getState().resetContextCompacting(chatId);
  try {
    await compactWhenNeeded(chatId, projectPath);
  } catch (error) {
    log(`Housekeeping compaction failed (non-fatal): ${failureText(error, "unknown")}`);
  }
}

async function compactWhenNeeded(chatId: string, projectPath: string): Promise<void> {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  const latest = latestReply(chatId);
  if (!latest) return;
  const pendingReason = getChatStateBySession(chatId)?.compactionPendingReason;
  const model = getChatModel(chatId);
  const usableWindow = model ? getUsableInputWindow(model) : 0;
  const lastRoundPromptTokens =
    (latest.messageData as AssistantMessageData).usage?.lastRoundPromptTokens ?? 0;
  const isOverBudget = usableWindow > 0 && lastRoundPromptTokens > usableWindow;
  if (!pendingReason && !isOverBudget) return;
  const reason = [pendingReason, isOverBudget && "over-budget"].filter(Boolean).join("+");
  log(`housekeeping: reason=${reason} lastRoundPrompt=${lastRoundPromptTokens} usableWindow=${usableWindow}`);
  const { applied, gateStatus } = await runHousekeepingCompaction({
    sessionId: chatId,
    projectPath,
    label: "pre-turn",
    reason,
    preserveTailTurns: 2,
    targetMessageId: latest.id,
    lastRoundPromptTokens,
    usableWindow,
    forceMaxCover: Boolean(pendingReason),
  });
  if (pendingReason && (applied || SETTLED_GATES.includes(gateStatus ?? "")))
    updateChatState({ compactionPendingReason: null }, chatId);
}
