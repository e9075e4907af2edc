/*
 * Prepares what a turn starts with: the prompt is built, the preset is read, and for a local model
 * the estimated prompt size is compared with the usable window. If it is too long, a housekeeping
 * compaction aimed at the newest earlier reply runs. A missing preset throws, while a failed
 * compaction is only logged and the first prompt is kept.
 */
import type { AssistantMessageData, ModelPreset, ProviderMessage } from "../../../contract";
import { getUsableInputWindow, isLocalPreset } from "../../catalogue";
import { chatStore, isCompactMessage } from "../../chat";
import { estimateMessagesTokens, runHousekeepingCompaction } from "../../context";
import { logChatDiagnostic } from "../../core";
import { failureText } from "../stream/readFailure";
import type { TurnOpening } from "./turnCall";
import type { LoopConfig, LoopRequest } from "./types";

/** Chooses the model and builds the first request's messages, shortened where that has to be done here. */
export async function prepareOpening(config: LoopConfig, request: LoopRequest): Promise<TurnOpening> {
  const messages = await config.promptBuilder(request);
  const preset = config.getModelPreset();
  if (!preset) throw new Error(`[${config.name}] No model preset configured`);
  const isShortened = await shortenForLocalModel(config, request, preset, messages);
  // The messages built above still hold the chat as it was, so an applied compaction shows only in
  // a second build.
  return { preset, messages: isShortened ? await config.promptBuilder(request) : messages };
}

/** A model on this machine may cut a long prompt without a word, so it never gets one. */
async function shortenForLocalModel(
  { name, projectDir }: LoopConfig,
  { sessionId, messageId }: LoopRequest,
  preset: ModelPreset,
  messages: ProviderMessage[],
): Promise<boolean> {
  const usableWindow = getUsableInputWindow(preset);
  if (usableWindow <= 0 || !isLocalPreset(preset, [])) return false;
  const estimate = estimateMessagesTokens(messages);
  // A prompt that just fits passes: with a window of 8000, an estimate of 8000 goes out as it is,
  // and 8001 is compacted.
  if (estimate <= usableWindow) return false;
  const log = (text: string) => logChatDiagnostic(`[${name}] Pre-dispatch: ${text}`);
  log(`localEst=${estimate} exceeds usableWindow=${usableWindow} — running housekeeping compaction`);
  const target = findEarlierReply(sessionId, messageId);
  if (!target) return false;
  try {
    const { applied } = await runHousekeepingCompaction({
      sessionId,
      projectPath: projectDir,
      label: name,
      reason: "pre-dispatch-oversize",
      preserveTailTurns: 2,
      targetMessageId: target,
      lastRoundPromptTokens: estimate,
      usableWindow,
      forceMaxCover: true,
    });
    // A compaction that an earlier turn asked for is settled by this one, so the request for it is
    // cleared.
    if (applied) chatStore.getState().updateChatState({ compactionPendingReason: null }, sessionId);
    return applied;
  } catch (error) {
    log(`compaction failed (non-fatal): ${failureText(error, "unknown")}`);
    return false;
  }
}

/**
 * Searches from the newest message back, passing over the reply that this turn writes and replies
 * without any content.
 */
const findEarlierReply = (chatId: string, replyId: string): string | undefined =>
  chatStore
    .getState()
    .getBranchMessages(chatId)
    .findLast(
      (message) =>
        !message.isUser &&
        !isCompactMessage(message) &&
        message.id !== replyId &&
        (message.messageData as AssistantMessageData).responseContent.length > 0,
    )?.id;
