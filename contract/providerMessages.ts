/** The provider-neutral form of a conversation that goes to a model. */

export interface ProviderMessage {
  role: "system" | "user" | "assistant";
  content: string | ContentBlock[];
  /** assistant messages only; "..." when left out for length */
  reasoning_content?: string;
  /** the id of the chat's message from which this one was made */
  messageId?: string;
}

export type MediaSource =
  | { type: "base64"; media_type: string; data: string }
  | { type: "file_ref"; projectPath: string; chatId: string; mediaRef: string; media_type: string };

/** A part of a user's message. */
export type SentBlock = (
  | { type: "text"; text: string; cache_control?: { type: "ephemeral" } }
  | { type: "image"; source: MediaSource }
  | { type: "video"; source: MediaSource; name?: string }
  | { type: "file"; source: MediaSource; name?: string }
) & {
  /** the user's request in the current turn, which is never summarised */
  isRequest?: true;
};

export type ContentBlock =
  | SentBlock
  | { type: "tool_use"; id: string; name: string; input: Record<string, unknown> }
  | { type: "tool_result"; tool_use_id: string; content: unknown; is_error?: boolean; outputFile?: string };
