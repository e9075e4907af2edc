import type { QueuedMessage } from "../../../../contract";
import { promptInputStore, soundDraft } from "../../../chat";

/** Removes a waiting message from the queue. Returns whether it was still waiting. */
export const withdrawQueuedMessage = async (chatId: string, queueId: string): Promise<boolean> =>
  (await window.hostAPI.remoteSession?.cancelQueued(chatId, queueId)) ?? false;

/** Moves waiting messages back into the composer, before the text that the user has begun to write. */
export async function reclaimQueuedIntoComposer(
  chatId: string,
  entries: readonly QueuedMessage[],
): Promise<boolean> {
  const drafts = await Promise.all(
    entries.map(({ queueId }) => window.hostAPI.unsentMessages.takeBack(chatId, queueId).catch(() => null)),
  );
  const messages = drafts.flatMap((draft, index) =>
    draft ? { ...soundDraft(draft), id: entries[index].queueId } : [],
  );
  if (messages.length > 0) promptInputStore.getState().giveBack(chatId, messages);
  return messages.length > 0;
}
