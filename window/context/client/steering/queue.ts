import type { QueuedMessage } from "../../../../contract";
import { LIVE_STREAM_STATUSES, streamRegistry } from "../../../chat";
import { useRemoteSessionStore } from "../remoteSession/remoteSessionStore";
import { pendingInjections } from "./pendingInjections";
import { useQueueMarksStore } from "./queueMarksStore";

/** Marks a request in the stream registry as one that takes messages while it runs. */
export const STEERABLE_STREAM_META = { acceptsUserInjections: true };

/** What waits for its turn, in the host's order. */
export const getQueuedMessages = (chatId: string | null | undefined): QueuedMessage[] =>
  (chatId ? (useRemoteSessionStore.getState().bySession[chatId]?.queued ?? []) : []).filter(
    ({ status }) => status === "queued",
  );

/** The message is on its way into the running turn. */
export const isQueuedMessageInFlight = (chatId: string, queueId: string): boolean =>
  useQueueMarksStore.getState().queueIds.has(queueId) ||
  pendingInjections.hasLiveEntryForMessage(chatId, queueId);

export const findSteerableRequestId = (chatId: string): string | undefined =>
  streamRegistry
    .list({ sessionId: chatId, status: LIVE_STREAM_STATUSES })
    .find(({ meta }) => meta?.acceptsUserInjections === true)?.requestId;
