import type { ChatMessage } from "../../../contract";
import type { MediaCapabilities } from "../../catalogue";
import type { AttachmentInput } from "./attachments/types";

/** The id of the next shown message, by the id of the message before it. */
export type BranchSelections = Readonly<Record<string, string>>;

export interface HistoryOptions {
  /** replaces all long tool results with short notes */
  stripToolResults?: boolean;
  /** the id of the reply that the running turn writes */
  activeAssistantMessageId?: string;
  /** the ids of the user's messages that the running turn works on */
  requestIds?: ReadonlySet<string>;
  /** a model without tools gets the whole text of attached files */
  hasTools?: boolean;
}

/**
 * What the prompt of a manual turn is built from. In such a turn, the user selects the files and the model
 * proposes edits as text, usually without tools.
 */
export interface ManualTurn {
  currentPath: string | null | undefined;
  appDescription?: string;
  hasTools?: boolean;
  systemPrompt?: string;
  chatId: string;
  prompt: string;
  /** data URLs of attached images */
  images?: string[];
  files?: AttachmentInput[];
  /** the shown messages before this turn */
  chatHistory: readonly ChatMessage[];
  branchSelections?: BranchSelections | null;
  selectedPaths?: Iterable<string>;
  mediaCapabilities?: MediaCapabilities | null;
}
