import { type PromptInput, promptInputStore } from "../../chat";
import { type ComposerDraft, queuedDrafts, useRemoteSessionStore } from "../../context";

/** Brings back what couldn't be sent, before whatever the user has begun to write since. */
export function giveBack(
  chatId: string,
  sent: ComposerDraft & Partial<Pick<PromptInput, "pendingShortcut">>,
): void {
  const { openInput, setInput, writeText } = promptInputStore.getState();
  const current = openInput(chatId);
  const isUntouched = current.text.trim() === "";
  setInput(chatId, {
    images: [...sent.images, ...current.images],
    attachments: [...sent.attachments, ...current.attachments],
    fileMentionContexts: [...sent.fileMentionContexts, ...current.fileMentionContexts],
    mcpResourceMentions: [...sent.mcpResourceMentions, ...current.mcpResourceMentions],
    terminalCaptures: [...sent.terminalCaptures, ...current.terminalCaptures],
  });
  writeText(chatId, isUntouched ? sent.text : `${sent.text}\n${current.text}`);
  if (isUntouched && sent.pendingShortcut) setInput(chatId, { pendingShortcut: sent.pendingShortcut });
}

/** Messages wait in the queue only as long as their page is open: a page that goes leaves them as drafts. */
export function keepQueuedMessages(): void {
  const { bySession } = useRemoteSessionStore.getState();
  for (const [chatId, { queued }] of Object.entries(bySession))
    for (const { queueId } of [...queued].reverse()) {
      const waiting = queuedDrafts.get(queueId);
      if (waiting) giveBack(chatId, waiting.draft);
      queuedDrafts.delete(queueId);
    }
}
