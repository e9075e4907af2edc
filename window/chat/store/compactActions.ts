import type { ChatMessage, IntraTurnSummary, MessageSummary } from "../../../contract";

export interface CompactActions {
  addCompactMessage(chatId: string, node: ChatMessage, expectedRevision?: number): Promise<void>;
  setCompactTranscriptMaxEntries(chatId: string, value: number): Promise<void>;
  setIntraTurnSummary(chatId: string, messageId: string, summary: IntraTurnSummary | null): Promise<void>;
  updateMessageSummary(chatId: string, messageId: string, summary: MessageSummary): Promise<void>;
}
