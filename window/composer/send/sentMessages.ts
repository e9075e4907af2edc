import { type ComposerDraft, holdDraft, promptInputStore } from "../../chat";
import type { ChatTurnReservation } from "../../context";
import type { Submission } from "./submission";

/** What makes up a message, without how it's to be run. */
export const draftOf = ({ input }: Pick<Submission, "input">): ComposerDraft => {
  const { text, images, attachments, fileMentionContexts, mcpResourceMentions, terminalCaptures } = input;
  return { text, images, attachments, fileMentionContexts, mcpResourceMentions, terminalCaptures };
};

/** The host keeps the message until it's in the chat, and the stored draft stays until the host has it. */
export function keepSent(submission: Submission, reservation: ChatTurnReservation | undefined): void {
  const { chatId, projectPath } = submission;
  if (!projectPath || !reservation) return;
  const draft = { ...draftOf(submission) };
  holdDraft(chatId, window.hostAPI.chatKeepSent(projectPath, chatId, reservation.token, draft));
}

/** For a message that is back in the composer, or that its user has withdrawn. */
export function dropSent(
  { chatId, projectPath }: Submission,
  reservation: ChatTurnReservation | undefined,
): void {
  if (projectPath && reservation)
    window.hostAPI.chatDropSent(projectPath, chatId, reservation.token).catch(() => {});
}

/** Gives the composer what was sent from a page that has gone since, before it got into the chat. */
export async function takeBackSent(chatId: string, projectPath: string | null): Promise<void> {
  if (!projectPath) return;
  const left = (await window.hostAPI.chatTakeSent(projectPath, chatId).catch(() => [])) as ComposerDraft[];
  const { getInput, giveBack } = promptInputStore.getState();
  for (const draft of left.reverse()) {
    // The stored draft may have outlived the page too.
    const isThere = draft.text !== "" && getInput(chatId).text.includes(draft.text);
    if (!isThere) giveBack(chatId, draft, projectPath);
  }
}
