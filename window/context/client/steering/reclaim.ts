import type { QueuedMessage } from "../../../../contract";
import { DEFAULT_INPUT, promptInputStore } from "../../../chat";
import { takeBackQueued } from "./withdraw";

/** Puts waiting messages back into the composer, before what the user has begun to write. */
export async function reclaimQueuedIntoComposer(
  chatId: string,
  entries: readonly QueuedMessage[],
): Promise<boolean> {
  const answers = await Promise.all(
    entries.map(({ queueId }) => takeBackQueued(chatId, queueId).catch(() => undefined)),
  );
  const drafts = answers.flatMap((draft, index) =>
    draft ? { ...DEFAULT_INPUT, text: entries[index].prompt, ...draft } : [],
  );
  if (drafts.length === 0) return false;

  for (const draft of drafts.reverse()) promptInputStore.getState().giveBack(chatId, draft);
  return true;
}
