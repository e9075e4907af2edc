import { type ComposerDraft, holdDraft, promptInputStore } from "../../chat";
import { type ChatTurnReservation, useRemoteSessionStore } from "../../context";
import type { Submission } from "./submission";

/** What makes up a message, without how it's to be run. */
export const draftOf = ({ input }: Pick<Submission, "input">): ComposerDraft => {
  const { text, images, attachments, fileMentionContexts, mcpResourceMentions, terminalCaptures } = input;
  return { text, images, attachments, fileMentionContexts, mcpResourceMentions, terminalCaptures };
};

/** The host keeps the message until it's in the chat, and the stored draft stays until the host has it. */
export function keepSent(submission: Submission, reservation: ChatTurnReservation | undefined): void {
  const { chatId, projectPath, input, sentAs: ids } = submission;
  if (!projectPath || !reservation) return;
  const draft = { ...draftOf(submission) };
  const kept = window.hostAPI.chatKeepSent(projectPath, chatId, ids[0], draft);
  holdDraft(projectPath, chatId, { ...draft, editorStateJSON: input.editorStateJSON, ids }, kept);
}

const returning: Submission[] = [];

/** Puts a message back into its composer that couldn't be sent. */
export function giveBackSent(submission: Submission): void {
  returning.push(submission);
  // When the host ends, all that wait come back at once, and each goes before what stands there.
  if (returning.length === 1) setTimeout(() => returning.splice(0).reverse().forEach(giveBack));
}

function giveBack({ chatId, projectPath, input, sentAs: ids }: Submission): void {
  promptInputStore.getState().giveBack(chatId, { ...draftOf({ input }), ids }, projectPath);
  useRemoteSessionStore.getState().dropQueued(chatId, ids[0]);
  if (projectPath) window.hostAPI.chatDropSent(projectPath, chatId, ids[0]).catch(() => {});
}

/**
 * Gives the composer what was sent from a page that has gone since, before it got into the chat. The other way
 * round, the draft of a message that is in the chat goes: it can outlive a browser that ends at once.
 */
export async function takeBackSent(chatId: string, projectPath: string | null): Promise<void> {
  if (!projectPath) return;
  const { ids = [], text = "" } = await promptInputStore.getState().recall(chatId, projectPath);
  const answer = await window.hostAPI.chatTakeSent(projectPath, chatId, { ids, text }).catch(() => null);
  if (!answer) return;
  const { isSent, drafts } = answer;
  const { getInput, discard, giveBack } = promptInputStore.getState();
  const isUnchanged = getInput(chatId).text === text;
  // The host has all of a message whose draft is older, unless the user has changed it since it came back.
  const isReplaced =
    ids.length === 1 && drafts.some(({ id, draft }) => id === ids[0] && draft.text.includes(text));
  if (isUnchanged && (isSent || isReplaced)) discard(chatId);
  for (const { id, draft } of drafts.reverse()) {
    if (!ids.includes(id) || (isUnchanged && isReplaced))
      giveBack(chatId, { ...(draft as ComposerDraft), ids: [id] }, projectPath);
    window.hostAPI.chatDropSent(projectPath, chatId, id).catch(() => {});
  }
}
