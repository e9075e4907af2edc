import type { QueuedMessage } from "../../../../contract";
import { DEFAULT_INPUT, promptInputStore } from "../../../chat";
import { queuedDrafts } from "./queuedDrafts";
import { withdrawQueuedMessage } from "./withdraw";

/** Puts waiting messages back into the composer, before what the user has begun to write. */
export async function reclaimQueuedIntoComposer(
  chatId: string,
  entries: readonly QueuedMessage[],
): Promise<boolean> {
  const waiting = entries.map(({ queueId, prompt }) => ({
    queueId,
    draft: queuedDrafts.get(queueId)?.draft ?? { ...DEFAULT_INPUT, text: prompt },
  }));
  const answers = await Promise.allSettled(
    waiting.map(({ queueId }) => withdrawQueuedMessage(chatId, queueId)),
  );
  const drafts = waiting.flatMap(({ draft }, index) => {
    const answer = answers[index];
    return answer.status === "fulfilled" && answer.value ? draft : [];
  });
  if (drafts.length === 0) return false;

  for (const draft of drafts.reverse()) promptInputStore.getState().giveBack(chatId, draft);
  return true;
}
