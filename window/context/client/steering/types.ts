import type { FileAttachment } from "../../../../contract";
import type { ComposerDraft } from "../../../chat";

/** A message that can join a running request. */
export interface SteerablePayload {
  text: string;
  /** data URLs */
  images: string[];
  attachments: FileAttachment[];
}

export interface QueuedDraft {
  chatId: string;
  /** what the composer held when the message was sent */
  draft: ComposerDraft;
  /** absent: the message waits for a turn of its own */
  steerable?: SteerablePayload;
}

/** A message on its way into a running request. */
export interface PendingInjection {
  injectionId: string;
  requestId: string;
  sessionId: string;
  /** the waiting messages that it carries */
  messageIds: string[];
  payload: SteerablePayload;
  /** the text with what the model must know before it */
  modelText: string;
}
