import { LogCategory, logger } from "../../../core";
import { pendingInjections } from "./pendingInjections";
import { useQueueMarksStore } from "./queueMarksStore";
import type { PendingInjection } from "./types";
import { endWaiting } from "./withdraw";

/** The model has read these messages, so they mustn't get turns of their own. */
function withdrawConsumedReservations(entries: readonly PendingInjection[]): void {
  releaseUnappliedSteers(entries);
  for (const { sessionId, messageIds } of entries)
    for (const queueId of messageIds)
      endWaiting(sessionId, queueId).then(
        (wasWaiting) => {
          if (wasWaiting) return;
          logger.warn(
            LogCategory.CHAT,
            "[steerQueuedIntoTurn] reservation of a consumed message was no longer waiting: {} {}",
            sessionId,
            queueId,
          );
        },
        (error) => {
          logger.error(
            LogCategory.CHAT,
            "[steerQueuedIntoTurn] could not withdraw the reservation of a consumed message: {} {} {}",
            sessionId,
            queueId,
            String(error),
          );
        },
      );
}

/** What a receipt of the host names; without ids it means all that was sent into the request. */
export function takeAppliedInjections(requestId: string, appliedIds?: readonly string[]): PendingInjection[] {
  const entries = pendingInjections.takeApplied(requestId, appliedIds);
  withdrawConsumedReservations(entries);
  return entries;
}

/** The request has ended without these messages: they wait for their own turns again. */
export function releaseUnappliedSteers(entries: readonly PendingInjection[]): void {
  useQueueMarksStore.getState().unmark(entries.flatMap(({ messageIds }) => messageIds));
}
