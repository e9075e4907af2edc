/*
 * Clears the chat's compacting state before a turn, then compares the prompt size of the last
 * round in its latest reply with the window that its model can use. A prompt larger than that
 * window leads to a compaction, and the turn waits for it through the returned promise.
 */
import type { AssistantMessageData } from "../../../contract";
import { getUsableInputWindow } from "../../catalogue";
import { chatStore, isAssistantMessage } from "../../chat";
import { runHousekeepingCompaction } from "../../context";
import { logChatDiagnostic } from "../../core";
import { getChatModel } from "../agents/chatModel";
import { failureText } from "../stream/readFailure";

const log = (text: string): void => logChatDiagnostic(`[pre-turn] ${text}`);

const latestReply = (chatId: string) =>
  chatStore.getState().getBranchMessages(chatId).findLast(isAssistantMessage);

/** Summarises a chat that is too long for its model before the next turn. An error here doesn't fail the turn. */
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
  const latest = latestReply(chatId);
  if (!latest) return;
  const model = getChatModel(chatId);
  const usableWindow = model ? getUsableInputWindow(model) : 0;
  const lastRoundPromptTokens =
    (latest.messageData as AssistantMessageData).usage?.lastRoundPromptTokens ?? 0;
  // A chat without a model has a window of 0 here, and a reply without usage counts as 0 tokens,
  // so neither is compacted. With a usable window of 80,000, a prompt of 80,000 tokens still
  // passes and one of 80,001 is compacted.
  if (usableWindow <= 0 || lastRoundPromptTokens <= usableWindow) return;
  log(`housekeeping: lastRoundPrompt=${lastRoundPromptTokens} usableWindow=${usableWindow}`);
  await runHousekeepingCompaction({
    sessionId: chatId,
    projectPath,
    label: "pre-turn",
    reason: "over-budget",
    preserveTailTurns: 2,
    targetMessageId: latest.id,
    lastRoundPromptTokens,
    usableWindow,
  });
}
