import type { AssistantMessageData, ChatMessage } from "../../../contract";
import { isAssistantMessage, isCompactMessage } from "../../chat";
import { estimateTokensForProvider, mapInSlices, PromptBuilder } from "../../context";
import { isPositiveTokenCount } from "./tokenBreakdown";

export interface CacheStats {
  cachedTokens: number;
  promptTokens: number;
  hitRatePct: number;
}

export interface HistoryMeasure {
  /** the size of the last prompt as the provider reported it, or null if it reported none since the last summary */
  reportedTokens: number | null;
  /** used if nothing was reported: an estimate from the length of the text */
  estimatedTokens: number;
  cacheStats: CacheStats | null;
}

export const NO_HISTORY: HistoryMeasure = { reportedTokens: null, estimatedTokens: 0, cacheStats: null };

interface MeasuredChat {
  chatId: string;
  messages: readonly ChatMessage[];
  branchSelections: Readonly<Record<string, string>>;
  isGenerating: boolean;
  /** the provider's count is known from elsewhere, so no estimate is needed */
  isSizeKnown: boolean;
  providerName: string | undefined;
}

/** The tokens of the conversation in the next prompt, counted in short steps so that typing stays smooth. */
export async function measureHistory(chat: MeasuredChat): Promise<HistoryMeasure> {
  const { chatId, messages, branchSelections, isGenerating, providerName } = chat;
  const history = PromptBuilder.getEffectiveChatHistoryForTokenCounting(messages, branchSelections);
  const replies = repliesSinceSummary(history);
  const reportedTokens = replies.map(reportedPromptTokens).find(isPositiveTokenCount) ?? null;
  const cacheStats = replies.map(cacheStatsOf).find(Boolean) ?? null;
  if (reportedTokens !== null || chat.isSizeKnown) return { reportedTokens, estimatedTokens: 0, cacheStats };

  const newestId = history.findLast(isAssistantMessage)?.id;
  const textOf = PromptBuilder.createEstimator(history, branchSelections, {
    activeAssistantMessageId: isGenerating ? newestId : undefined,
    chatId,
  });
  const texts = await mapInSlices(history, textOf);
  return {
    reportedTokens,
    estimatedTokens: estimateTokensForProvider(texts.join("\n\n"), providerName),
    cacheStats,
  };
}

/** The replies since the last summary, newest first. */
function repliesSinceSummary(history: readonly ChatMessage[]): AssistantMessageData[] {
  const summary = history.findLastIndex(isCompactMessage);
  return history
    .slice(summary + 1)
    .filter(isAssistantMessage)
    .map(({ messageData }) => messageData)
    .reverse();
}

const reportedPromptTokens = ({ usage }: AssistantMessageData): number | undefined =>
  Number.isFinite(usage?.lastRoundCompletionTokens) ? usage?.lastRoundPromptTokens : undefined;

function cacheStatsOf({ cacheMetrics }: AssistantMessageData): CacheStats | null {
  const { lastRoundCachedTokens: cachedTokens, lastRoundTotalInputTokens: promptTokens } = cacheMetrics ?? {};
  if (!Number.isFinite(cachedTokens) || !isPositiveTokenCount(promptTokens)) return null;
  return {
    cachedTokens: Number(cachedTokens),
    promptTokens,
    hitRatePct: (Number(cachedTokens) / promptTokens) * 100,
  };
}
