import { ReviewSession } from "./ReviewSession";

const sessions = new Map<string, ReviewSession>();

/** The window's one review of the chat. */
export function getReviewSession(chatId: string): ReviewSession {
  const session = sessions.get(chatId) ?? new ReviewSession(chatId);
  sessions.set(chatId, session);
  return session;
}

/** Only when the chat was reviewed before. */
export const findReviewSession = (chatId: string): ReviewSession | undefined => sessions.get(chatId);

export function disposeReviewSession(chatId: string): void {
  sessions.get(chatId)?.dispose();
  sessions.delete(chatId);
}
