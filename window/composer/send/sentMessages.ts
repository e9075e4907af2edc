import { type ComposerDraft, holdDraft, promptInputStore, readDraft } from "../../chat";
import type { ChatTurnReservation } from "../../context";
import type { Submission } from "./submission";

/** What makes up a message, without how it's to be run. */
export const draftOf = ({ input }: Pick<Submission, "input">): ComposerDraft => {
  const { text, images, attachments, fileMentionContexts, mcpResourceMentions, terminalCaptures } = input;
  return { text, images, attachments, fileMentionContexts, mcpResourceMentions, terminalCaptures };
};

/** The host keeps the message until it's in the chat, and the stored draft stays until the host has it. */
export function keepSent(submission: Submission, reservation: ChatTurnReservation | undefined): void {
  const { chatId, projectPath, input } = submission;
  if (!projectPath || !reservation) return;
  const draft = { ...draftOf(submission) };
  const { token: id } = reservation;
  const kept = window.hostAPI.chatKeepSent(projectPath, chatId, id, draft);
  holdDraft(projectPath, chatId, { ...draft, editorStateJSON: input.editorStateJSON, id }, kept);
}

/** For a message that is back in the composer, or that its user has withdrawn. */
export function dropSent(
  { chatId, projectPath }: Submission,
  reservation: ChatTurnReservation | undefined,
): void {
  if (projectPath && reservation)
    window.hostAPI.chatDropSent(projectPath, chatId, reservation.token).catch(() => {});
}

/**
 * Gives the composer what was sent from a page that has gone since, before it got into the chat. The other way
 * round, the draft of a message that is in the chat goes: it can outlive a browser that ends at once.
 */
export async function takeBackSent(chatId: string, projectPath: string | null): Promise<void> {
  if (!projectPath) return;
  const { id, text = "" } = readDraft(projectPath, chatId);
  const { isSent, drafts } = await window.hostAPI.chatTakeSent(projectPath, chatId, id);
  const { getInput, discard, giveBack } = promptInputStore.getState();
  const isBack = isSent || drafts.some((one) => one.id === id);
  if (isBack && getInput(chatId).text === text) discard(chatId);
  for (const { draft } of drafts.reverse()) giveBack(chatId, draft as ComposerDraft, projectPath);
}
