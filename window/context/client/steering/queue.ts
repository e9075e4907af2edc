import type { FileAttachment, QueuedMessage } from "../../../../contract";
import { LIVE_STREAM_STATUSES, streamRegistry } from "../../../chat";
import { useRemoteSessionStore } from "../remoteSession/remoteSessionStore";

/** The parts of a message that can be sent into a running turn. */
export interface SteerablePayload {
  text: string;
  /** data URLs of attached images */
  images: string[];
  attachments: FileAttachment[];
}

interface SentMessage {
  chatId: string;
  /** missing while the message is being prepared, or if it needs its own turn */
  steerable?: SteerablePayload;
}

/** This page's waiting messages by id. Only the page that sent a message can send it into a running turn. */
export const sentMessages = new Map<string, SentMessage>();

/** Marks a request in the stream registry as one that accepts messages while it runs. */
export const STEERABLE_STREAM_META = { acceptsUserInjections: true };

/** The chat's waiting messages, in the host's order. */
export const getQueuedMessages = (chatId: string | null | undefined): QueuedMessage[] =>
  (chatId ? (useRemoteSessionStore.getState().bySession[chatId]?.queued ?? []) : []).filter(
    ({ status }) => status === "queued",
  );

export const findSteerableRequestId = (chatId: string): string | undefined =>
  streamRegistry
    .list({ sessionId: chatId, status: LIVE_STREAM_STATUSES })
    .find(({ meta }) => meta?.acceptsUserInjections === true)?.requestId;
