import type { FileAttachment } from "../../../../contract";
import type { PromptInput } from "../../../chat";

/** What the composer held when the message was sent. */
export type ComposerDraft = Pick<
  PromptInput,
  "text" | "images" | "attachments" | "fileMentionContexts" | "mcpResourceMentions" | "terminalCaptures"
>;

/** A message that can join a running request, since it goes to the model as it was typed. */
export interface SteerablePayload {
  text: string;
  /** data URLs */
  images: string[];
  attachments: FileAttachment[];
}

export interface QueuedDraft {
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
}
