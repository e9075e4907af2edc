import { type ChatTurnReservation, createChatTurnReservation, sentMessages } from "../../context";
import { findOwnCommand } from "./runCommandHere";
import { hasContent, type Submission } from "./submission";

/**
 * Reserves a place in the chat's queue before anything else, so that messages keep their order. While a
 * message waits, the dock above the composer shows it and the user can take it back.
 */
export function reserveTurn(submission: Submission): ChatTurnReservation | undefined {
  const { chatId, projectPath, messageId, input, commands } = submission;
  if (findOwnCommand(input.text, commands) || !projectPath || !hasContent(input)) return undefined;

  const message = { chatId };
  const { prepareChatTurn, releaseChatTurn } = window.hostAPI;
  const files = input.attachments.map(({ name }) => name);
  return createChatTurnReservation(
    { chatId, token: messageId, cwd: projectPath, prompt: input.text, files, sentByUser: true },
    {
      releaseChatTurn,
      prepareChatTurn: (reservation) => {
        sentMessages.set(messageId, message);
        return prepareChatTurn(reservation).finally(() => {
          if (sentMessages.get(messageId) === message) sentMessages.delete(messageId);
        });
      },
    },
  );
}
