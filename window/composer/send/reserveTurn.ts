import { type ChatTurnReservation, createChatTurnReservation, queuedDrafts } from "../../context";
import { findOwnCommand } from "./runCommandHere";
import { draftOf } from "./sentMessages";
import { hasContent, type Submission } from "./submission";

/**
 * Takes a place in the chat's queue before anything else, so that messages keep the order in which they were
 * sent. While it waits there, the composer's dock shows it and the user can have it back.
 */
export function reserveTurn(submission: Submission): ChatTurnReservation | undefined {
  const { chatId, projectPath, sentAs, input, commands } = submission;
  if (findOwnCommand(input.text, commands) || !projectPath || !hasContent(input)) return undefined;

  const queued = { chatId, draft: draftOf(submission) };
  const { prepareChatTurn, releaseChatTurn } = window.hostAPI;
  return createChatTurnReservation(
    {
      chatId,
      token: sentAs[0],
      cwd: projectPath,
      prompt: input.text,
      sentByUser: true,
    },
    {
      releaseChatTurn,
      prepareChatTurn: (reservation) => {
        const { token } = reservation;
        queuedDrafts.set(token, queued);
        return prepareChatTurn(reservation).finally(() => {
          if (queuedDrafts.get(token) === queued) queuedDrafts.delete(token);
        });
      },
    },
  );
}
