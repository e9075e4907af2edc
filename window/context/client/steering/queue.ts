import type { FileAttachment, QueuedMessage } from "../../../../contract";
import { LIVE_STREAM_STATUSES, streamRegistry } from "../../../chat";
import { useRemoteSessionStore } from "../remoteSession/remoteSessionStore";

/** What the running turn can be given of a message. */
export interface SteerablePayload {
  text: string;
  /** data URLs */
  images: string[];
  attachments: FileAttachment[];
}

interface SentMessage {
  chatId: string;
  /** absent while it's being prepared, and for one that needs a turn of its own */
  steerable?: SteerablePayload;
}

/** This page's waiting messages, by id. Only this page can send them into a running turn. */
export const sentMessages = new Map<string, SentMessage>();

/** Marks a request in the stream registry as one that takes messages while it runs. */
export const STEERABLE_STREAM_META = { acceptsUserInjections: true };

/** What waits for its turn, in the host's order. */
export const getQueuedMessages = (chatId: string | null | undefined): QueuedMessage[] =>
  (chatId ? (useRemoteSessionStore.getState().bySession[chatId]?.queued ?? []) : []).filter(
    ({ status }) => status === "queued",
  );

export const findSteerableRequestId = (chatId: string): string | undefined =>
  streamRegistry
    .list({ sessionId: chatId, status: LIVE_STREAM_STATUSES })
    .find(({ meta }) => meta?.acceptsUserInjections === true)?.requestId;
