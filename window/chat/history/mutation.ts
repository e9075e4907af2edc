import type { ChatMessage } from "../../../contract";

/** A change of stored messages, field by field. The window applies it to the host's history and stores the result. */
export interface ConversationMutation {
  updates: MessageUpdate[];
  deletes?: MessageDelete[];
  activePath?: ActivePathChange;
}

interface MessageUpdate {
  messageId: string;
  fields: FieldChange[];
}

export interface FieldChange {
  path: string[];
  before: PresenceValue;
  after: PresenceValue;
}

export type PresenceValue = { exists: true; value: unknown } | { exists: false };

interface MessageDelete {
  messageId: string;
  before: ChatMessage;
}

export interface ActivePathChange {
  before: string[];
  after: string[];
}
