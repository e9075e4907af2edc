import { type ComposerDraft, useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { pendingInjections } from "./pendingInjections";
import { queuedDrafts } from "./queuedDrafts";
import { useQueueMarksStore } from "./queueMarksStore";
import { resteerRetractedSurvivors } from "./steer";
import type { PendingInjection } from "./types";

const idsOf = (entries: readonly PendingInjection[]): string[] =>
  entries.flatMap(({ messageIds }) => messageIds);

/** Calls messages back from the requests they were sent into. */
function retractInjection(chatId: string, queueIds: readonly string[]): void {
  for (const id of queueIds) queuedDrafts.delete(id);
  const affected = pendingInjections
    .entriesBySession(chatId)
    .filter(({ entries }) => idsOf(entries).some((id) => queueIds.includes(id)));
  for (const { requestId } of affected) {
    const isCancelled = cancelInjections(requestId);
    // The host can only drop all that waits for the request; the others are sent again.
    const entries = pendingInjections.take(requestId);
    pendingInjections.stashRetracted(requestId, entries);
    const ids = idsOf(entries);
    useQueueMarksStore.getState().unmark(ids.filter((id) => queueIds.includes(id)));
    const survivors = ids.filter((id) => !queueIds.includes(id));
    if (survivors.length > 0) void isCancelled.then(() => resteerRetractedSurvivors(chatId, survivors));
  }
}

async function cancelInjections(requestId: string): Promise<void> {
  try {
    await window.hostAPI.cancelUserInjection(requestId);
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    logger.warn(
      LogCategory.CHAT,
      `[retractInjection] cancelUserInjection failed for ${requestId}: ${message}`,
    );
  }
}

/** Answers whether the message was still waiting. The host goes on keeping it until it's in the chat. */
export async function endWaiting(chatId: string, queueId: string): Promise<boolean> {
  retractInjection(chatId, [queueId]);
  return (await window.hostAPI.remoteSession?.cancelQueued(chatId, queueId)) ?? false;
}

/** For the user, who changes the message or gives it up. Answers what was sent, or nothing if it no longer waited. */
export async function takeBackQueued(
  chatId: string,
  queueId: string,
): Promise<Partial<ComposerDraft> | undefined> {
  const draft = queuedDrafts.get(queueId)?.draft;
  if (!(await endWaiting(chatId, queueId))) return undefined;
  // Another window may have sent it.
  const projectPath = useChatStore.getState().getSessionProject(chatId) ?? "";
  const kept = await window.hostAPI.chatDropSent(projectPath, chatId, queueId).catch(() => null);
  return kept ?? draft ?? {};
}

export const withdrawQueuedMessage = async (chatId: string, queueId: string): Promise<boolean> =>
  (await takeBackQueued(chatId, queueId)) !== undefined;
