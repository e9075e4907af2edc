import type { ChatMessage } from "../../../contract";
import type { MediaCapabilities } from "../../catalogue";
import type { AttachmentInput } from "./attachments/types";

/** For each message the child that is shown. */
export type BranchSelections = Readonly<Record<string, string>>;

export interface HistoryOptions {
  /** leaves out all whole tool results */
  stripToolResults?: boolean;
  /** the reply that the running turn writes */
  activeAssistantMessageId?: string;
  /** the user's messages that the running turn works on */
  requestIds?: ReadonlySet<string>;
}

/** What a manual turn is made of. Most have no tools. */
export interface ManualTurn {
  currentPath: string | null | undefined;
  appDescription?: string;
  hasTools?: boolean;
  /** in place of the usual one */
  systemPrompt?: string;
  chatId: string;
  prompt: string;
  /** data URLs */
  images?: string[];
  files?: AttachmentInput[];
  /** the shown messages before this turn */
  chatHistory: readonly ChatMessage[];
  branchSelections?: BranchSelections | null;
  selectedPaths?: Iterable<string>;
  mediaCapabilities?: MediaCapabilities | null;
}
