import { useChatStore } from "../../../chat";

export const DEFAULT_TRANSCRIPT_CHAR_BUDGET = 4096;

const isBudget = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0;

/** How much room the lines about old tool calls get under a summary: the first budget that is one. */
export function resolveTranscriptCharBudget(primary: unknown, fallback?: unknown): number {
  const given = [primary, fallback].find(isBudget);
  return given === undefined ? DEFAULT_TRANSCRIPT_CHAR_BUDGET : Math.floor(given);
}

/** The chat's own budget, if it has one. */
export const transcriptBudgetOfChat = (chatId: string | null | undefined): number | undefined =>
  chatId ? useChatStore.getState().getChatStateBySession(chatId)?.compactTranscriptMaxEntries : undefined;
