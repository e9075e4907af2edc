import type { FileAttachment, QueuedMessage } from "../../../../contract";
import { chatStore, LIVE_STREAM_STATUSES, streamRegistry } from "../../../chat";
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

const chosenModel = (chatId: string): string | undefined => {
  const preset = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset;
  return preset ? JSON.stringify([preset.provider_id, preset.model_id]) : undefined;
};

/**
 * Marks a request in the stream registry as one that accepts messages while it runs. Once the user has chosen another model
 * for the chat, their messages are meant for that, and wait for its turn.
 */
export const steerableStreamMeta = (chatId: string) => ({
  acceptsUserInjections: true,
  chosenModel: chosenModel(chatId),
});

/** Whether the user's messages wait for a model that they have chosen since the running turn began. */
export const isWaitingForModel = (chatId: string): boolean =>
  streamRegistry
    .list({ sessionId: chatId, status: LIVE_STREAM_STATUSES })
    .some(({ meta }) => meta && "chosenModel" in meta && meta.chosenModel !== chosenModel(chatId));

/** The chat's waiting messages, in the host's order. */
export const getQueuedMessages = (chatId: string | null | undefined): QueuedMessage[] =>
  (chatId ? (useRemoteSessionStore.getState().bySession[chatId]?.queued ?? []) : []).filter(
    ({ status }) => status === "queued",
  );

export const findSteerableRequestId = (chatId: string): string | undefined =>
  streamRegistry
    .list({ sessionId: chatId, status: LIVE_STREAM_STATUSES })
    .find(({ meta }) => meta?.acceptsUserInjections === true && meta.chosenModel === chosenModel(chatId))
    ?.requestId;
