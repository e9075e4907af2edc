import { lastReplyOf } from "../../../contract";
import { ReviewSession } from "./ReviewSession";
import { rememberUndo } from "./rememberUndo";

const sessions = new Map<string, { session: ReviewSession; forgetUndo(): void }>();

/** The window's one review of the chat. */
export function getReviewSession(chatId: string): ReviewSession {
  const known = sessions.get(chatId);
  if (known) return known.session;
  const session = new ReviewSession(chatId);
  sessions.set(chatId, { session, forgetUndo: rememberUndo(session) });
  return session;
}

/** The chat's review, if it was reviewed before. */
export const findReviewSession = (chatId: string): ReviewSession | undefined => sessions.get(chatId)?.session;

/** Ends the chat's review, and that of its last reply. */
export function disposeReviewSession(chatId: string): void {
  for (const id of [chatId, lastReplyOf(chatId)]) {
    const known = sessions.get(id);
    known?.session.dispose();
    known?.forgetUndo();
    sessions.delete(id);
  }
}
